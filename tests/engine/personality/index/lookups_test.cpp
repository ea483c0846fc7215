/*
 * Checks the lookups of the fixture index against seven entries written straight into the global
 * head_index, mostly without any fixture file on disk. The constructor allocates the array, fills
 * it and sorts it, and the tests then search it by names, file name, path or initial letter. A
 * test that changes a sort key has to sort again before it relies on positions. The last test
 * works the other way round: it saves a real fixture file and lets the index take it in.
 */
#include "engine/personality/index/index.h"
#include "engine/personality/index/index_array.h"
#include "tests/support/data_directory.h"
#include "tests/support/fixture.h"
#include "tests/support/log_capture.h"

#include <gtest/gtest.h>

namespace
{

class LookupsTest : public testing::Test
{
protected:
    LookupsTest()
    {
        // The channel counts matter to later tests: the Beam modes have 20, 10 and 10 channels,
        // and Acme Spot has 12. Mode and capture name are empty in some rows to cover fixtures
        // without them.
        static const struct {
            const char *manufacturer, *name, *mode, *stem, *capture;
            uint16_t channels;
        } entries[] = {
            {"Acme", "Beam", "Wide", "Acme_Beam_Wide", "Beam", 20},
            {"Acme", "Beam", "Small", "Acme_Beam_Small", "", 10},
            {"Acme", "Beam", "Dim", "Acme_Beam_Dim", "", 10},
            {"Acme", "Spot", "", "Acme_Spot", "Spot", 12},
            {"Chauvet Pro", "Rogue", "12Ch", "Chauvet Pro_Rogue_12Ch", "", 12},
            {"Generic", "Dimmer", "", "Generic_Dimmer", "Par 64 long nose lamp", 1},
            {"Zeta", "Wash", "", "Zeta_Wash", "", 5},
        };
        headidx_alloc(std::size(entries));
        for (size_t i = 0; i < std::size(entries); ++i) {
            HeadIndexEntry &entry = head_index[i];
            headidx_set_text(entry.manufacturer, entries[i].manufacturer);
            headidx_set_text(entry.name, entries[i].name);
            headidx_set_text(entry.mode, entries[i].mode);
            headidx_set_text(entry.file_stem, entries[i].stem);
            headidx_set_text(entry.capture_name, entries[i].capture);
            headidx_set_text(entry.capture_manufacturer, "Maker");
            entry.channel_count = entries[i].channels;
        }
        headidx_sort();
    }

    // Turns a failed lookup into an empty string, so a miss can be compared like a hit and no null
    // is dereferenced.
    static std::string stem(const HeadIndexEntry *entry) { return entry ? entry->file_stem : ""; }

    DataDirectory data;
    char out[160];
};

} // namespace

TEST_F(LookupsTest, FindsByNamesAndFiles)
{
    // Name and mode are compared without regard to case, but the manufacturer has to match
    // exactly, so "acme" finds nothing. An empty mode is no wildcard either: Beam has three modes
    // and none of them is empty.
    EXPECT_EQ(stem(headidx_find_by_names("Acme", "beam", "WIDE")), "Acme_Beam_Wide");
    EXPECT_EQ(stem(headidx_find_by_names("Zeta", "Wash", "")), "Zeta_Wash");
    EXPECT_EQ(stem(headidx_find_by_names("acme", "Beam", "Wide")), "");
    EXPECT_EQ(stem(headidx_find_by_names("Acme", "Beam", "")), "");

    EXPECT_EQ(stem(headidx_find_by_file("/somewhere/zeta_wash.hed")), "Zeta_Wash");
    EXPECT_EQ(stem(headidx_find_by_file("")), "");
    EXPECT_EQ(stem(headidx_find_by_file_name("Zeta_WASH.hed")), "Zeta_Wash");
    EXPECT_EQ(stem(headidx_find_by_file_name("zeta_Wash")), "");

    // The folded search is looser than the others: it finds the entry although the word "Pro" is
    // missing from the manufacturer.
    ASSERT_TRUE(headidx_find_file_folded(out, "chauvet_rogue_12ch.hed"));
    EXPECT_STREQ(out, "Chauvet Pro_Rogue_12Ch");
    EXPECT_FALSE(headidx_find_file_folded(out, "beta_wash"));
    headidx_set_text(headidx_entry(0)->file_stem, "My old one"); // a renamed file hides no other
    EXPECT_TRUE(headidx_find_file_folded(out, "Acme_Spot"));
    EXPECT_TRUE(headidx_find_file_folded(out, "My old one"));

    EXPECT_EQ(headidx_entry(-1), nullptr);
    EXPECT_EQ(headidx_entry(headidx_count()), nullptr);
    // Only the initial counts. Three Beams, Spot, Rogue and Dimmer fill positions 0 to 5, so the
    // first Z is at 6; no manufacturer starts with B, which gives -1.
    EXPECT_EQ(headidx_initial_position("zero"), 6);
    EXPECT_EQ(headidx_initial_position("beta"), -1);
}

TEST_F(LookupsTest, GivesPathsInsideTheHeadsFolder)
{
    const QByteArray heads = data.path("show/heads/").toUtf8();
    // The result is the channel count of the entry, 12 for this one, and 0 when no entry has these
    // names.
    EXPECT_EQ(headidx_lookup_path("Acme", "Spot", "", out), 12);
    EXPECT_EQ(heads + "Acme_Spot.hed", out);
    EXPECT_EQ(headidx_lookup_path("Acme", "Beam", "", out), 0);

    // Slashes and backslashes become underscores, so a name cannot climb out of the heads folder.
    // The extension is added only where it is missing.
    static const struct {
        const char *name, *file;
    } cases[] = {
        {"a.hed", "a.hed"}, {"../../../etc/passwd", ".._.._.._etc_passwd.hed"}, {"..\\b", ".._b.hed"}};
    for (const auto &c : cases) {
        EXPECT_TRUE(pers_hed_path(c.name, out, sizeof out));
        EXPECT_EQ(heads + c.file, out);
    }
    EXPECT_FALSE(pers_hed_path("..", out, sizeof out));
    EXPECT_STREQ(out, "");
    const LogCapture log;
    // A buffer of 10 holds nine characters and the terminator: the path is cut but still
    // terminated, and the call reports failure.
    EXPECT_FALSE(pers_hed_path("a", out, 10));
    EXPECT_EQ(strlen(out), 9u);
    EXPECT_EQ(log.lines(), QStringList("Unable to patch head, file path too long."));

    EXPECT_TRUE(pers_locate_hed_file("ACME_SPOT", out, sizeof out));
    EXPECT_STREQ(out, "Acme_Spot.hed"); // only the library has it
}

TEST_F(LookupsTest, GivesTheNamesOfOutsideVisualisers)
{
    char manufacturer[50], name[50];
    ASSERT_TRUE(headidx_capture_names("generic_dimmer", "", manufacturer, name));
    EXPECT_STREQ(name, "Par 64 long nose lamp");
    // A capture name that was cut short, here to 15 characters, still leads to the full one.
    ASSERT_TRUE(headidx_capture_names("Generic_Dimmer", "Par 64 long nos", manufacturer, name));
    EXPECT_STREQ(manufacturer, "Maker");
    // This entry has a capture manufacturer but no capture name, and that counts as having none.
    EXPECT_FALSE(headidx_capture_names("Zeta_Wash", "", manufacturer, name));

    Fixture spot("Acme", "Spot");
    for (int i = 0; i < 12; ++i)
        spot.channel("Any", ATTRIB_RESERVED);
    strcpy(spot->wyg_name, "mine");
    headidx_set_text(headidx_find_by_file("Acme_Spot")->wyg_name, "theirs");
    // With 0 a name that the fixture already has is kept, so "mine" survives; with 1 the name from
    // the index replaces it.
    ASSERT_TRUE(headidx_fill_visualiser_names(spot, 0));
    EXPECT_STREQ(spot->wyg_name, "mine");
    EXPECT_STREQ(spot->capture_name, "Spot");
    ASSERT_TRUE(headidx_fill_visualiser_names(spot, 1));
    EXPECT_STREQ(spot->wyg_name, "theirs");
}

TEST_F(LookupsTest, MarksModelsWithSeveralModes)
{
    // One mode carries the flag, and marking passes it on to the other modes of the model as
    // HEADIDX_MODEL_CIE_XY. Wide, with 20 channels against 10 in its sister modes, does not get
    // HEADIDX_SAME_CHANNELS, while the single mode of Acme Spot does.
    headidx_find_by_file("Acme_Beam_Wide")->source_flags = HEADIDX_CIE_XY;
    headidx_mark_model_groups();
    const auto flags = [](const char *file) { return headidx_find_by_file(file)->source_flags; };
    EXPECT_EQ(flags("Acme_Beam_Wide"), uint32_t(HEADIDX_CIE_XY | HEADIDX_MODEL_CIE_XY));
    EXPECT_EQ(flags("Acme_Beam_Small"), uint32_t(HEADIDX_MODEL_CIE_XY | HEADIDX_SAME_CHANNELS));
    EXPECT_EQ(flags("Acme_Spot"), uint32_t(HEADIDX_SAME_CHANNELS));
}

TEST_F(LookupsTest, AliasesStandForNamesInTheOrder)
{
    // "A spot" sorts before "Acme", because a space comes before any letter, so the entry moves
    // from position 3 to the front.
    headidx_set_text(headidx_find_by_file("Acme_Spot")->alias, "A spot");
    headidx_sort();
    EXPECT_EQ(stem(headidx_entry(0)), "Acme_Spot");
}

TEST_F(LookupsTest, SavedFixturesEnterTheIndex)
{
    Fixture wash("Acme", "Wash");
    wash.channel("Pan", ATTRIB_PAN).save();
    const QByteArray path = data.path("show/heads/Acme_Wash.hed").toUtf8();
    headidx_refresh_file(path);
    ASSERT_EQ(headidx_count(), 8);
    // Channels are counted from zero here: Pan is the first channel of the fixture.
    EXPECT_EQ(headidx_find_by_file("Acme_Wash")->attribute_channel[ATTRIB_PAN], 0);
    EXPECT_TRUE(data.read("show/heads/headindex.csv").contains("Acme,Wash,"));
    // The same file again, now with two channels: its entry is replaced and not added a second
    // time, so the count stays at 8.
    wash.channel("Tilt", ATTRIB_TILT).save();
    ASSERT_TRUE(headidx_update_local_file(path));
    EXPECT_EQ(headidx_count(), 8);
    EXPECT_EQ(headidx_find_by_file("Acme_Wash")->channel_count, 2);
    EXPECT_EQ(headidx_find_by_file("Acme_Wash")->source_flags, uint32_t(HEADIDX_LOCAL));
}
