/*
 * Writes records to memory and to temporary files and for the most part reads them back, so that
 * quoting, escapes, coded numbers and scrambling are checked from both ends. A null file stands
 * for the memory buffer that was opened last. The output's state is global like the input's:
 * scrambling applies to what is written until its flag is cleared, and its key runs on until it is
 * restarted.
 */
#include <QString>
#include <cstring>
#include <gtest/gtest.h>
#include <string>

#include "engine/foundation/records/field_codec.h"

namespace
{

// Takes a plain function pointer, so the lambdas passed to it can't capture anything.
std::string written(void (*write)())
{
    char text[4000];
    rf_open_memory_write(text, sizeof text);
    write();
    const size_t length = rf_memory_length();
    // The buffer ends with this function, so the writer has to let go of it. The length must be
    // asked for before that.
    rf_open_memory_write(nullptr, 0);
    return std::string(text, length);
}

TEST(RecordWriter, MemoryOutputHoldsWholeRecordsOrNothing)
{
    EXPECT_EQ(written([] { rf_printf(nullptr, "A,%04x;", 18); }), "A,0012;");

    char small[10];
    rf_open_memory_write(small, sizeof small);
    rf_write_text(nullptr, "123456789");
    EXPECT_EQ(rf_memory_length(), 9u);
    // Nine characters and the zero byte fill the buffer. One more spoils the output: the length
    // falls to 0 and stays there, even when a text comes that would fit.
    rf_write_text(nullptr, "0");
    EXPECT_EQ(rf_memory_length(), 0u);
    rf_write_text(nullptr, "1");
    EXPECT_EQ(rf_memory_length(), 0u);
}

TEST(RecordWriter, QuotedTextsCannotLeaveTheirQuotes)
{
    // A double quote becomes a single one, and a tab, a carriage return and a line feed become a
    // blank each. Semicolon and backslash may stay, as they mean nothing inside quotes.
    EXPECT_STREQ(rf_quote_text("\"Hey,\tyou\"\r\n;\\"), "'Hey, you'  ;\\");
    EXPECT_STREQ(rf_quote_text(nullptr), "");
    // The second call mustn't overwrite the first one's result, as both are in use at once.
    EXPECT_EQ(written([] { rf_printf(nullptr, "%s %s", rf_quote_text("a"), rf_quote_text("b")); }), "a b");
}

TEST(RecordWriter, EscapedTextsReadBackAsTheyWere)
{
    // A semicolon follows an escape just where the next character would be read as part of it:
    // before 5, F or another semicolon, but not before g. A ~ in the text is doubled.
    const struct {
        const char *text;
        const char *escaped;
    } cases[] = {
        {"Caf\u00e9", "Caf~E9"}, {"\u00e95", "~E9;5"},
        {"\u00e9;", "~E9;;"},    {"\u00e9g\U0001f600F", "~E9g~1F600;F"},
        {"0~255", "0~~255"},     {"~~\u00e9~E9", "~~~~~E9~~E9"},
        {"tab\t", "tab?"},
    };
    for (const auto &c : cases) {
        const QByteArray escaped = utf8_escape_bytes(c.text);
        EXPECT_STREQ(escaped.constData(), c.escaped);
        std::string text = escaped.toStdString();
        utf8_unescape(text.data());
        // The tab has become a question mark and can't come back.
        if (!strchr(c.text, '\t')) {
            EXPECT_STREQ(text.c_str(), c.text);
        }
    }
    char small[5];
    // "ab~E9" would need six bytes with its zero. The escape isn't cut; one question mark takes
    // its place.
    utf8_escape("ab\u00e9", small, sizeof small);
    EXPECT_STREQ(small, "ab?");
    utf8_escape("\xff\xc3", small, sizeof small);
    EXPECT_STREQ(small, "??") << "bytes that are no UTF-8";
}

TEST(RecordWriter, QuotedTextsComeBackWhole)
{
    // Both texts fill a field: 159 times ~, and 3 + 78 * 2 = 159 bytes. Doubled, the ~ alone take
    // 318 characters in the record, and still nothing may be lost.
    const std::string longest(rf_field_size - 1, '~');
    const std::string accents = "xyz" + QString(78, QChar(0x7ff)).toStdString();
    for (const std::string &text : {std::string("Out~80%"), std::string("Zo\u00eb;~~E9"), longest, accents}) {
        char record[2000];
        rf_open_memory_write(record, sizeof record);
        FieldWriter(nullptr).text_block(text.c_str());
        // text_block() has written its own comma, so this goes on with the second field. The 5
        // counts bytes, and in all four texts the cut falls between two characters, where substr()
        // cuts too.
        rf_printf(nullptr, "\"%s\",\"%s\";", rf_quote_ascii(text.c_str()), rf_quote_text(text.c_str(), 5));
        const size_t length = rf_memory_length();
        rf_open_memory_read(record, length, rf_format_version, 0);
        rf_begin_read(nullptr, nullptr);
        rf_read_token(nullptr, nullptr);
        char read[rf_field_size];
        for (const std::string &expected : {text, text, text.substr(0, 5)}) {
            rf_read_text(nullptr, read, sizeof read);
            EXPECT_EQ(read, expected);
        }
    }
}

TEST(RecordWriter, ScrambledFilesReadBack)
{
    FILE *file = tmpfile();
    rf_scrambled_out = true;
    rf_restart_key_out();
    rf_printf(file, "\\ title\nP,\"%s\",\n", utf8_escape_bytes("Caf\u00e9").constData());
    rf_printf(file, "\n%04x;\nQ;\n", 300);
    rf_scrambled_out = false;

    rewind(file);
    for (int c; (c = getc(file)) != EOF;)
        ASSERT_TRUE(c == '\n' || (c & 0x80));

    for (const bool bytewise : {false, true}) {
        rewind(file);
        // Cleared so that the reader has to find out from the file itself that it is scrambled.
        rf_scrambled_in = false;
        rf_bytewise = bytewise;
        char text[rf_field_size];
        ASSERT_TRUE(rf_begin_read(file, "test"));
        ASSERT_TRUE(rf_read_token(file, text));
        EXPECT_STREQ(text, "P");
        rf_read_text(file, text, sizeof text);
        EXPECT_STREQ(text, "Caf\u00e9");
        // Written as 012c on the fourth line, after the title, P and the empty line.
        EXPECT_EQ(rf_read_hex16(file), 300);
        EXPECT_EQ(rf_line_number, 4) << "the empty line counts";
        ASSERT_TRUE(rf_read_token(file, text));
        EXPECT_STREQ(text, "Q");
        EXPECT_FALSE(rf_read_token(file, text));
    }
    fclose(file);
}

TEST(RecordWriter, CodedFloatsReadBack)
{
    for (const double value : {0.0, -12.34, 99999.99, -1e30}) {
        char text[64];
        // -1e30 gives 35 characters, which fit.
        snprintf(text, sizeof text, "%.2f", value);
        rf_code_float_text(text);
        // The coded text is put between quotes below, so a quote in it would end the field early.
        EXPECT_EQ(strpbrk(text, "\""), nullptr);
        const std::string record = "\"" + std::string(text) + "\";";
        rf_open_memory_read(record.data(), record.size(), 153, 0);
        rf_begin_read(nullptr, nullptr);
        rf_read_token(nullptr, nullptr);
        EXPECT_FLOAT_EQ(rf_read_coded_float(nullptr), float(value));
    }
}

std::string content_of(FILE *file)
{
    // The size is the current position, so the file must stand at its end.
    std::string content(size_t(ftell(file)), 0);
    rewind(file);
    content.resize(fread(content.data(), 1, content.size(), file));
    return content;
}

TEST(RecordWriter, RecordsPassedThroughComeOutAsTheyCameIn)
{
    for (const bool scrambled : {false, true}) {
        SCOPED_TRACE(scrambled);
        FILE *in = tmpfile();
        FILE *out = tmpfile();
        rf_scrambled_out = scrambled;
        rf_restart_key_out();
        rf_write_text(in, "\\ title\nV,0099;\n\n\nII,1, \\ comment\n\n2;JJ,3;\n\\ end\n");
        const std::string before = content_of(in);

        rewind(in);
        rf_scrambled_in = rf_bytewise = false;
        rf_begin_read(in, "test");
        char token[rf_field_size];
        std::string tokens;
        // Together the two calls must copy the comments and empty lines as well, also those after
        // the last record, or the contents would differ.
        while (rf_copy_token(in, out, token)) {
            tokens += token;
            rf_copy_record_rest(in, out);
        }
        EXPECT_EQ(tokens, "VIIJJ");
        EXPECT_EQ(content_of(out), before);
        fclose(in);
        fclose(out);
    }
}

} // namespace
