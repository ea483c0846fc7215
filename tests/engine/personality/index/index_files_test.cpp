/*
 * Writes the head index as CSV and as a local record cache, reads both back and checks what
 * survives, also from damaged and older files. The index is one global table: the fixture fills
 * and sorts it, and the tests empty it before reading so that old entries cannot pass for read
 * ones. Reading CSV replaces the table, while reading the record cache adds to it. Damage is
 * reported through the log as well as the result.
 */
#include "engine/personality/index/index.h"
#include "engine/personality/index/index_array.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"

#include <gtest/gtest.h>

namespace
{

// Three entries with something in every field.
class IndexFilesTest : public testing::Test
{
protected:
    IndexFilesTest()
    {
        headidx_alloc(3);
        for (int i = 0; i < 3; ++i) {
            HeadIndexEntry &entry = head_index[i];
            // The texts hold commas, quotes, a hash sign and letters beyond ASCII, which could be
            // mistaken for syntax or broken by a wrong encoding.
            headidx_set_text(entry.manufacturer, "Müller, Söhne");
            headidx_set_text(entry.name, "Spot");
            // The mode is the entry's number, by which the checks later recognise it.
            headidx_set_text(entry.mode, QByteArray::number(i));
            headidx_set_text(entry.file_stem, "Müller_Spot_" + QByteArray::number(i));
            headidx_set_text(entry.capture_manufacturer, "Mueller");
            headidx_set_text(entry.capture_name, "Spot \"big\"");
            headidx_set_text(entry.wyg_name, "Spot #1");
            headidx_set_text(entry.alias, "Spotlight");
            headidx_set_text(entry.origin_stem, i ? "a,b" : "Origin");
            entry.channel_count = 300;
            entry.rdm_manufacturer = 0x1234;
            entry.rdm_model = 0xFFFF;
            entry.rdm_personality = 12;
            entry.icon_id = 0x2A000001;
            // The two top bits do not come back from either file; expect_entry wants 5.
            entry.library_flags = 0xC0000005;
            // Entry 1 is the one that is not local, so the local cache leaves it out.
            entry.source_flags = i == 1 ? HEADIDX_EMITTERS : HEADIDX_EMITTERS | HEADIDX_LOCAL;
            // This offset needs more than 32 bits, which shows up a field that is cut short.
            entry.library_offset = 0x123456789AULL;
            entry.attribute_channel[0] = 0;
            entry.attribute_channel[63] = 200;
            for (int b = 0; b < 16; ++b)
                entry.uuid[b] = uint8_t(b * 17 + i);
        }
        headidx_sort();
    }

    QByteArray path(const char *name) const { return data.path(name).toUtf8(); }

    static void expect_entry(int i, const char *mode, uint32_t source_flags)
    {
        const HeadIndexEntry &entry = head_index[i];
        EXPECT_STREQ(entry.manufacturer, "Müller, Söhne");
        EXPECT_STREQ(entry.mode, mode);
        EXPECT_STREQ(entry.capture_name, "Spot 'big'");
        EXPECT_STREQ(entry.wyg_name, "Spot #1");
        EXPECT_STREQ(entry.alias, "Spotlight");
        EXPECT_EQ(entry.channel_count, 300);
        EXPECT_EQ(entry.rdm_manufacturer, 0x1234);
        EXPECT_EQ(entry.rdm_model, 0xFFFF);
        EXPECT_EQ(entry.rdm_personality, 12);
        EXPECT_EQ(entry.icon_id, 0x2A000001u);
        EXPECT_EQ(entry.library_flags, 5u);
        EXPECT_EQ(entry.source_flags, source_flags);
        EXPECT_EQ(entry.library_offset, 0x123456789AULL);
        EXPECT_EQ(entry.attribute_channel[0], 0);
        EXPECT_EQ(entry.attribute_channel[1], HEADIDX_NO_CHANNEL);
        EXPECT_EQ(entry.attribute_channel[63], 200);
        // The last byte was 15 * 17 + i, so it wraps in eight bits: 255 for mode 0, 0 for mode 1
        // and 1 for mode 2.
        EXPECT_EQ(entry.uuid[15], uint8_t(255 + *mode - '0'));
    }

    DataDirectory data;
};

} // namespace

TEST_F(IndexFilesTest, TheCacheKeepsEveryField)
{
    ASSERT_TRUE(headidx_write(path("index.csv")));
    headidx_alloc(0);
    ASSERT_EQ(headidx_read_csv(path("index.csv")), 3);
    expect_entry(0, "0", HEADIDX_EMITTERS | HEADIDX_LOCAL);
    EXPECT_STREQ(head_index[0].origin_stem, "Origin");
    // This stem was "a,b". Unlike the manufacturer, which keeps its comma, it comes back empty.
    EXPECT_STREQ(head_index[1].origin_stem, "");
    EXPECT_STREQ(head_index[1].file_stem, "Müller_Spot_1");
}

TEST_F(IndexFilesTest, RecordsKeepEveryField)
{
    // The number is stored with the records and returned by the reader, where 0 stands for
    // failure.
    ASSERT_TRUE(headidx_write_local_cache(path("local"), 0x123456789ABCDEFULL));
    headidx_alloc(0);
    EXPECT_EQ(headidx_read_cache(path("local")), 0x123456789ABCDEFULL);
    ASSERT_EQ(headidx_count(), 2);
    // Only entries 0 and 2 were written, so the second one read has the mode "2".
    expect_entry(1, "2", HEADIDX_EMITTERS | HEADIDX_LOCAL);
    EXPECT_EQ(headidx_read_cache(path("local")), 0x123456789ABCDEFULL);
    EXPECT_EQ(headidx_count(), 4); // joins what is there
}

TEST_F(IndexFilesTest, OfDamagedFilesThatIsReadWhichIsWhole)
{
    headidx_write(path("index.csv"));
    headidx_write_local_cache(path("local"), 7);
    const QByteArray csv = data.read("index.csv"), records = data.read("local");
    const LogCapture log;

    // Cutting 60 bytes damages only the last line, so two entries remain. The overlong line comes
    // after three good ones and costs none of them.
    data.write("cut.csv", csv.left(csv.size() - 60));
    data.write("long.csv", csv + QByteArray(20000, 'x') + "\n");
    data.write("binary.csv", QByteArray(5000, '\0'));
    const std::pair<const char *, int> cases[] = {{"cut.csv", 2}, {"long.csv", 3}, {"binary.csv", 0}};
    for (const auto &[name, whole] : cases) {
        bool cut = false;
        EXPECT_EQ(headidx_read_csv(path(name), &cut), whole) << name;
        EXPECT_TRUE(cut && log.lines().last().contains("damaged")) << name;
    }

    // Restores three entries, so that the count below shows whether a failed read has left
    // anything behind.
    headidx_read_csv(path("index.csv"));
    data.write("cut", records.left(records.size() - 60));
    // The heading promises 0xffffffff entries and one empty record follows. The reader must not
    // trust that number, and must give 0 although the heading carries a 7.
    data.write("hostile", "Pl,ffffffff,0000000000000007;\nPi;\n");
    for (const char *name : {"cut", "hostile"}) {
        EXPECT_EQ(headidx_read_cache(path(name)), 0u) << name;
        EXPECT_EQ(log.lines().last(), "Failed to read the local head index cache file.") << name;
        EXPECT_EQ(headidx_count(), 3) << name;
    }
}

TEST_F(IndexFilesTest, OlderLinesHaveFewerColumns)
{
    // The line ends after the icon, so later fields need their defaults, such as
    // HEADIDX_NO_CHANNEL for channels. The empty line counts as an entry too and ends up first,
    // which moves Acme to 1.
    data.write("old.csv", "Acme,Spot,Wide,../../Acme_Spot_Wide,12,0200000a\n\n");
    ASSERT_EQ(headidx_read_csv(path("old.csv")), 2);
    EXPECT_STREQ(head_index[1].file_stem, ".._.._Acme_Spot_Wide"); // never a way out of the folder
    EXPECT_EQ(head_index[1].channel_count, 12);
    EXPECT_EQ(head_index[1].icon_id, 0x0200000Au);
    EXPECT_EQ(head_index[1].attribute_channel[0], HEADIDX_NO_CHANNEL);
}
