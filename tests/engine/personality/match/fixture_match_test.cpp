/*
 * Looks fixtures up the way other programs write them and compares the answers with the files of
 * the shipped library. Tests go through small helpers that turn an answer into text, where empty
 * or "none" stands for no match, so hits and misses are compared alike. Several tests first change
 * what the matcher reads, by writing a CSV table, saving a fixture and rebuilding the index, or
 * editing an index entry in place. Answers are remembered across rebuilds, so the order of adding,
 * rebuilding, clearing and asking matters.
 */
#include "engine/personality/index/index_array.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/personality/match/loose_match.h"
#include "engine/personality/match/name_score.h"
#include "engine/personality/match/rdm_match.h"
#include "engine/personality/match/visualiser_names.h"
#include "tests/support/fixture.h"
#include "tests/support/log_capture.h"
#include "tests/support/shipped_library.h"

using testing::ElementsAre;
using testing::HasSubstr;

class Matching : public ShippedLibrary
{
protected:
    // An empty result means no match. The defaults leave mode and channel count open: with 0
    // channels "Moving Spot" still finds the 31 channel file.
    static std::string match(const char *maker, const char *name, const char *mode = "", int channels = 0)
    {
        return headmap_match_qt({maker, name, mode, channels}).toStdString();
    }

    // The stem must be in the index, as the result of the lookup is dereferenced unchecked. It is
    // a reference into the index itself, so a test that writes to it changes what later lookups
    // see.
    static HeadIndexEntry &entry(const char *stem) { return *headidx_find_by_file_name(stem); }

    // Saving only writes the file; the rebuild brings it into the index. Remembered answers are
    // left as they are, which the test of the cache relies on.
    void add(const char *maker, const char *name, const char *mode)
    {
        Fixture fixture(maker, name, mode);
        fixture.channel("Pan", ATTRIB_PAN).channel("Tilt", ATTRIB_TILT).save();
        headidx_generate(1);
    }

    // Holds the answer of the latest call only, so it has to be copied before the next one.
    char out[HEADMAP_STEM_SIZE];
};

TEST_F(Matching, FindsFixturesAsOtherProgramsSpellThem)
{
    // The rows with the makers "No-Name" and "NoName" depend on this line, which sends the
    // spelling without case and punctuation to generic.
    data().write("show/heads/manufacturer_exceptions.csv", "noname,generic\r\n");
    // The stem leaves out the "Generic_" that the loop puts in front. Channels can decide between
    // fixtures: "Profile" with 29 leads to Moving Profile, while "Profile 26deg" with 1 stays with
    // Profile.
    const struct {
        const char *maker, *name, *mode;
        int channels;
        const char *stem;
    } cases[] = {
        {"Generic", "Moving Spot", "", 31, "Moving Spot_31ch"},
        {"GENERIC", "MOVING-SPOT", "", 0, "Moving Spot_31ch"},
        {"generic", "movingspot", "Standard", 1, "Moving Spot_31ch"},
        {"Generic", "Generic Moving Spot", "", 0, "Moving Spot_31ch"},
        {"", "Generic_Moving Spot", "", 0, "Moving Spot_31ch"},
        {"", "Generic Moving Beam", "", 0, "Moving Beam_15ch"},
        {"", "Moving Wash", "", 0, "Moving Wash_CMY 17ch"},
        {"", "Moving Wash 575", "", 17, "Moving Wash_CMY 17ch"},
        {"Generic Lighting Inc.", "Moving Beam", "", 15, "Moving Beam_15ch"},
        {"Generic", "Moving Beam 230", "", 0, "Moving Beam_15ch"},
        {"No-Name", "Moving Wash", "", 0, "Moving Wash_CMY 17ch"},
        {"NoName", "Generic Moving Wash", "", 0, "Moving Wash_CMY 17ch"},
        {"Generic", "Moving Wash 1200W", "", 0, "Moving Wash_CMY 17ch"},
        {"Generic", "Moving L.E.D. Wash", "", 0, "Moving LED Wash_RGBW 14ch"},
        {"Generic", "LED Wash", "", 14, "Moving LED Wash_RGBW 14ch"},
        {"Generic", "Moving Profile (CMY)", "", 0, "Moving Profile_CMY 29ch"},
        {"Generic", "Profile", "", 29, "Moving Profile_CMY 29ch"},
        {"Generic", "Profile 26deg", "", 1, "Profile"},
        {"Generic", "PAR 64", "", 1, "Par64"},
        {"Generic", "Par-64 CP62", "", 0, "Par64"},
        {"Generic", "Fresnel 2kW", "", 0, "Fresnel"},
        {"Generic", "LED_Fresnel", "", 7, "LED Fresnel_7ch"},
        {"Generic", "LEDPar", "", 3, "LED Par_RGB 3ch"},
        {"Generic", "LED PAR", "HSI", 0, "LED Par_HSI 4ch"},
        {"Generic", "led par", "RGB 5 Ch", 0, "LED Par_RGB 5ch"},
        {"Generic", "LED Par Can", "RGBWA+UV", 0, "LED Par_RGBWAUV 8ch"},
        {"Generic", "Blinder 4-Lite", "", 0, "Blinder 4"},
        {"Generic", "Scanner 575", "", 11, "Scanner_11ch"},
        {"Generic", "PixelBatten 10", "", 42, "Pixel Batten_10 cells 42ch"},
        {"Generic", "LED-Matrix 6x6", "", 0, "LED Matrix_6x6 110ch"},
        {"Generic", "Strobe", "", 10, "LED Strobe_2 plates 10ch"},
        {"Gener", "Ring Wash", "", 0, "Ring Wash_3 rings 20ch"},
        {"Generic", "Dimmer Channel", "", 0, "Dimmer"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(match(c.maker, c.name, c.mode, c.channels), std::string("Generic_") + c.stem) << c.name;

    // A channel count that fits a fixture, here 31, is not enough when maker and name are unknown.
    EXPECT_EQ(match("Zzyzx", "Qwfp 9000", "", 31), "");
    EXPECT_EQ(match("Generic", "Qwfp Jluy"), "");
    // The name is exact, but no mode has 499 channels. A count of 1 is treated more leniently: the
    // table above has it for Moving Spot and still expects the 31 channel file.
    EXPECT_EQ(match("Generic", "Moving Spot", "", 499), "");
    // Without a maker, very short names could resemble almost anything, so they are tried with an
    // open count, with 1 and with one that Moving Spot has.
    for (const int channels : {0, 1, 31})
        for (const char *name : {"Qwfp 9", "Xq", "Q"})
            EXPECT_EQ(match("", name, "", channels), "") << name << channels;
    EXPECT_EQ(match("", ""), "");
    // Conversion signs and a name of 100000 characters have to come through as plain text that
    // matches nothing.
    EXPECT_EQ(match("%s%n", std::string(100000, 'q').c_str()), "");
}

TEST(NameScore, AddsUpItsTerms)
{
    // Names that differ only in case get a flat 1000, far above the 246 of the next line, where
    // one name merely begins with the other.
    EXPECT_EQ(headmap_score("mac250", "MAC250"), 1000);
    EXPECT_EQ(headmap_score("mac250", "mac250plus"), 200 + 23 + 23);
    EXPECT_EQ(headmap_score("spot", "spotlight"), 48 - 10);
    EXPECT_EQ(headmap_score("ab", "xyz"), 0);
    // The unmatched rest counts against a name: "spotlight" keeps 38 points, but this long tail
    // pulls the same beginning below zero.
    EXPECT_LT(headmap_score("spot", "spotandaverylongtailthatgoesonandon"), 0);
    // "aaaa" and "bbbb" add nothing, so each score comes from the numbers in the second pair: a
    // shared 575 gives 200, 250 gives 60, 19 gives 20 and 12 nothing. A number has to be met
    // whole, so 250 does not count in 2500. Only the first row names the tuple type, as the braces
    // after it take theirs from it.
    for (const auto &[a, b, score] : {std::tuple("Q 575", "Z575", 200),
                                      {"Q 250", "250", 60},
                                      {"2 19", "X19", 20},
                                      {"Q 12", "12", 0},
                                      {"Q 250", "1250 250", 0},
                                      {"Q 250", "2500", 0}})
        EXPECT_EQ(headmap_score("aaaa", "bbbb", a, b), score) << a << " in " << b;
}

TEST_F(Matching, RemembersAnswersWhileTheIndexIsReplaced)
{
    // Has to exist before the first lookup, or the lines checked below would be missing.
    const LogCapture log;
    ASSERT_TRUE(headmap_match(out, "Generic", "Scanner", nullptr, 0));
    EXPECT_EQ(match("Acme", "Spot"), "");
    add("Acme", "Spot", "");
    // A null mode and an empty one are the same question, so this comes from memory. The answer
    // must still point into the rebuilt index, not to where the entry was before.
    EXPECT_EQ(headmap_match(out, "Generic", "Scanner", "", 0), &entry("Generic_Scanner_11ch"));
    // Misses are remembered too: the fixture exists by now, but stays unfound until the cache is
    // cleared.
    EXPECT_EQ(match("Acme", "Spot"), "");
    // One line for each question, although both were asked twice, since remembered answers are not
    // logged again.
    EXPECT_THAT(log.lines().filter("Patch map"),
                ElementsAre("Patch map: Resolved Generic Scanner 0 chans to Generic_Scanner_11ch",
                            "Patch map: Can't find external head: Acme Spot"));
    headmap_cache_clear();
    EXPECT_EQ(match("Acme", "Spot"), "Acme_Spot");
    // Here the cache is not cleared. The remembered stem has no entry after the rebuild, so the
    // answer has to become empty.
    QFile::remove(path_of("Acme_Spot.hed"));
    headidx_generate(1);
    EXPECT_EQ(match("Acme", "Spot"), "");
}

TEST_F(Matching, KnowsBrandsAndSkipsGdtfModes)
{
    add("Chauvet DJ", "Rogue", "G-Std");
    add("Chauvet Pro", "Rogue", "Std");
    // The plain maker name reaches both brands, and the mode that starts with "G-" is passed over.
    EXPECT_EQ(match("Chauvet", "Rogue"), "Chauvet Pro_Rogue_Std");
    const Fixture old("Chauvet", "Rogue", "Std");
    // As modes of the model both entries count, the "G-" one included.
    EXPECT_EQ(headidx_model_modes(old).positions.size(), 2u);
}

TEST_F(Matching, FindsRdmDevices)
{
    // A copy, because the entry in the index loses its personality number further down while the
    // original value is still needed.
    const HeadIndexEntry par = entry("Generic_LED Par_RGB 5ch");
    ASSERT_TRUE(par.rdm_model);
    // Reads the buffer without looking at the result of the call, so a miss has to leave an empty
    // string there.
    const auto device = [&](int maker, int mode, int channels, const char *description = "") {
        headidx_match_rdm(out, maker, par.rdm_model, mode, channels, description);
        return std::string(out);
    };
    EXPECT_EQ(device(par.rdm_manufacturer, par.rdm_personality, 5), par.file_stem);
    // From here one value at a time is wrong: the channels, then the personality, then the maker.
    // Each alone rules the match out.
    EXPECT_EQ(device(par.rdm_manufacturer, par.rdm_personality, 6), "");
    EXPECT_EQ(device(par.rdm_manufacturer, 99, 5), "");
    EXPECT_EQ(device(0x1234, par.rdm_personality, 5), "");

    // Modes without a number: the one in the name counts, else the description.
    HeadIndexEntry &hsi = entry("Generic_LED Par_HSI 4ch");
    // Gives both modes 5 channels, so that the count cannot tell them apart.
    hsi.channel_count = 5;
    hsi.rdm_personality = entry(par.file_stem).rdm_personality = 0;
    // "RGB 05 ch" has to equal "RGB 5ch", despite the leading zero and the space.
    EXPECT_EQ(device(par.rdm_manufacturer, 8, 5, "RGB 05 ch"), par.file_stem);
    EXPECT_EQ(device(par.rdm_manufacturer, 8, 5, nullptr), hsi.file_stem);
    headidx_set_text(hsi.mode, "Mode 08");
    // The 8 in the name of the mode now outweighs a description that fits the other fixture.
    EXPECT_EQ(device(par.rdm_manufacturer, 8, 5, "RGB 05 ch"), hsi.file_stem);

    Personality *loaded = load(par.file_stem);
    // The same question had no answer before the fixture was loaded. The ".hed" at the end shows
    // that the name is not the stem from the index.
    EXPECT_EQ(device(0x1234, par.rdm_personality, 5), "Generic_LED Par_RGB 5ch.hed");
    // Neither a model number of 0 nor the one of the LED Par may make Moving Spot a sixth mode.
    for (const int stray_model : {0, int(par.rdm_model)}) {
        entry("Generic_Moving Spot_31ch").rdm_model = uint16_t(stray_model);
        const ModelModes modes = headidx_model_modes(loaded);
        EXPECT_EQ(modes.positions.size(), 5u);
        EXPECT_STREQ(head_index[modes.own].file_stem, par.file_stem);
    }
}

TEST_F(Matching, TakesTheNamesOfVisualisers)
{
    HeadIndexEntry &spot = entry("Generic_Moving Spot_31ch");
    headidx_set_text(spot.wyg_name, "MSPOT#a");
    headidx_set_text(spot.capture_name, "Big Spot");
    headidx_set_text(spot.capture_manufacturer, "Somebody");
    data().write("show/heads/wygheads.csv", "Generic,Scanner,SCN575,\n");
    // Goes by the result of the call, so text left over from an earlier lookup cannot pass for an
    // answer.
    const auto found = [&](int result) { return std::string(result ? out : "none"); };

    // Case and the part after "#" do not matter here, but the channels do: 30 instead of 31 finds
    // nothing, even with the exact name.
    EXPECT_EQ(found(headmap_match_wyg(out, "mspot#b", 31)), spot.file_stem);
    EXPECT_EQ(found(headmap_match_wyg(out, "MSPOT#a", 30)), "none");
    EXPECT_EQ(found(headmap_match_wyg(out, "dimmer", 7)), "Generic_Dimmer");
    EXPECT_EQ(found(headmap_match_or_generic(out, "Zzyzx", "SCN575#2", 0)), "Generic_Scanner_11ch");
    EXPECT_EQ(found(headmap_match_capture(out, "somebody", "big spot", "", 0)), spot.file_stem);
    // The test gives this maker to Moving Spot alone, yet a Generic fixture without it is found as
    // well.
    EXPECT_EQ(found(headmap_match_capture(out, "Somebody", "Scanner", "", 11)), "Generic_Scanner_11ch");
    EXPECT_EQ(found(headmap_match_capture(out, "Zzyzx", "Lamp", "", 1)), "Generic_Dimmer");
    // A label is the name followed by the maker; the other way round finds nothing.
    EXPECT_EQ(found(headidx_find_by_label(out, "Big Spot Somebody", 31)), spot.file_stem);
    EXPECT_EQ(found(headidx_find_by_label(out, "Somebody Big Spot", 31)), "none");

    EXPECT_EQ(found(headidx_match_words(out, "Gen-eric", "Moving-Spot 31ch.xml", 31)), spot.file_stem);
    EXPECT_EQ(found(headidx_match_words(out, "Generic", "NewSpotMk2", 31)), spot.file_stem);
    EXPECT_EQ(found(headidx_match_words(out, "Generic", "NewSpot", 31)), "none");
    // One wrong letter in the maker and one missing in the name are forgiven. "genrik" is two
    // letters off, which is too much even with an exact name.
    EXPECT_THAT(headmap_fuzzy_file({"generik", "movng spot", "31", 31}),
                ElementsAre(path_of("Generic_Moving Spot_31ch.hed")));
    EXPECT_TRUE(headmap_fuzzy_file({"genrik", "moving spot", "31ch", 31}).isEmpty());
}

TEST_F(Matching, MakesAndChecksTheTablesOfVisualisers)
{
    // Stays in place until a run succeeds: neither an absent source nor one with control bytes may
    // replace it.
    const QByteArray old_table = "Generic,Scanner,SCN,\n";
    data().write("show/heads/wygheads.csv", old_table);
    EXPECT_FALSE(headidx_make_wygheads());
    // The length is given because the text holds a zero byte, at which a plain string would end: 6
    // bytes for the first line and 3 after it.
    data().write("show/heads/FixtureTypeNamesFull.txt", QByteArray("Maker\n\0\1\2", 9));
    EXPECT_FALSE(headidx_make_wygheads());
    EXPECT_EQ(data().read("show/heads/wygheads.csv"), old_table);

    // The heading is dropped, a fourth column is ignored, and the last line needs no line end. P#1
    // and P#2 both become P and so leave one row.
    data().write(
        "show/heads/FixtureTypeNamesFull.txt",
        "Maker,Name,Type\r\nGeneric,Par64,P#1,x\r\nGeneric,Par64,P#2\r\nZzyzx,Q,Q\r\nGeneric,Qwfp,W");
    ASSERT_TRUE(headidx_make_wygheads());
    EXPECT_EQ(data().read("show/heads/wygheads.csv"), "Generic,Par64,P,\nZzyzx,Q,Q,\nGeneric,Qwfp,W,\n");
    ASSERT_TRUE(headidx_check_wyg());
    // Each row has the outcome, what was asked, what was found and the score. "-" stands for a
    // part without a match.
    EXPECT_EQ(data().read("show/heads/wygreport.csv"),
              "Resolved,Generic,Par64,0,Generic,Par64,1000\nMan not matched,Zzyzx,Q,0,-,-,0\n"
              "Man ok but no type or chan match,Generic,Qwfp,0,Generic,-,0\n");

    // Having no table to check counts as success, but leaves no report behind.
    EXPECT_TRUE(headidx_check_capture());
    EXPECT_FALSE(data().has("show/heads/capturereport.csv"));
    data().write("show/heads/captureheads.csv", "Generic,Qwfp,Std,11\n");
    ASSERT_TRUE(headidx_check_capture());
    EXPECT_EQ(data().read("show/heads/capturereport.csv"),
              "Man ok but no type or chan match,Generic,Qwfp,11,Generic,-,1\n");
}
