// Record files come from sticks, downloads and other consoles. Whatever is in one, reading it ends.
#include <cstring>
#include <gtest/gtest.h>
#include <random>
#include <string>

#include "engine/foundation/records/record_file.h"
#include "tests/support/log_capture.h"

namespace
{

// The problems as they are logged, without the line number in front.
const char cut[] = "The file ends in the middle of a record";
const char too_long[] = "A text is longer than 159 characters";
const char binary[] = "Not a text: a zero byte hides the rest of the line";

// Reads every record with all readers in turn and returns how many there were.
int read_all(FILE *file)
{
    int records = 0;
    char text[rf_field_size];
    char raw[300];
    while (rf_read_token(file, text)) {
        ++records;
        // Each record starts with another reader: the first with rf_read_hex32(), the second with
        // rf_read_float(). The loop ends with the record or the input, so a reader that neither
        // moves on nor reports an end would hang the test.
        for (int kind = records; !rf_record_ended && !rf_eof; ++kind) {
            switch (kind % 8) {
            case 0:
                rf_read_hex8(file);
                break;
            case 1:
                rf_read_hex32(file);
                break;
            case 2:
                rf_read_float(file);
                break;
            case 3:
                rf_read_coded_float(file);
                break;
            case 4:
                rf_read_text(file, text, 16);
                break;
            case 5:
                rf_read_int(file);
                break;
            case 6:
                rf_read_string(file, text);
                break;
            case 7:
                rf_read_record_raw(file, raw, sizeof raw);
                break;
            }
        }
    }
    return records;
}

int read_file(const std::string &content, bool bytewise)
{
    FILE *file = tmpfile();
    fwrite(content.data(), 1, content.size(), file);
    rewind(file);
    // The reader's state is global. Without these resets a file would be read with the flags of
    // the one before, and a problem that was already reported wouldn't be reported again.
    rf_scrambled_in = false;
    rf_bytewise = bytewise;
    rf_clear_errors();
    rf_begin_read(file, "test");
    const int records = read_all(file);
    fclose(file);
    return records;
}

int read_memory(const std::string &content)
{
    rf_clear_errors();
    // From here on a null file means this memory, which must stay until the reading is done.
    rf_open_memory_read(content.data(), content.size(), 153, 0);
    rf_begin_read(nullptr, nullptr);
    return read_all(nullptr);
}

TEST(DamagedRecordFiles, LoadAndTellWhatIsWrong)
{
    const std::string zero(1, '\0');
    // The number of records is the number of tokens found, even empty ones, as in the last case.
    // In a quote that is never closed, the ; and the V are text, so there is one record. With the
    // zero byte there is one too: it hides the ; behind it, and S then belongs to the record of V.
    const struct {
        const char *what;
        std::string content;
        int records;
        QStringList problems;
    } cases[] = {
        {"empty", "", 0, {}},
        {"only a comment", "\\ Show file", 0, {}},
        {"whole", "V,0099;\nS,1,\"a\";\n", 2, {}},
        {"cut in a field", "V,0099;\nS,1,\"na", 2, {cut}},
        {"cut in a type", "V,0099;\nS", 2, {cut}},
        {"quote never closed", "S,\"" + std::string(400, 'x') + ";\nV;\n", 1, {too_long, cut}},
        {"overlong text", "S," + std::string(5'000'000, 'x') + ";V;\n", 2, {too_long}},
        {"overlong line", "S," + std::string(5'000'000, ',') + ";V;\n", 2, {"Record too long"}},
        {"overlong type", std::string(5'000'000, 'S') + ",1;V;\n", 2, {}},
        {"zero bytes", "V,0099" + zero + ";\nS;\n", 1, {binary}},
        {"nothing but zero bytes", std::string(100'000, '\0'), 0, {binary}},
        {"nothing but record ends", std::string(100'000, ';'), 100'000, {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        for (const bool bytewise : {false, true}) {
            // A new log for each way of reading, as both must report the same problems in the same
            // order.
            const LogCapture log;
            EXPECT_EQ(read_file(c.content, bytewise), c.records);
            QStringList problems;
            for (const QString &line : log.lines())
                problems += line.section(" : ", 1);
            EXPECT_EQ(problems, c.problems);
        }
        EXPECT_EQ(read_memory(c.content), c.records);
    }
}

TEST(DamagedRecordFiles, CannotFloodTheLog)
{
    const LogCapture log;
    std::string content;
    for (int i = 0; i < 5000; ++i)
        content += "S," + std::string(200, 'x') + std::string(1, '\0') + "\n;";
    read_file(content, false);
    // Each of the 5000 records has an overlong text and a zero byte, yet the log must stop at 201
    // lines.
    EXPECT_EQ(log.lines().size(), 201);
}

TEST(DamagedRecordFiles, AnyChangedByteIsHarmless)
{
    FILE *file = tmpfile();
    rf_scrambled_out = true;
    // Starts the key afresh, so that the scrambled text doesn't depend on what was written before.
    rf_restart_key_out();
    for (int i = 0; i < 20; ++i)
        rf_printf(file, "P,%04x,%f,\"%s\", \\ comment\n\"%s\",%08x;\n", i, i * 0.3, "a;b", "~E9~41", i);
    rf_scrambled_out = false;
    // The position after the last write is the file's size, so this must come before rewind().
    std::string scrambled(size_t(ftell(file)), 0);
    rewind(file);
    ASSERT_EQ(fread(scrambled.data(), 1, scrambled.size(), file), scrambled.size());
    fclose(file);
    const std::string plain = "V,0099,0001;\n\\ c\nS,0001,\"Caf~E9\",1f,-2,\"x;y\",\n0.5,~~,\"~1F600\";\n";

    // A fixed seed brings the same bytes in each run, so a failure can be repeated.
    std::mt19937 random(1);
    // Even rounds take the scrambled text and odd ones the plain. Three bytes are overwritten,
    // possibly the same one twice, and 0 to 7 are cut from the end. Both texts are far longer than
    // that, so the size can't wrap below zero. No result is compared: what counts is that each
    // reading ends.
    for (int i = 0; i < 4000; ++i) {
        std::string content = i % 2 ? plain : scrambled;
        for (int change = 0; change < 3; ++change)
            content[random() % content.size()] = char(random());
        content.resize(content.size() - random() % 8);
        read_memory(content);
    }
}

} // namespace
