// What somebody types for groups reaches the output, as the same work on their heads does.

#include <gmock/gmock.h>
#include <random>

#include "engine/cues/fx.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/palettes/groups/group_records.h"
#include "engine/palettes/palettes.h"
#include "engine/patch/head_records.h"
#include "engine/patch/special_heads.h"
#include "engine/programmer/command_line.h"
#include "engine/programmer/programmer.h"
#include "engine/programmer/selection.h"
#include "engine/programmer/users.h"
#include "engine/showfile/options.h"
#include "engine/showfile/safe/undo.h"
#include "engine/showfile/show_reset.h"
#include "engine/showfile/show_file.h"
#include "tests/support/rig.h"

using testing::Each;
using testing::ElementsAre;

namespace
{

class GroupCommands : public testing::Test, public Rig
{
protected:
    static void enter(const std::string &line, bool by_group = false)
    {
        ++engine_tick;
        cmd_set_text(line.c_str());
        if (by_group)
            cmd_tags[0] = KEY_GROUP;
        EXPECT_TRUE(cmd_enter_selection());
    }

    static void enter_group(const std::string &line) { enter("G" + line, true); }

    static std::vector<int> output(const Heads &heads, int attribute = ATTRIB_INTENSITY)
    {
        std::vector<int> levels;
        for (int head : heads)
            levels.push_back(uint8_t(channel_output[head_value_channel(head, attribute)] >> 8));
        return levels;
    }

    static int record_palette(int type, const Heads &heads, int attribute, int level)
    {
        const int id = PALETTE_REF | type | 20;
        *pal_slot_by_id(id) = alloc_palette(uint32_t(heads.size()));
        Palette *palette = *pal_slot_by_id(id);
        palette->id = uint16_t(id);
        for (size_t i = 0; i < heads.size(); ++i)
            palette->entries[i] = {uint32_t(head_attribute_channel(heads[i], attribute)), uint8_t(level), 0,
                                   0};
        pal_update_attr_mask(palette);
        return id;
    }
};

} // namespace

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
    EXPECT_THAT(output(dimmers), ElementsAre(0, 0, 127, 255)) << "the group has changed";
}

TEST_F(GroupCommands, HeedTheSubSelection)
{
    const Heads dimmers = patch("Dimmer", 4);
    record_group(1, dimmers);
    enter_group("1");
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
    selection_order[3] = 1;
    element_subselect_on = 1;
    EXPECT_FALSE(sel_use_group_programming());
    ASSERT_TRUE(group_record(3));
    sel_select_group(3);
    EXPECT_TRUE(sel_use_group_programming()) << "that is what the group holds";
}

TEST_F(GroupCommands, LeaveARestrictedUserHisHeads)
{
    const Heads dimmers = patch("Dimmer", 6);
    record_group(1, {dimmers[0], dimmers[1]});
    record_group(2, dimmers);
    const int full = record_palette(PALETTE_INTENSITY, dimmers, ATTRIB_INTENSITY, 255);
    cue_table[1] = alloc_scene(1, 0, 0);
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
    EXPECT_FALSE(group_record(1));
    record_mode = RECORD_MERGE;
    EXPECT_FALSE(group_record(1));
    record_mode = RECORD_NEW;
    ASSERT_TRUE(group_move(1, 7));
    EXPECT_TRUE(user_current_may_control(dimmers[0]));
    user_select(0);
    record_group(1, dimmers);
    user_select(1);
    EXPECT_FALSE(user_current_may_control(dimmers[5]));

    user_select(0);
    ASSERT_TRUE(group_delete(7));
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
    ASSERT_TRUE(gcue_set(prog_scene, 1, ATTRIB_INTENSITY, 16 << 8, 0, nullptr, &fan));
    select({dimmers[0], dimmers[1]});
    ASSERT_TRUE(gcue_prog_to_heads_all(prog_scene->groups));
    EXPECT_THAT(output(dimmers), ElementsAre(0, 0, 80, 112, 144, 176));
}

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
    record_group(2, {dimmers[5]});
    group_changed(1);
    EXPECT_THAT(members(2), ElementsAre(dimmers[5]));
    EXPECT_THAT(members(3), ElementsAre(dimmers[0], dimmers[2]));
    ASSERT_TRUE(group_delete(1));
    record_group(1, {dimmers[4], dimmers[5]});
    EXPECT_THAT(members(3), ElementsAre(dimmers[0], dimmers[2])) << "this isn't its source";
}

TEST_F(GroupCommands, AnIntensityFxRunsOnTheVirtualDimmers)
{
    auto_vdim = true;
    const int bar = patch("LED Bar_8 cells 26ch")[0];
    record_group(1, {bar});
    wave_list = alloc_wave(1, 1, 1, 2);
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

TEST_F(GroupCommands, ADimChaseNeedsNoGroupCues)
{
    const Heads dimmers = patch("Dimmer", 2);
    record_group(1, dimmers);
    ASSERT_TRUE(gcue_dim_chase(1, 0, 100));
    EXPECT_TRUE(prog_scene->fx->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS);
    EXPECT_THAT(output(dimmers), Each(127));
}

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

// ---- Random work, by group and head by head ----

namespace
{

class GroupSessions : public GroupCommands
{
protected:
    struct Step {
        enum Kind { Level, Range, Palette, OneHead, Odd, Elements, Kinds } kind;
        int group;
        int value;
        int second;
    };

    GroupSessions()
    {
        auto_vdim = true;
        for (const char *type : {"Dimmer", "LED Par_RGB 3ch", "Moving Spot_31ch", "LED Bar_8 cells 26ch",
                                 "LED Par_RGB 5ch", "Moving LED Wash_RGBW 14ch"})
            for (int head : patch(type, 4))
                heads.push_back(head);
        for (const int size : {4, 8})
            for (size_t first = 0; first < heads.size(); first += size)
                record_group(++groups, Heads(heads.begin() + first, heads.begin() + first + size));
        record_palettes();
    }

    void record_palettes()
    {
        for (const int type : {PALETTE_COLOUR, PALETTE_POSITION, PALETTE_INTENSITY, PALETTE_BEAM}) {
            select(heads);
            for (size_t i = 0; i < heads.size(); ++i)
                for (const HeadRecord *channel : sel_records_of_head(heads[i]))
                    if (pal_type_of_attribute(channel->attribute) == type)
                        prog_put_value(int(channel->index), int(40 + channel->index * 7 % 200), 0, 0, 0, 0);
            prog_changed();
            pal_record_entry_of(type);
            prog_clear();
        }
    }

    static void pal_record_entry_of(int type)
    {
        palettes.push_back(PALETTE_REF | type | 9);
        EXPECT_TRUE(pal_record_entry(palettes.back(), pal_class_mask(type), 1));
    }

    std::vector<Step> random_steps(std::mt19937 &random) const
    {
        const auto up_to = [&](int count) { return int(random() % uint32_t(count)); };
        std::vector<Step> steps;
        for (int count = 2 + up_to(8); count > 0; --count)
            steps.push_back({Step::Kind(up_to(Step::Kinds)), 1 + up_to(groups), up_to(101), up_to(101)});
        return steps;
    }

    // A new value of a group takes the attribute from later groups as a whole, also on heads that it lacks.
    static bool would_put_out_others(int group)
    {
        const GroupScene *element = gcue_find(prog_scene, group);
        for (element = element ? element->next : nullptr; element; element = element->next)
            if (group_shares_head(group, int(element->group)))
                return true;
        return false;
    }

    void select_group(const Step &step, bool by_group) const
    {
        option_group_cues = by_group ? GROUP_CUES_PREFER : GROUP_CUES_OFF;
        if (by_group)
            sel_select_group(step.group);
        else
            select(members(step.group));
    }

    void take(const Step &step, bool by_group) const
    {
        ++engine_tick;
        select_group(step, by_group);
        const std::string level = "@" + std::to_string(step.value);
        switch (step.kind) {
        case Step::Level:
            return enter(level);
        case Step::Range:
            return enter(level + ">" + std::to_string(step.second));
        case Step::Palette:
            pal_apply_to_selection(palettes[size_t(step.value) % palettes.size()], ALL_ATTRIBUTES, 0, nullptr,
                                   0);
            return;
        case Step::OneHead:
            select({heads[size_t(step.value) % heads.size()]});
            return enter("@" + std::to_string(step.second));
        case Step::Odd:
            sub_selection.part = 1;
            sub_selection.step = 2;
            sel_subselect_step();
            return enter(level);
        case Step::Elements:
            selection_order[3] = element_subselect_on = 1;
            pal_apply_to_selection(palettes[0], ALL_ATTRIBUTES, 0, nullptr, 0);
            return;
        case Step::Kinds:
            return;
        }
    }

    static std::vector<int> levels()
    {
        std::vector<int> levels;
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            levels.push_back(uint8_t(channel_output[record->index] >> 8));
        return levels;
    }

    static std::string difference(const std::vector<int> &expected, const std::vector<int> &found)
    {
        std::string text;
        size_t i = 0;
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched, ++i)
            if (std::abs(expected[i] - found[i]) > 1) // a fan rounds down
                text += std::to_string(record->head_number) + "." + std::to_string(record->head_offset) +
                        " " + record->personality->short_name + " attribute " +
                        std::to_string(record->attribute) + ": " + std::to_string(expected[i]) +
                        " by heads, " + std::to_string(found[i]) + "\n";
        return text;
    }

    Heads heads;
    int groups = 0;
    static inline std::vector<int> palettes;
};

} // namespace

TEST_F(GroupSessions, GiveWhatWorkHeadByHeadGives)
{
    const int sessions = qEnvironmentVariableIntValue("GROUP_SESSIONS") ?: 40;
    for (int session = 0; session < sessions; ++session) {
        std::mt19937 random{uint32_t(session)};
        std::vector<Step> steps = random_steps(random);
        option_activate = uint16_t(session % 6);
        prog_clear();
        std::erase_if(steps, [this](const Step &step) {
            const bool skipped = would_put_out_others(step.group);
            if (!skipped)
                take(step, true);
            return skipped;
        });
        const std::vector<int> live = levels();
        ASSERT_TRUE(cue_record(1, 0));

        std::string done;
        prog_clear();
        for (const Step &step : steps) {
            take(step, false);
            done += std::to_string(step.kind) + " G" + std::to_string(step.group) + " " +
                    std::to_string(step.value) + " " + std::to_string(step.second) + "; ";
        }
        const std::vector<int> expected = levels();
        ASSERT_EQ(difference(expected, live), "") << session << ": " << done;

        prog_clear();
        prog_include_scene(cue_table[1]);
        ASSERT_EQ(levels(), live) << session << ": " << done;
        if (session % 10)
            continue;
        prog_clear();
        const QByteArray show = data.path("show/session.shw").toUtf8();
        ASSERT_EQ(show_save_file(show, 0), 1);
        show_new(0);
        ASSERT_EQ(show_load_file(show, 0), 1);
        prog_include_scene(cue_table[1]);
        ASSERT_EQ(levels(), live) << session << " after loading: " << done;
    }
}
