// What somebody types for groups reaches the output, as the same work on their heads does.

#include <gmock/gmock.h>

#include "engine/comms/sync/applying.h"
#include "engine/foundation/records/record_file.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/palettes/groups/group_conversion.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/patch/special_heads.h"
#include "engine/show/cues/fx.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/records/group_record.h"
#include "tests/support/group_commands.h"

using testing::Each;
using testing::ElementsAre;

// Types commands for groups and for single heads into the programmer and checks the levels that
// reach the output, directly or by way of a recorded cue. Percentages come out on a scale of 255,
// so 50 gives 127, and 0>100 over four heads gives 0, 85, 170 and 255. A head's own value lies
// over that of its group, and taking it away brings the group's value back. The tests set global
// options, the record mode and the current user as they go, so the order of the lines within a
// test matters.
TEST_F(GroupCommands, ReachTheOutputFromTheKeypadAndFromACue)
{
    const Heads dimmers = patch("Dimmer", 4);
    record_group(1, dimmers);
    enter("1@10");
    enter_group("1@50");
    EXPECT_THAT(output(dimmers), Each(127)) << "also the head that had a value of its own";
    enter_group("1@0>100");
    EXPECT_THAT(output(dimmers), ElementsAre(0, 85, 170, 255));
    ASSERT_TRUE(cue_record(1, 0));
    prog_clear();
    EXPECT_THAT(output(dimmers), Each(0));
    prog_include_scene(cue_table[1]);
    EXPECT_THAT(output(dimmers), ElementsAre(0, 85, 170, 255));
    enter("2@20");
    EXPECT_EQ(output(dimmers)[1], 50);
    prog_clear_head(dimmers[1]);
    EXPECT_EQ(output(dimmers)[1], 85) << "the group has it back";

    select({dimmers[0]});
    group_record_merge(1);
    record_mode = RECORD_REMOVE;
    ASSERT_TRUE(group_record_merge(1));
    // The first head has left the group and goes dark, while the other three spread anew: 0, 127
    // and 255.
    EXPECT_THAT(output(dimmers), ElementsAre(0, 0, 127, 255)) << "the group has changed";
}

TEST_F(GroupCommands, FollowAGroupThatAnotherConsoleChanges)
{
    const Heads dimmers = patch("Dimmer", 4);
    record_group(1, dimmers);
    char record[1000];
    rf_open_memory_write(record, sizeof record);
    show_write_group(nullptr, group_table[1]);
    const auto length = int(rf_memory_length());
    // The record in memory still lists four heads while the group here shrinks to one. The value
    // is typed for that one head, and the other three can light up only if applying the record
    // extends it to them.
    record_group(1, {dimmers[0]});
    enter_group("1@50");
    ASSERT_TRUE(sync_apply_payload(1, 2, record, length, SYNC_TO_SLAVES, 1, rf_format_version));
    EXPECT_THAT(output(dimmers), Each(127));
}

TEST_F(GroupCommands, HeedTheSubSelection)
{
    const Heads dimmers = patch("Dimmer", 4);
    record_group(1, dimmers);
    enter_group("1");
    // Part 1 of a step of 2 takes the first and third of the four heads.
    sub_selection.part = 1;
    sub_selection.step = 2;
    sel_subselect_step();
    enter("G@50", true);
    EXPECT_THAT(output(dimmers), ElementsAre(127, 0, 127, 0));

    const int bar = patch("LED Bar_8 cells 26ch")[0];
    record_group(2, {bar});
    option_group_cues = GROUP_CUES_PREFER;
    sel_select_group(2);
    EXPECT_TRUE(sel_use_group_programming());
    // Choosing elements makes the selection something other than the whole group 2, so the group
    // can't be used. Recorded as group 3, the same choice is what that group means, and it can be
    // used again.
    selection_order[3] = 1;
    element_subselect_on = 1;
    EXPECT_FALSE(sel_use_group_programming());
    ASSERT_TRUE(group_record(3));
    sel_select_group(3);
    EXPECT_TRUE(sel_use_group_programming()) << "that is what the group holds";
}

// User 1 may control only the heads of group 1. A value for a larger group may be typed, applied
// from a palette or included from a cue, but only reaches the heads that are his.
TEST_F(GroupCommands, LeaveARestrictedUserHisHeads)
{
    const Heads dimmers = patch("Dimmer", 6);
    record_group(1, {dimmers[0], dimmers[1]});
    record_group(2, dimmers);
    const int full = record_palette(PALETTE_INTENSITY, dimmers, ATTRIB_INTENSITY, 255);
    cue_table[1] = alloc_scene(1, 0, 0);
    // Written straight into the cue for all six heads, before the user changes, so the later
    // include has to narrow it down to his two.
    gcue_set_simple(cue_table[1], 2, ATTRIB_INTENSITY, 100 << 8, 0, nullptr);
    user_table[1].group = 1;
    user_select(1);

    enter_group("2@50");
    EXPECT_THAT(output(dimmers), ElementsAre(127, 127, 0, 0, 0, 0));
    option_group_cues = GROUP_CUES_PREFER;
    ASSERT_TRUE(pal_apply_to_selection(full, ALL_ATTRIBUTES, 0, nullptr, 0));
    EXPECT_THAT(output(dimmers), ElementsAre(255, 255, 0, 0, 0, 0));
    EXPECT_FALSE(gcue_prog_set_simple(2, ATTRIB_INTENSITY, 0xFFFF, 0, nullptr, 1));
    prog_clear();
    prog_include_scene(cue_table[1]);
    EXPECT_THAT(output(dimmers), ElementsAre(100, 100, 0, 0, 0, 0));

    select(dimmers);
    // Neither recording nor merging may change the group that sets his own limits, or he could
    // give himself more heads.
    EXPECT_FALSE(group_record(1));
    record_mode = RECORD_MERGE;
    EXPECT_FALSE(group_record(1));
    record_mode = RECORD_NEW;
    // His limit follows the group to number 7. A new group 1 recorded afterwards therefore gives
    // him nothing more.
    ASSERT_TRUE(group_move(1, 7));
    EXPECT_TRUE(user_current_may_control(dimmers[0]));
    user_select(0);
    record_group(1, dimmers);
    user_select(1);
    EXPECT_FALSE(user_current_may_control(dimmers[5]));

    user_select(0);
    ASSERT_TRUE(group_delete(7));
    // The new group has the number that he was tied to, but it is another group, and he must not
    // inherit its heads.
    record_group(7, dimmers);
    user_select(1);
    EXPECT_FALSE(user_current_may_control(dimmers[0])) << "another group took the number of his";
}

TEST_F(GroupCommands, AreUndoneOneByOne)
{
    const Heads dimmers = patch("Dimmer", 2);
    record_group(1, dimmers);
    const int full = record_palette(PALETTE_INTENSITY, dimmers, ATTRIB_INTENSITY, 255);
    option_undo_mode = UNDO_MODE_PROGRAMMER;
    option_group_cues = GROUP_CUES_PREFER;
    enter_group("1@50");
    // Puts the palette on a later tick than the typed level, so that one undo takes back the
    // palette alone.
    ++engine_tick;
    ASSERT_TRUE(pal_apply_to_selection(full, ALL_ATTRIBUTES, 0, nullptr, 0));
    EXPECT_THAT(output(dimmers), Each(255));
    undo_all(UNDO_REQUEST_UNDO);
    EXPECT_THAT(output(dimmers), Each(127));
}

TEST_F(GroupCommands, AFanStaysWhereItIsWhenHeadsLeaveIt)
{
    const Heads dimmers = patch("Dimmer", 6);
    record_group(1, dimmers);
    record_group(2, {dimmers.begin() + 2, dimmers.end()});
    const GroupFan fan = {160 << 8, 0, 2, 0, 0, 0};
    // The fan starts at 16 and is 160 wide, so six heads are 32 apart: 16, 48, 80, 112, 144, 176.
    // When the first two leave, the others have to keep 80 to 176; spread anew, they would start
    // at 16 again.
    ASSERT_TRUE(gcue_set(prog_scene, 1, ATTRIB_INTENSITY, 16 << 8, 0, nullptr, &fan));
    select({dimmers[0], dimmers[1]});
    ASSERT_TRUE(gcue_prog_to_heads_all(prog_scene->groups));
    EXPECT_THAT(output(dimmers), ElementsAre(0, 0, 80, 112, 144, 176));
}

TEST_F(GroupCommands, LeaveTheLampsOfOverlappingGroupsLit)
{
    // The third and fourth dimmers are in both groups. The latest command wins them, and the heads
    // that only the earlier group has keep their light.
    const Heads dimmers = patch("Dimmer", 6);
    record_group(50, {dimmers.begin(), dimmers.begin() + 4});
    record_group(51, {dimmers.begin() + 2, dimmers.end()});
    enter_group("50@20");
    enter_group("51@50");
    enter_group("50@30");
    EXPECT_THAT(output(dimmers), ElementsAre(76, 76, 76, 76, 127, 127));
    enter_group("51@10");
    EXPECT_THAT(output(dimmers), ElementsAre(76, 76, 25, 25, 25, 25));
}

// Values typed for a group must outlive its number. The light stays at 80 % after the group is
// deleted or moved, one undo leads back to the 50 % typed before, and a value for the single heads
// still wins.
TEST_F(GroupCommands, ADeletedOrRenumberedGroupLeavesItsLampsLit)
{
    const Heads dimmers = patch("Dimmer", 2);
    option_undo_mode = UNDO_MODE_PROGRAMMER;
    for (const bool deleted : {true, false}) {
        record_group(1, dimmers);
        prog_clear();
        enter_group("1@50");
        enter_group("1@80");
        ASSERT_TRUE(deleted ? group_delete(1) : group_move(1, 7));
        EXPECT_THAT(output(dimmers), Each(205)) << deleted;
        undo_all(UNDO_REQUEST_UNDO);
        EXPECT_THAT(output(dimmers), Each(127)) << deleted;
        enter("1>2@10");
        EXPECT_THAT(output(dimmers), Each(25)) << deleted;
    }
}

TEST_F(GroupCommands, AWheelSparesLampsThatWereCorrected)
{
    const Heads dimmers = patch("Dimmer", 3);
    record_group(1, dimmers);
    enter("1>3@50");
    // All three stand at 127, so the wheel moves them together to 130, and they follow the group
    // from then on.
    ASSERT_TRUE(gcue_prog_set_level(1, ATTRIB_INTENSITY, 3, WHEEL_8_BITS));
    EXPECT_THAT(output(dimmers), Each(130)) << "they agreed, and follow the group from here on";
    enter("2@80");
    // The second head now differs from the group and stays at 205, while the others go from 130 to
    // 120.
    ASSERT_TRUE(gcue_prog_set_level(1, ATTRIB_INTENSITY, -10, WHEEL_8_BITS));
    EXPECT_THAT(output(dimmers), ElementsAre(120, 205, 120));
    prog_clear();
    enter("2@80");
    ASSERT_TRUE(gcue_prog_set_level(1, ATTRIB_INTENSITY, 5, WHEEL_8_BITS));
    EXPECT_THAT(output(dimmers), ElementsAre(5, 205, 5)) << "they never agreed";
}

TEST_F(GroupCommands, MergedVirtualDimmersShareTheirFixturesPlace)
{
    auto_vdim = true;
    // An LED par of this type has no dimmer channel, so its virtual dimmer becomes a member beside
    // it when the group is merged.
    const Heads pars = patch("LED Par_RGB 3ch", 3);
    record_group(1, {pars[0]});
    select({pars[1], pars[2]});
    record_mode = RECORD_MERGE;
    ASSERT_TRUE(group_record(1));
    EXPECT_THAT(members(1), ElementsAre(pars[0], pars[1], head_vdim_channel(pars[1]), pars[2],
                                        head_vdim_channel(pars[2])));
    // Five members stand for three fixtures. The fan has to count fixtures to give 0, 127 and 255;
    // counted by members, its steps would be quarters.
    enter_group("1@0>100");
    EXPECT_THAT(output(pars), ElementsAre(0, 127, 255));
}

// The cue holds values for both groups. Deleting group 7 has to take its 255 out of the cue, or
// group 3 would meet it when it takes over that number.
TEST_F(GroupCommands, AMovedGroupMeetsNothingOfTheOneBeforeIt)
{
    const Heads dimmers = patch("Dimmer", 3);
    record_group(3, dimmers);
    record_group(7, dimmers);
    Scene *cue = cue_table[1] = alloc_scene(1, 0, 0);
    gcue_set_simple(cue, 3, ATTRIB_INTENSITY, 128 << 8, 0, nullptr);
    gcue_set_simple(cue, 7, ATTRIB_INTENSITY, 255 << 8, 0, nullptr);
    ASSERT_TRUE(group_delete(7));
    ASSERT_TRUE(group_move(3, 7));
    EXPECT_EQ(played(cue, dimmers[0]), 128);
    EXPECT_EQ(cue->group_count, 1);
}

TEST_F(GroupCommands, ADerivedGroupKeepsWhatWasRecordedByHand)
{
    const Heads dimmers = patch("Dimmer", 6);
    record_group(1, {dimmers.begin(), dimmers.begin() + 4});
    // ASSERT_TRUE needs a function that returns nothing and leaves only this lambda when it fails,
    // not the whole test.
    const auto derive = [](int id) {
        sel_select_group(1);
        sub_selection.part = 1;
        sub_selection.step = 2;
        sel_subselect_step();
        ASSERT_TRUE(group_record(id));
        ASSERT_EQ(group_table[id]->source_group, 1);
        sel_clear_all();
    };
    derive(2);
    derive(3);
    // Recording by hand cuts the tie to group 1, so the refresh below has to leave this group
    // alone while group 3 is still derived.
    record_group(2, {dimmers[5]});
    group_changed(1);
    EXPECT_THAT(members(2), ElementsAre(dimmers[5]));
    EXPECT_THAT(members(3), ElementsAre(dimmers[0], dimmers[2]));
    ASSERT_TRUE(group_delete(1));
    // If group 3 followed the new group 1, it would now hold only the fifth dimmer.
    record_group(1, {dimmers[4], dimmers[5]});
    EXPECT_THAT(members(3), ElementsAre(dimmers[0], dimmers[2])) << "this isn't its source";
}

TEST_F(GroupCommands, AnIntensityFxRunsOnTheVirtualDimmers)
{
    auto_vdim = true;
    const int bar = patch("LED Bar_8 cells 26ch")[0];
    record_group(1, {bar});
    wave_list = alloc_wave(1, 1, 1, 2);
    // By heads and by group, the fx has to end up on the same single channel, the head's virtual
    // dimmer, and not on the colour channels of its cells.
    for (const uint16_t by_group : {GROUP_CUES_OFF, GROUP_CUES_PREFER}) {
        option_group_cues = by_group;
        sel_select_group(1);
        ASSERT_TRUE(wave_apply_to_selection(wave_list));
        const WaveInst *built = fxi_build_parts(prog_scene->fx);
        std::vector<int> channels;
        for (uint32_t i = 0; i < built->part_count; ++i)
            channels.push_back(int(built->parts[i].channel));
        EXPECT_THAT(channels, ElementsAre(head_vdim_channel(bar))) << by_group;
    }
}

// The option for group cues isn't switched on here, and the chase has to refer to the group all
// the same.
TEST_F(GroupCommands, ADimChaseNeedsNoGroupCues)
{
    const Heads dimmers = patch("Dimmer", 2);
    record_group(1, dimmers);
    ASSERT_TRUE(gcue_dim_chase(1, 0, 100));
    EXPECT_TRUE(prog_scene->fx->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS);
    EXPECT_THAT(output(dimmers), Each(127));
}

// Two makes have a type of the same name, and each type needs a group of its own, so the second
// gets a number behind its name. The second round must reuse both groups, which is why the highest
// number stays 2.
TEST_F(GroupCommands, AutomaticGroupsOfOneNameStandSideBySide)
{
    Personality *spot = make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}});
    Personality *other = make_personality("Other", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
    const Heads first = patch(spot, 2), second = patch(other, 2);
    for (int round = 0; round < 2; ++round) { // they find their groups again
        ASSERT_TRUE(group_make_auto_groups(AUTO_GROUPS_UNIVERSES));
        EXPECT_EQ(members(group_id_named("U1 Spot")), first);
        EXPECT_EQ(members(group_id_named("U1 Spot 2")), second);
        EXPECT_EQ(group_highest_id(), 2);
    }
}
