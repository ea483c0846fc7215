/*
 * Checks the tools that repair fixture personalities: typing ranges by name, tidying range names,
 * guessing a shape, and copying data between the modes of a fixture. Small personalities are built
 * in code or loaded from the shipped library, then repaired and compared with literal results.
 * Several checks repeat a repair or feed it clean data, since it must then report no change. The
 * mode tools work on saved files and the library index, so their fixture saves both modes before
 * generating the index.
 */
#include "engine/console/repair/mode_tools.h"
#include "engine/console/repair/repair.h"
#include "engine/patch/patching.h"
#include "engine/personality/edit/edit.h"
#include "engine/show/heads/ranges.h"
#include "tests/support/fixture.h"
#include "tests/support/shipped_library.h"

using Repair = ShippedLibrary;

TEST_F(Repair, TypesRangesByTheirNames)
{
    // Neighbours and the attribute count as well as the name. A second "Open" gets 0 where the
    // first got 1, and "Col Scroll" gets 4 on a gobo channel but 0 on a colour channel.
    const struct {
        const char *maker;
        uint32_t attribute;
        std::vector<std::pair<const char *, int>> ranges; // with the type that each should get
    } cases[] = {
        {"Acme", ATTRIB_SHUT, {{"closed", 2}, {"Open", 1}, {"Strobe", 3}, {"Open", 0}, {"Rnd M", 5}}},
        {"Martin", ATTRIB_SHUT, {{"Strobe", 4}, {"Pulse Open", 7}, {"Pulse Open", 9}, {"Pulse Close", 10}}},
        {"Acme", ATTRIB_IRIS, {{"Wide", 1}, {"Narrow > Wide", 4}, {"Wide > Narrow", 0}}},
        {"Acme",
         ATTRIB_COL2,
         {{"Red/Blue", 2}, {"1/2 CTO", 0}, {"CCW F>S", 6}, {"S>F", 5}, {"Col Scroll", 0}}},
        {"Acme",
         ATTRIB_GOBO1,
         {{"Gobo 1", 0}, {"Shk 1 R", 3}, {"Gobo 1 r", 2}, {"Gobo 1 I", 8}, {"Col Scroll", 4}}},
        {"Acme", ATTRIB_SPEED1, {{"No Function", 0}, {"Stop Rot Gobo", 1}, {"An Index", 6}, {"Index", 0}}},
        {"Acme", ATTRIB_ZOOM, {{"Zoom", 4}}},
    };
    for (const auto &c : cases) {
        Fixture f(c.maker);
        f.channel("Channel", c.attribute);
        for (const auto &range : c.ranges)
            f.range(range.first, 0, 0);
        EXPECT_TRUE(pers_fix_range_types(f));
        // The type sits in the flags from bit 12 upwards.
        for (size_t i = 0; i < c.ranges.size(); ++i)
            EXPECT_EQ(f->ranges[i].flags >> 12, c.ranges[i].second) << c.ranges[i].first;
        // A second run finds nothing to do, even where ranges were left with type 0.
        EXPECT_FALSE(pers_fix_range_types(f));
    }

    Fixture f("Acme", "Spot", "Std");
    // "Open" has a meaning of its own on an iris but not on a pan, so a single line is expected in
    // the log.
    f.channel("Pan", ATTRIB_PAN)
        .range("Open", 0, 9)
        .channel("Iris", ATTRIB_IRIS)
        .range("x", 0, 9)
        .range("Open", 10, 19);
    FILE *log = fopen(data().path("types.csv").toUtf8(), "w");
    pers_fix_range_types(f, log);
    // Closing writes out the buffered text, which has to happen before the file is read back.
    fclose(log);
    EXPECT_EQ(data().read("types.csv"), "Acme,Spot,Std,2,Open,Iris Open,Change range type\n");
}

TEST(RangeNames, AreTidied)
{
    // A name has room for 15 characters. Twelve digits and " CW" just fit, thirteen leave room for
    // "CW" without the blank, and "CCW" would need 16, so that name keeps its arrow. A slash
    // between colour names becomes > on a colour channel, but stays in "1/2" and on a gobo
    // channel.
    const std::tuple<const char *, int, const char *> cases[] = {
        {"Gobo>", ATTRIB_GOBO1, "Gobo CW"},
        {"Gobo <<", ATTRIB_GOBO1, "Gobo CCW"},
        {"123456789012>", ATTRIB_GOBO1, "123456789012 CW"},
        {"1234567890123>", ATTRIB_GOBO1, "1234567890123CW"},
        {"1234567890123<", ATTRIB_GOBO1, "1234567890123<"},
        {"Red/Blue/Uv", ATTRIB_COL1, "Red>Blue>UV"},
        {"1/2 cto Colour", ATTRIB_COL1, "1/2 CTO Col"},
        {"Red/Blue 12 shk", ATTRIB_GOBO1, "Red/Blue 12 Sha"},
    };
    for (const auto &[before, attribute, after] : cases) {
        char name[PERSON_NAME_SIZE];
        strcpy(name, before);
        EXPECT_TRUE(range_name_normalise(name, attribute));
        EXPECT_STREQ(name, after);
    }
    char tidy[PERSON_NAME_SIZE] = "1/2 CTO";
    EXPECT_FALSE(range_name_normalise(tidy, ATTRIB_COL1));
}

TEST_F(Repair, GuessesTheShape)
{
    const std::pair<const char *, uint32_t> cases[] = {
        {"Generic_Moving Profile_CMY 29ch", SHAPE_YOKE_SPOT},  {"Generic_Scanner_11ch", SHAPE_SCANNER},
        {"Generic_LED Bar_8 cells 26ch", SHAPE_LEDBAR8X1},     {"Generic_LED Par_RGB 3ch", SHAPE_PARLEDROUND},
        {"Generic_Ring Wash_3 rings 20ch", SHAPE_MATRIX},      {"Generic_Pixel_RGB", SHAPE_BOX},
        {"Generic_LED Strobe_2 plates 10ch", SHAPE_STROBELED}, {"Generic_Dimmer", SHAPE_NONE},
    };
    for (const auto &[stem, shape] : cases)
        EXPECT_EQ(pers_fixture_kind(load(stem), 0), shape) << stem;
    ASSERT_TRUE(patch_place_head(1, load("Generic_Dimmer"), 1));
    // The same dimmer had no shape in the table above. With a patched head given, the head's own
    // name is considered too.
    strcpy(head_table[1].name, "PAR 56 left");
    EXPECT_EQ(pers_fixture_kind(head_table[1].personality, 1), uint32_t(SHAPE_PAR56LN));
}

class ModeTools : public ShippedLibrary
{
protected:
    ModeTools()
    {
        // Two modes of one fixture that share the pan and gobo channels at different places: pan
        // is channel 0 in Large and 1 in Small, gobo is 5 and 0. This shows whether copying goes
        // by attribute or by channel number.
        Fixture large("Acme", "Spot", "Large"), small("Acme", "Spot", "Small");
        large.channel("Pan", ATTRIB_PAN, CHAN_16BIT).channel("Pan", ATTRIB_PAN, CHAN_16LO);
        large.channel("Tilt", ATTRIB_TILT, CHAN_16BIT).channel("Tilt", ATTRIB_TILT, CHAN_16LO);
        large.channel("Mode", ATTRIB_CONT1).range("Any", 0, 255).channel("Gobo", ATTRIB_GOBO1);
        large.range("Dots", 0, 9, RANGE_TYPE_GOBO_FIXED, 0x0A000001)
            .range("Dots R", 10, 19, RANGE_TYPE_GOBO_ROT, 0x0A000001);
        // The link leads to channel 4, the Mode channel, which Small doesn't have.
        large.linked("Shake", 20, 29, 4, 0);
        // This palette touches nothing but the Mode channel, so nothing of it can be carried over
        // to Small.
        add_palette(large, "Only mode", {{4, 1}});
        add_palette(large, "Left", {{0, 10}, {1, 20}});
        large->max_pan = 540;
        large.save();
        small.channel("Gobo", ATTRIB_GOBO1)
            .range("Old", 0, 255)
            .channel("Pan", ATTRIB_PAN)
            .range("Mine", 0, 255);
        add_palette(small, "LEFT", {{1, 99}});
        small.save();
        // The index is generated after both files are saved, so that it can find them.
        headidx_generate(1);
    }

    static void add_palette(Personality *person, const char *name, std::vector<PresetEntry> entries)
    {
        // The number of entries is fixed here, and the copy below fills exactly that many.
        Preset *preset = pers_add_preset(person, nullptr, int(entries.size()));
        strcpy(preset->name, name);
        std::copy(entries.begin(), entries.end(), preset->entries);
    }
};

TEST_F(ModeTools, CopyToTheSameAttributesOfOtherModes)
{
    Personality *large = head_editor_load(path_of("Acme_Spot_Large.hed"));
    large->max_tilt = 200; // not saved
    // The result counts the one other mode that was changed. Large must stay in the editor with
    // its unsaved tilt, although Small had to be changed meanwhile.
    EXPECT_EQ(
        pers_copy_palettes_ranges(large, MODE_COPY_PHYSICAL | MODE_COPY_RANGES | MODE_COPY_PALETTES, 0, 99),
        1);
    ASSERT_EQ(head_editor_person, large);
    EXPECT_EQ(head_editor_path, path_of("Acme_Spot_Large.hed"));
    EXPECT_EQ(large->max_tilt, 200);

    // Unloading first makes the next load read the saved file. The pointer large must not be used
    // after this.
    pers_unload_all();
    const Personality *small = load("Acme_Spot_Small");
    EXPECT_EQ(small->max_tilt, 200);
    ASSERT_EQ(pers_channel_ranges(small, 0).size(), 3u);
    EXPECT_EQ(pers_channel_ranges(small, 0)[2].flags, 0); // it has no channel for the link
    // Large has no ranges on pan, so the range in Small stays.
    EXPECT_STREQ(pers_channel_ranges(small, 1)[0].name, "Mine");
    // "Left" replaces "LEFT", as case doesn't matter. Its entry for Large's channel 0 becomes
    // channel 1 with the value 10, and the one for the low byte of the 16-bit pan has no
    // counterpart.
    ASSERT_EQ(small->preset_count, 1);
    ASSERT_EQ(small->presets->count, 1);
    EXPECT_EQ(small->presets->entries[0].channel, 1u);
    EXPECT_EQ(small->presets->entries[0].value, 10);
}

TEST_F(ModeTools, DescribeModesAndSetLibraryFlags)
{
    // Asking for one mode describes the whole fixture: the pan range of 540 was set in Large
    // alone, and the gobo wheel found in both modes counts once.
    const auto summary = head_modes_summary("Acme_Spot_Small");
    ASSERT_TRUE(summary);
    ASSERT_EQ(summary->mode_count, 2);
    EXPECT_EQ(summary->max_pan, 540);
    EXPECT_THAT(summary->wheel_counts, testing::ElementsAre(0, 0, 1, 0, 0));
    EXPECT_EQ(summary->modes[0].description, "6 chans, Pos 16bit");
    EXPECT_EQ(summary->modes[1].description, "2 chans");
    EXPECT_FALSE(head_modes_summary("Acme_Nothing"));

    ASSERT_TRUE(pers_edit_load(path_of("Acme_Spot_Small.hed"), 0x12));
    // The loaded bit is masked out, so that the comparison covers just the flags passed in.
    EXPECT_EQ(headidx_find_by_file("Acme_Spot_Small")->library_flags & ~HEADIDX_LOADED, 0x12u);
    EXPECT_FALSE(pers_edit_load(path_of("Acme_Nothing.hed"), 0));
}
