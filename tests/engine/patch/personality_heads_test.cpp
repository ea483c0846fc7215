/*
 * Checks how a personality gets its data and how placed heads follow it. pers_split_file_name
 * fills the names from a file stem, and a finished personality carries types, lookup tables and
 * parts that are derived from its channel list. pers_update_heads later copies changes of the type
 * into the records of heads that are already patched, and sync_end_edit gives the changed records
 * a new serial.
 */
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/sync.h"
#include "tests/support/patch.h"

TEST(PersonalityHeads, FileStemBecomesNames)
{
    // The last underscore splits off the mode and the one before it the name; the rest is the
    // manufacturer, underscores included. A stem without an underscore becomes the mode. The long
    // name is cut to 15 characters.
    const struct {
        const char *stem;
        const char *manufacturer;
        const char *name;
        const char *mode;
    } cases[] = {
        {"Acme_Spot_16ch", "Acme", "Spot", "16ch"},
        {"Acme_Tools_Spot_16ch", "Acme_Tools", "Spot", "16ch"},
        {"Spot_16ch", "Spot", "16ch", ""},
        {"Spot", "test", "test", "Spot"},
        {"Acme_A very long fixture name_1", "Acme", "A very long fix", "1"},
    };
    for (const auto &expected : cases) {
        Personality personality = {};
        EXPECT_TRUE(pers_split_file_name(&personality, expected.stem));
        EXPECT_STREQ(personality.manufacturer, expected.manufacturer);
        EXPECT_STREQ(personality.short_name, expected.name);
        EXPECT_STREQ(personality.mode, expected.mode);
    }
    Personality personality = {};
    EXPECT_FALSE(pers_split_file_name(&personality, ""));
    EXPECT_FALSE(pers_split_file_name(nullptr, "Spot"));
}

TEST(PersonalityHeads, DerivesTypesTablesAndParts)
{
    EmptyPatch patch;
    const Personality &bar = *make_personality("Acme", "Bar",
                                               {{ATTRIB_PAN},
                                                {ATTRIB_PAN, 0, CHAN_16LO},
                                                {ATTRIB_ZOOM, 0, CHAN_16BIT},
                                                {ATTRIB_CYAN, 2},
                                                {ATTRIB_CYAN, 1},
                                                {ATTRIB_CYAN, 0},
                                                {ATTRIB_WHITE, 3, 0, 2}},
                                               HEAD_OPTIONS_RGB | HEAD_OPTIONS_DUP);
    EXPECT_EQ(bar.channels[0].type, CHAN_16BIT | CHAN_POS);
    EXPECT_EQ(bar.channels[1].type, CHAN_16LO | CHAN_POS);
    EXPECT_EQ(bar.channels[2].type, CHAN_BEAM) << "it has no fine channel";
    EXPECT_EQ(bar.channels[3].type, CHAN_COL | CHAN_RGB);
    // Three channels are cyan, and the table names the one with element 0, though it comes last.
    // Fine channels sit PERSON_ATTRIBUTES further on.
    EXPECT_EQ(bar.attribute_channels[ATTRIB_CYAN], 5);
    EXPECT_EQ(bar.attribute_channels[PERSON_ATTRIBUTES + ATTRIB_PAN], 1);
    EXPECT_EQ(bar.attribute_channels[ATTRIB_TILT], PERSON_NO_CHANNEL);
    EXPECT_EQ(bar.colour_kind, GEL_COL_MIX);
    EXPECT_EQ(bar.last_part, 2);
    EXPECT_EQ(bar.parts[0].main_attribute, ATTRIB_CYAN);
    EXPECT_EQ(bar.parts[0].attribute_counts[ATTRIB_CYAN], 2) << "those in elements";
    EXPECT_EQ(bar.parts[0].element_count, 3);
    EXPECT_EQ(bar.parts[2].main_attribute, ATTRIB_WHITE);
}

TEST(PersonalityHeads, PlacedHeadsFollowAChange)
{
    EmptyPatch patch;
    Personality *spot = make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_PAN}, {ATTRIB_FOCUS}});
    ASSERT_TRUE(patch_place_head(1, spot, 1));
    sync_end_edit();
    const uint32_t placed = head_table[2].change_serial;
    head_table[2].chan_type |= CHAN_INV;

    spot->default_curve = 3;
    spot->channels[2].attribute = ATTRIB_ZOOM;
    pers_update_heads(spot, 1);
    EXPECT_EQ(head_table[1].dimmer_curve, 3);
    EXPECT_TRUE(head_table[1].chan_type & CHAN_DIMMER_CURVE);
    EXPECT_TRUE(head_table[2].chan_type & CHAN_INV);
    sync_end_edit();
    // Record 2 came out of the update with the values it had, so its serial stays; record 3 went
    // from focus to zoom and gets a newer one.
    EXPECT_EQ(head_table[2].change_serial, placed);
    EXPECT_EQ(head_table[3].attribute, ATTRIB_ZOOM);
    EXPECT_GT(head_table[3].change_serial, placed);

    // With 0 the flag set on the record by hand is lost, where 1 kept it.
    pers_update_heads(spot, 0);
    EXPECT_FALSE(head_table[2].chan_type & CHAN_INV);
}
