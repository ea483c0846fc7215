// From values of heads to values of groups and back, and groups in the programmer.
#include "engine/palettes/groups/group_conversion.h"

#include <gmock/gmock.h>
#include <random>

#include "engine/show/cues/fx.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/palettes/palette_recording.h"
#include "engine/patch/special_heads.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/rig.h"
#include "engine/show/programmer/programmer.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// Tests of values held by groups instead of heads. A scene keeps them in a linked list, and where
// groups overlap, a later entry wins over an earlier one. The tests mostly compare what a scene
// plays, so they hold however the values are split between groups and channels.
class GroupValues : public testing::Test, public Rig
{
protected:
    // Returns the group ids in list order, which is also the order of precedence, and checks on
    // the way that the stored count agrees with the list.
    static std::vector<int> groups_of(const Scene *scene)
    {
        std::vector<int> groups;
        for (const GroupScene *element = scene->groups; element; element = element->next)
            groups.push_back(int(element->group));
        EXPECT_EQ(groups.size(), scene->group_count);
        return groups;
    }

    // One level for each head as the programmer plays it, whether from a channel or from a group;
    // -1 means that there is none.
    static std::vector<int> shown(const Heads &heads, int attribute)
    {
        std::vector<int> levels;
        for (int head : heads)
            levels.push_back(played(prog_scene, head_value_channel(head, attribute)));
        return levels;
    }

    // Whole groups get one value, as an operator gives them; then single channels get others, or none.
    void program_at_random(std::mt19937 &random, int groups)
    {
        // The remainder is taken straight from the generator. The sequence of mt19937 is fixed by
        // the standard, while that of the library's distributions is not, so a seed gives the same
        // values everywhere.
        const auto up_to = [&](int count) { return int(random() % uint32_t(count)); };
        constexpr int attributes[] = {ATTRIB_INTENSITY, ATTRIB_PAN,   ATTRIB_TILT,
                                      ATTRIB_CYAN,      ATTRIB_GOBO1, ATTRIB_SHUT};
        ProgrammerEdit edit;
        for (int step = 0; step < 12; ++step) {
            const int attribute = attributes[up_to(std::size(attributes))];
            const int value = up_to(0x10000);
            // Two values in three have no fade; the others get 1 to 300.
            const int fade = up_to(3) ? 0 : 1 + up_to(300);
            for (const HeadRecord *channel : group_channels(group_table[1 + up_to(groups)]))
                if (channel->attribute == attribute && up_to(40))
                    prog_put_value(int(channel->index),
                                   up_to(30) ? level_byte(*channel, mirrored_level(*channel->personality,
                                                                                   attribute, value))
                                             : up_to(256),
                                   0, 0, fade, fade ? CHANNEL_TIME_OWN : 0);
        }
        prog_changed();
    }
};

} // namespace

// Converts random cues to group values and back, and asks that they play the same at each stage.
TEST_F(GroupValues, RandomCuesPlayTheSameAfterConversion)
{
    auto_vdim = true;
    // Inverted pan and tilt and a 16-bit pan: the same group value has to give other bytes on
    // these heads than on the rest.
    Personality *hanging = make_personality(
        "Acme", "Hanging", {{ATTRIB_PAN, 0, CHAN_16BIT}, {ATTRIB_PAN, 0, CHAN_16LO}, {ATTRIB_TILT}});
    hanging->options2 |= HEAD_OPTIONS2_INV_PAN | HEAD_OPTIONS2_INV_TILT;
    Heads heads = patch(hanging, 4);
    for (const char *type :
         {"Moving Spot_31ch", "Moving Beam_15ch", "LED Par_RGB 3ch", "LED Bar_8 cells 26ch"})
        for (int head : patch(type, 4))
            heads.push_back(head);
    int groups = 0;
    // The twenty heads give ten pairs, five fours and two eights, 17 groups in all. They overlap,
    // so a value can often be covered in several ways.
    for (const int size : {2, 4, 8})
        for (size_t first = 0; first + size <= heads.size(); first += size)
            record_group(++groups, Heads(heads.begin() + first, heads.begin() + first + size));

    // The fixed seed makes a failing round repeatable.
    std::mt19937 random(1);
    size_t before = 0;
    size_t after = 0;
    for (int round = 0; round < 150; ++round) {
        prog_clear();
        program_at_random(random, groups);
        if (round % 3 == 0)
            gcue_prog_set_simple(1 + round % groups, ATTRIB_PAN, 0x1234, 0, nullptr, 0);
        if (round % 5 == 0)
            pal_record_entry(PALETTE_POSITION | round, attrib_mask_position, 1);
        ASSERT_TRUE(cue_record(1, 1));
        // Taken before the conversion, as the reference for both the converted and the expanded
        // cue.
        const auto expected = played(cue_table[1]);
        before += cue_table[1]->channel_count;
        // Every fourth round asks for a complete cover; the others may leave some heads as single
        // channels.
        gcue_convert_cue(&cue_table[1], round % 4 ? uint32_t(COVER_PARTLY) : 0);
        after += cue_table[1]->channel_count;
        ASSERT_EQ(played(cue_table[1]), expected) << round;
        ASSERT_TRUE(gcue_expand_in_place(&cue_table[1]));
        ASSERT_THAT(groups_of(cue_table[1]), IsEmpty());
        ASSERT_EQ(played(cue_table[1]), expected) << round;
    }
    // The sums run over all 150 rounds, so a single round that converts badly does not fail the
    // test.
    EXPECT_LT(after, before * 2 / 3) << "most values went to groups";
}

TEST_F(GroupValues, EveryValueOfARangeComesBackFromAGroup)
{
    const Heads spots = patch("Moving Spot_31ch", 2);
    record_group(1, spots);
    for (int attribute : {ATTRIB_SHUT, ATTRIB_SPEED1})
        for (int level = 0; level < 256; ++level) {
            // The group holds 16-bit values, so each byte is shifted up and has to come back
            // unchanged on both heads.
            gcue_prog_set_simple(1, attribute, level << 8, 0, nullptr, 0);
            ASSERT_THAT(shown(spots, attribute), ElementsAre(level, level));
        }
}

TEST_F(GroupValues, SeveralGroupsCoverOneValueAndAnFx)
{
    const Heads heads = patch("Dimmer", 9);
    // Taking group 1 first would leave heads 7 and 8, which no group holds alone. Groups 2 and 3
    // together cover 1 to 8 exactly, so the search must not settle for the largest.
    record_group(1, {1, 2, 3, 4, 5, 6}); // the largest, but it leads nowhere
    record_group(2, {1, 2, 3, 4});
    record_group(3, {5, 6, 7, 8});
    Wave *wave = wave_list = alloc_wave(1, 1, 1, 2);
    for (const int count : {8, 9}) {
        prog_clear();
        select(Heads(heads.begin(), heads.begin() + count));
        prog_set_attr(ATTRIB_INTENSITY, 128);
        ASSERT_TRUE(wave_apply_to_selection(wave));
        ASSERT_TRUE(cue_record(count, 1));
    }
    EXPECT_TRUE(gcue_convert_cue(&cue_table[8], 0));
    EXPECT_THAT(groups_of(cue_table[8]), ElementsAre(2, 3));
    ASSERT_EQ(cue_table[8]->fx->part_count, 2u);
    // After the conversion a part of the FX refers to a group, so the second part holds 3, the id
    // of the group and not a channel.
    EXPECT_EQ(cue_table[8]->fx->parts[1].channel, 3u);

    // Head 9 is in no group. Without the flag the cue is left as it was. With it, the other eight
    // go to groups and one channel remains, but the result is still false because the cover is
    // incomplete.
    EXPECT_FALSE(gcue_convert_cue(&cue_table[9], 0));
    EXPECT_EQ(cue_table[9]->channel_count, 9u);
    EXPECT_FALSE(gcue_convert_cue(&cue_table[9], COVER_PARTLY));
    EXPECT_EQ(cue_table[9]->channel_count, 1u);
    EXPECT_EQ(cue_table[9]->fx->part_count, 9u) << "the ninth head keeps its FX";
}

// Pairs cannot cover 41 heads without overlap, and there are 41 * 40 / 2 = 820 of them to try.
TEST_F(GroupValues, AHopelessSearchEndsWhileTheTickStandsStill)
{
    // An odd number of heads, and a group for every pair of them.
    constexpr uint32_t heads = 41;
    GroupCover cover;
    int id = 0;
    for (uint32_t one = 1; one <= heads; ++one) {
        cover.add_head(one, 0);
        for (uint32_t other = 1; other < one; ++other)
            group_store(group_with_heads(++id, std::vector{one, other}));
    }
    // The budget is a real duration, so the search has to stop by itself even though nothing moves
    // the engine's tick. It then reports no cover.
    cover.budget = std::chrono::milliseconds(20);
    group_cover_candidates(cover, 0);
    EXPECT_FALSE(group_cover_slots(cover, 0));
    EXPECT_EQ(cover.covered, 0u);
}

TEST_F(GroupValues, SelectedHeadsLeaveAGroupsValue)
{
    const Heads heads = patch("Dimmer", 6);
    record_group(1, heads);
    record_group(2, {3, 4, 5, 6});
    gcue_prog_set_simple(1, ATTRIB_INTENSITY, 200 << 8, 0, nullptr, 0);
    ASSERT_TRUE(gcue_prog_to_heads_all(prog_scene->groups));
    EXPECT_THAT(groups_of(prog_scene), ElementsAre(1)) << "nothing is selected";

    // When heads 1 and 2 leave group 1, the rest is exactly group 2. The value moves there, and no
    // single channels are needed.
    select({1, 2});
    ASSERT_TRUE(gcue_prog_to_heads_all(prog_scene->groups));
    EXPECT_THAT(groups_of(prog_scene), ElementsAre(2));
    EXPECT_EQ(prog_channel_count, 0u);

    set(6, ATTRIB_INTENSITY, 9);
    // Heads 4, 5 and 6 remain, and no group has just these, so they become three channels. Head 6
    // keeps its own 9 and does not get the group's 200.
    select({3});
    ASSERT_TRUE(gcue_prog_to_heads(prog_scene->groups, ATTRIB_INTENSITY));
    EXPECT_THAT(shown(heads, ATTRIB_INTENSITY), ElementsAre(-1, -1, -1, 200, 200, 9));
    EXPECT_EQ(prog_channel_count, 3u);
}

// Heads 4 and 5 play 50 because group 3 comes after group 1. What replaces group 1 must therefore
// stay below group 3 in precedence, or these two would jump to 200.
TEST_F(GroupValues, ALaterGroupsValueStaysWhenHeadsLeaveAnEarlierOne)
{
    const Heads heads = patch("Dimmer", 6);
    record_group(1, heads);
    record_group(2, {3, 4, 5, 6});
    record_group(3, {4, 5});
    for (const int leaving : {2, 1}) { // group 2 holds the rest, or nothing does
        prog_clear();
        gcue_prog_set_simple(1, ATTRIB_INTENSITY, 200 << 8, 0, nullptr, 0);
        gcue_prog_set_simple(3, ATTRIB_INTENSITY, 50 << 8, 0, nullptr, 0);
        select(Heads(heads.begin(), heads.begin() + leaving));
        ASSERT_TRUE(gcue_prog_to_heads_all(prog_scene->groups));
        EXPECT_THAT(shown(heads, ATTRIB_INTENSITY),
                    ElementsAre(-1, leaving == 2 ? -1 : 200, 200, 50, 50, 200));
    }
}

TEST_F(GroupValues, ALaterGroupOfFirstElementsDarkensNoOthersWhenHeadsLeave)
{
    const Heads bars =
        patch(make_personality("Acme", "Bar", {{ATTRIB_INTENSITY, 1}, {ATTRIB_INTENSITY, 2}}), 3);
    // The index is the element number, so {0, 1, 1} selects elements 1 and 2 and {0, 1, 0} only
    // the first.
    group_set_element_selection(*record_group(1, bars), std::vector<uint32_t>{0, 1, 1});
    group_set_element_selection(*record_group(2, bars), std::vector<uint32_t>{0, 1, 0});
    gcue_prog_set_simple(1, ATTRIB_INTENSITY, 200 << 8, 0, nullptr, 0);
    gcue_prog_set_simple(2, ATTRIB_INTENSITY, 50 << 8, 0, nullptr, 0);
    ASSERT_EQ(played(prog_scene, bars[1] + 1), 200);
    select({bars[0]});
    ASSERT_TRUE(gcue_prog_to_heads_all(prog_scene->groups));
    EXPECT_EQ(played(prog_scene, bars[1]), 50);
    // The second element still has its 200 from group 1. Group 2 does not select it and must not
    // darken it once the first bar has left.
    EXPECT_EQ(played(prog_scene, bars[1] + 1), 200);
}

TEST_F(GroupValues, ADeletedPaletteDarkensNoOtherElements)
{
    const int bar =
        patch(make_personality("Acme", "Bar",
                               {{ATTRIB_INTENSITY, 1}, {ATTRIB_INTENSITY, 2}, {ATTRIB_INTENSITY, 3}}),
              1)[0];
    record_group(1, {bar});
    group_set_element_selection(*record_group(2, {bar}), std::vector<uint32_t>{0, 0, 1, 0});
    gcue_prog_set_simple(1, ATTRIB_INTENSITY, 200 << 8, 0, nullptr, 0);
    gcue_prog_set_simple(2, ATTRIB_INTENSITY, 50 << 8, 0, nullptr, 0);
    // Group 2 selects only the second element, so its value holds the third one at 0 while it is
    // in force.
    EXPECT_EQ(played(prog_scene, bar + 2), 0);
    // The entry now refers to an intensity palette, and this test records none. The entry then
    // counts as absent, so its darkening of the other elements must end as well.
    gcue_find(prog_scene, 2)->entries[ATTRIB_INTENSITY].palette = int16_t(PALETTE_REF | PALETTE_INTENSITY);
    EXPECT_EQ(played(prog_scene, bar), 200);
    EXPECT_EQ(played(prog_scene, bar + 2), -1) << "it repeats the first one";
}

TEST_F(GroupValues, WheelsAndLinksStartFromWhatTheHeadsShow)
{
    const Heads pars = patch("LED Par_RGB 5ch", 3);
    record_group(1, pars);
    for (int i = 0; i < 3; ++i) {
        set(pars[i], ATTRIB_MAGENTA, 40);
        set(pars[i], ATTRIB_YELLOW, 100 + 20 * i);
    }
    constexpr int link_colours = 4;
    option_activate = link_colours;
    ASSERT_TRUE(gcue_prog_set_simple(1, ATTRIB_CYAN, 0, 0, nullptr, 1));
    // With the heads' own values gone, the levels below can come only from the group.
    for (int head : pars)
        prog_clear_head(head);
    // Cyan 0 is full red on these pars, so the level is 255. The linked magenta and yellow are
    // taken over from the heads, and yellow keeps its three different levels.
    EXPECT_THAT(shown(pars, ATTRIB_CYAN), ElementsAre(255, 255, 255));
    EXPECT_THAT(shown(pars, ATTRIB_MAGENTA), ElementsAre(40, 40, 40));
    EXPECT_THAT(shown(pars, ATTRIB_YELLOW), ElementsAre(100, 120, 140));
    EXPECT_FALSE(gcue_prog_find_attr(1, ATTRIB_INTENSITY));
    ASSERT_TRUE(gcue_prog_attr_update(1, ATTRIB_MAGENTA));
    // 255 - 40 = 215.
    EXPECT_THAT(shown(pars, ATTRIB_MAGENTA), ElementsAre(215, 215, 215));

    // The huge step stops at 255, and -155 then gives 100. With the fan on, a step of 40 is spread
    // over the three heads as -20, 0 and +20, which gives 80, 100 and 120.
    ASSERT_TRUE(gcue_prog_set_level(1, ATTRIB_INTENSITY, INT32_MAX, WHEEL_8_BITS));
    ASSERT_TRUE(gcue_prog_set_level(1, ATTRIB_INTENSITY, -155, WHEEL_8_BITS));
    fan_active = 1;
    ASSERT_TRUE(gcue_prog_set_level(1, ATTRIB_INTENSITY, 40, WHEEL_8_BITS));
    EXPECT_THAT(shown(pars, ATTRIB_INTENSITY), ElementsAre(80, 100, 120));

    ASSERT_TRUE(gcue_prog_remove_group(1));
    EXPECT_FALSE(gcue_prog_set_level(1, ATTRIB_GOBO1, 1, WHEEL_8_BITS));
    EXPECT_FALSE(gcue_prog_set_level(1, 64, 1, WHEEL_8_BITS));
    // The refused calls must not leave an empty element behind.
    EXPECT_THAT(groups_of(prog_scene), IsEmpty());
}

TEST_F(GroupValues, InTheSafeModeOnlyACommonValueIsTakenOver)
{
    const Heads pars = patch("LED Par_RGB 5ch", 3);
    record_group(1, pars);
    option_group_cues = GROUP_CUES_SAFE;
    set(pars[0], ATTRIB_CYAN, 30);
    set(pars[0], ATTRIB_INTENSITY, 10);
    set(pars[1], ATTRIB_INTENSITY, 20);
    gcue_prog_activate_attrs(1, ALL_ATTRIBUTES);
    // Only one head has a cyan value, so there is nothing to contradict it and the whole group
    // gets 30. The intensities 10 and 20 differ, so no group value is made for them.
    EXPECT_THAT(shown(pars, ATTRIB_CYAN), ElementsAre(30, 30, 30));
    EXPECT_FALSE(gcue_prog_find_attr(1, ATTRIB_INTENSITY));
    EXPECT_NE(level(pars[2], ATTRIB_INTENSITY), -1);
}

TEST_F(GroupValues, ADimChaseSwingsBetweenTwoLevels)
{
    const Heads heads = patch("Dimmer", 3);
    record_group(1, {1, 2});
    option_group_cues = GROUP_CUES_PREFER;
    set(1, ATTRIB_INTENSITY, 7);
    select({3});
    ASSERT_TRUE(gcue_dim_chase(1, 0, 100));
    prog_scene->fx->settings = 0;
    // The second call changes the FX that is there instead of adding another. Levels 80 and 20 are
    // 60 percent apart, so the size is 0.6 * 255 = 153, and the middle at 50 percent is about 127.
    ASSERT_TRUE(gcue_dim_chase(1, 80, 20));
    EXPECT_EQ(prog_scene->fx_count, 1);
    EXPECT_NEAR(prog_scene->fx->size, 153, 2);
    EXPECT_NEAR(shown(heads, ATTRIB_INTENSITY)[0], 127, 2);
    // The chase was made for group 1, yet the operator's selection of head 3 is still there.
    EXPECT_EQ(sel_first_head(), 3);
}

TEST_F(GroupValues, ElementsAreMovedCopiedAndTimed)
{
    const Heads heads = patch("Dimmer", 2);
    Scene *cue = cue_table[1] = alloc_scene(1, 0, 0);
    for (int id = 1; id <= 3; ++id) {
        // All three groups hold the same heads, so what plays shows which element comes last.
        record_group(id, heads);
        gcue_set_simple(cue, id, ATTRIB_INTENSITY, id << 8, 0, nullptr);
    }
    // The target counts places in the list before the move, so 3 means behind the last. Group 1
    // now wins, and its level of 1 plays.
    ASSERT_TRUE(gcue_move(cue, 0, 3));
    EXPECT_THAT(groups_of(cue), ElementsAre(2, 3, 1));
    EXPECT_EQ(played(cue, 1), 1);
    EXPECT_FALSE(gcue_move(cue, 3, 0) || gcue_move(cue, 0, 4) || gcue_move(cue, -1, 0));
    // Group 9 was not recorded, so the copy is dropped again by the next call.
    ASSERT_TRUE(gcue_copy_group(cue, 2, 9));
    gcue_drop_missing_groups(cue);
    EXPECT_THAT(groups_of(cue), ElementsAre(2, 3, 1));

    int delay = 0, fade = 0, level = 0, palette = 0;
    uint32_t flags = 0;
    cue->time_words[TIME_FADE_HTP_OUT] = 77;
    // The element has no times of its own yet, so the fade comes from the cue.
    gcue_time_values(&delay, &fade, cue, gcue_find(cue, 1), ATTRIB_INTENSITY, gcue_find(cue, 2), 0, nullptr);
    EXPECT_EQ(fade, 77);
    const CueTimes times = {3010, 6010, 0, 0, 0, 0, CTF_FADE | CTF_DELAY | CTF_SPREAD};
    ASSERT_TRUE(gcue_set_attr_times(cue, 1, ATTRIB_INTENSITY, &times, 0, 0));
    // The element's own times now replace the 77 of the cue: for head 2 the spread gives a delay
    // of 200 and a fade of 100.
    ASSERT_TRUE(gcue_channel_value(cue, gcue_find(cue, 1), &head_table[2], 1, &level, &palette, &delay, &fade,
                                   &flags));
    EXPECT_THAT(std::vector({level, delay, fade, int(flags)}), ElementsAre(1, 200, 100, 1));
}
