// Groups go by palettes that come and go.

#include <functional>
#include <gmock/gmock.h>

#include "engine/palettes/groups/group_programmer.h"
#include "engine/palettes/palette_editing.h"
#include "engine/palettes/palette_recording.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/group_commands.h"

using testing::Each;

// Presses a palette on a whole group, then changes or deletes the palette and compares the live
// output with what cue 1 plays. Both must keep the levels the lamps had, even when the palette no
// longer supplies them.
class GroupPalettes : public GroupCommands
{
protected:
    static void press(int palette, int group)
    {
        // Gives each press a tick of its own.
        ++engine_tick;
        option_group_cues = GROUP_CUES_PREFER;
        sel_select_group(group);
        // A failed assertion leaves only this helper; the calling test carries on.
        ASSERT_TRUE(pal_apply_to_selection(palette, ALL_ATTRIBUTES, 0, nullptr, 0));
    }

    static std::vector<int> in_cue(const Heads &heads)
    {
        std::vector<int> levels;
        for (int head : heads)
            levels.push_back(played(cue_table[1], head));
        return levels;
    }
};

TEST_F(GroupPalettes, ADeletedOneLeavesItsLampsLit)
{
    option_undo_mode = UNDO_MODE_PROGRAMMER;
    const Heads dimmers = patch("Dimmer", 4);
    record_group(1, dimmers);
    // One round has the same level on all lamps and one has a different level on each, so a single
    // level kept for the whole group would fail the second.
    for (const std::vector<int> &levels : {std::vector{107, 107, 107, 107}, std::vector{10, 20, 30, 40}}) {
        prog_clear();
        const int palette = record_palette(PALETTE_INTENSITY, dimmers, ATTRIB_INTENSITY, 0);
        // Writes the levels straight into the entries, relying on entry i belonging to lamp i.
        for (size_t i = 0; i < levels.size(); ++i)
            pal_by_id(palette)->entries[i].value = uint8_t(levels[i]);
        press(palette, 1);
        ASSERT_TRUE(cue_record(1, 0));
        ASSERT_EQ(output(dimmers), levels);
        // The palette is pressed again after recording, so the programmer and cue 1 both depend on
        // it when it is deleted.
        prog_clear();
        press(palette, 1);

        ASSERT_TRUE(pal_remove_attrs(palette, ALL_ATTRIBUTES));
        EXPECT_EQ(output(dimmers), levels);
        EXPECT_EQ(in_cue(dimmers), levels);
        // The new palette takes the freed number with level 99. A reference that survived the
        // deletion would now show 99.
        record_palette(PALETTE_INTENSITY, dimmers, ATTRIB_INTENSITY, 99);
        gcue_programmer_levels();
        EXPECT_EQ(output(dimmers), levels) << "the next one with its number is another";
        EXPECT_EQ(in_cue(dimmers), levels);
        // The programmer state that comes back was made with the deleted palette, so it mustn't
        // pick up the 99 either.
        undo_all(UNDO_REQUEST_UNDO);
        undo_all(UNDO_REQUEST_UNDO);
        EXPECT_EQ(output(dimmers), levels) << "before the programmer was cleared";
    }
}

TEST_F(GroupPalettes, WhatOneLosesStaysWithItsLamps)
{
    const Heads spots = patch("Moving Beam_15ch", 2);
    record_group(1, spots);
    AttribMask wheel = {};
    mask64_set_single(ATTRIB_COL1, wheel);
    const auto remove_attribute = [&](int id) { return pal_remove_attrs(id, wheel); };
    // Loses the same attribute by another route: recording in remove mode with the lamps selected.
    // Both modes are globals and must be put back, or the next recording would remove as well.
    const auto take_lamps_out = [&](int id) {
        select(spots);
        record_mode = RECORD_REMOVE;
        record_channel_mode = 2; // the selected ones, wherever their levels come from
        const int done = pal_record_entry(id, wheel, 0);
        record_mode = RECORD_NEW;
        record_channel_mode = 0;
        return done;
    };
    for (const std::function<int(int)> edit :
         {std::function<int(int)>(remove_attribute), std::function<int(int)>(take_lamps_out)}) {
        prog_clear();
        const int palette = record_palette(PALETTE_BEAM, spots, ATTRIB_GOBO1, 55);
        // Adds the colour wheel at 77 beside the recorded gobo, so the palette still has something
        // left once the wheel is gone.
        for (const int spot : spots)
            ASSERT_TRUE(
                pal_set_entry(head_attribute_channel(spot, ATTRIB_COL1), 77, 0, pal_slot_by_id(palette), 0));
        // Brings the palette's attribute mask in line with the added channels before it is
        // pressed.
        pal_update_attr_mask(pal_by_id(palette));
        press(palette, 1);
        ASSERT_TRUE(cue_record(1, 0));
        ASSERT_THAT(output(spots, ATTRIB_COL1), Each(77));

        ASSERT_TRUE(edit(palette));
        EXPECT_THAT(output(spots, ATTRIB_COL1), Each(77));
        for (int spot : spots)
            EXPECT_EQ(played(cue_table[1], head_attribute_channel(spot, ATTRIB_COL1)), 77);
        // The wheel has left the palette by now, so 99 can reach only what remains, the gobo.
        for (ChannelEntry &entry : pal_entries(pal_by_id(palette)))
            entry.value = 99;
        gcue_programmer_levels();
        EXPECT_THAT(output(spots, ATTRIB_GOBO1), Each(99)) << "it still follows for the rest";
    }
}

TEST_F(GroupPalettes, ReachLampsThatJoinLater)
{
    const Heads pars = patch("LED Par_RGB 3ch", 4), spots = patch("Moving Beam_15ch", 1);
    ASSERT_TRUE(head_attribute_channel(spots[0], ATTRIB_COL1));
    ASSERT_FALSE(head_attribute_channel(pars[0], ATTRIB_COL1));
    record_group(1, pars);
    // The pars have no colour wheel, so at the time of the press no lamp in the group can use this
    // palette.
    press(record_palette(PALETTE_COLOUR, spots, ATTRIB_COL1, 77), 1);
    select(spots);
    // Merges the selected spot into the group; the palette already pressed on the group must reach
    // it without another press.
    ASSERT_TRUE(group_record_merge(1));
    EXPECT_THAT(output(spots, ATTRIB_COL1), Each(77));
}
