/*
 * Builds small groups by hand on a patch of twelve two-channel heads and checks what the group
 * functions make of them, from selection, look-ups and sorting to derived groups, fixture types
 * and cue stacks. Groups go straight into group_table, so a test that expects other groups or
 * stacks to follow has to call group_changed itself. Expected members are head numbers from 1,
 * which add and members convert to and from the channel numbers a group stores.
 */
#include "engine/show/palettes/groups.h"

#include <cstring>
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/settings/options.h"
#include "tests/support/patch.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// Twelve heads of two channels, at 1, 3, 5 ...
class Groups : public testing::Test
{
protected:
    static constexpr int heads = 12;

    Groups()
    {
        spot = make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
        // Head numbers fall from 100 to 89 while channels rise from 1 to 23, so sorting by head
        // number gives the opposite of sorting by channel.
        for (int i = 0; i < heads; ++i)
            patch_place_head(1 + i * 2, spot, 100 - i);
        rebuildDmxMap();
    }

    // A group of the n-th heads, counted from 1.
    static Group *add(int id, const std::vector<uint32_t> &members, const char *name = "")
    {
        Group *group = alloc_group(id, uint32_t(members.size()));
        // A group stores the first channel of each head: head 3 becomes channel 5.
        for (size_t i = 0; i < members.size(); ++i)
            group->heads[i] = members[i] * 2 - 1;
        snprintf(group->name, sizeof group->name, "%s", name);
        return group_table[id] = group;
    }

    // The part numbers are not checked here, so a test can name a group that doesn't exist, or the
    // whole itself.
    static void set_parts(Group *whole, const std::vector<uint32_t> &parts)
    {
        whole->sub_groups = alloc_sub_group(uint32_t(parts.size()));
        std::copy(parts.begin(), parts.end(), whole->sub_groups);
        whole->sub_group_count = uint32_t(parts.size());
    }

    static std::vector<uint32_t> members(int id)
    {
        std::vector<uint32_t> members;
        // Turns a first channel back into a head number: channel 5 gives (5 + 1) / 2 = 3.
        for (int i = 0; i < group_head_count(id); ++i)
            members.push_back((group_table[id]->heads[i] + 1) / 2);
        return members;
    }

    // There is room for ten groups. A longer selection would come back empty, because
    // group_selected_list returns 0 when the list doesn't fit.
    static std::vector<uint16_t> selected()
    {
        uint16_t list[10];
        const int count = group_selected_list(list, 10);
        return {list, list + count};
    }

    // Constructed before the constructor's body runs, so the heads go into a patch that is already
    // empty.
    EmptyPatch patch;
    Personality *spot;
};

} // namespace

TEST_F(Groups, SelectionKeepsItsOrder)
{
    for (int id : {1, 2, 3, 4})
        add(id, {1});
    // Groups 7 and 5001 were never added, so of the four parts only 4 and 1 can be selected, in
    // the order the parts are listed.
    set_parts(add(9, {1}), {4, 7, 5001, 1});
    group_select_subgroups(3, 1);
    group_select_subgroups(9, 1);
    EXPECT_THAT(selected(), ElementsAre(3, 4, 1));
    EXPECT_EQ(first_selected_group, 4);
    // Positions count from 0, in both directions: group 1 is third and gives 2, place 1 holds
    // group 4, and place 3 is past the end and gives 0.
    EXPECT_EQ(group_selected_position(1), 2);
    EXPECT_EQ(group_selected_nth(1), 4);
    EXPECT_EQ(group_selected_nth(3), 0);
    uint16_t two[2];
    EXPECT_EQ(group_selected_list(two, 2), 0) << "they don't fit";

    group_select_subgroups(9, 1);
    EXPECT_THAT(selected(), ElementsAre(3, 4, 1)) << "nothing new";
    // Selecting the same parts again leaves the list alone but moves first_selected_group from 4
    // to 1, so it is not simply the first in the list.
    EXPECT_EQ(first_selected_group, 1);
    group_select_subgroups(9, 0);
    EXPECT_THAT(selected(), ElementsAre(3));
    group_select_only(2, 1);
    EXPECT_THAT(selected(), ElementsAre(2));
    group_clear_selection();
    // Sets the order by hand while first_selected_group is still cleared, to show that a leftover
    // order is not enough.
    group_table[2]->selection_order = 5;
    EXPECT_FALSE(group_is_selected(2)) << "without a first one nothing is selected";
}

TEST_F(Groups, FindingHeads)
{
    add(1, {5, 4, 3});
    add(2, {3, 9});
    // Any channel of a head finds it: channel 8 is the second of head 4, which is in the group.
    // Channel 3 is head 2, which is not.
    EXPECT_TRUE(group_head_lookup(1, 8));
    EXPECT_FALSE(group_head_lookup(1, 3));
    EXPECT_FALSE(group_head_lookup(5001, 8));
    EXPECT_TRUE(group_shares_head(1, 2));
    EXPECT_EQ(group_count_common(2, 1), 1);

    int position = 0, count = 0;
    // Channel 6 belongs to head 3, which both groups hold, but the search looks only at selected
    // groups and none is selected yet.
    EXPECT_FALSE(group_find_head_position(6, &position, &count));
    group_select_subgroups(2, 1);
    group_select_subgroups(1, 1);
    EXPECT_TRUE(group_find_head_position(6, &position, &count))
        << "both hold it; the first in the table counts";
    // Group 2 was selected first and has head 3 at position 0 of 2, yet the answer is position 2
    // of 3, from group 1.
    EXPECT_EQ(position, 2);
    EXPECT_EQ(count, 3);
    // Channel 18 is head 9, second in group 2, and gives 0. Channel 10 is head 5, first in group
    // 1, and gives 1.
    EXPECT_EQ(group_of_head_position(18), 0);
    EXPECT_EQ(group_of_head_position(10), 1);
}

TEST_F(Groups, FindingByName)
{
    add(3, {1}, "Front Wash");
    add(4, {1}, "Front");
    const struct {
        const char *text;
        int group;
    } cases[] = {{"front", 4}, {"Fro nt w", 3}, {"fronds", 3}, {"f", 0}, {"", 0}, {"back", 0}};
    for (const auto &row : cases)
        EXPECT_EQ(group_find_by_name(row.text), row.group) << row.text;
}

TEST_F(Groups, SortingAndMoving)
{
    add(1, {1, 5, 3, 8});
    // Heads 1, 5, 3 and 8 carry the numbers 100, 96, 98 and 93, so ascending order is 8, 5, 3, 1.
    EXPECT_EQ(group_sort_heads(1), 1);
    EXPECT_THAT(members(1), ElementsAre(8, 5, 3, 1)) << "by head number";
    group_move_head(1, 0, 3);
    EXPECT_THAT(members(1), ElementsAre(5, 3, 8, 1));
    group_move_head(1, 3, 0);
    EXPECT_THAT(members(1), ElementsAre(1, 5, 3, 8));
    // A target past the end means the last place, while a source past the end, as in the last
    // check, is refused with 0.
    group_move_head(1, 0, 77);
    EXPECT_THAT(members(1), ElementsAre(5, 3, 8, 1));
    EXPECT_EQ(group_move_head(1, 4, 0), 0);
}

TEST_F(Groups, DerivedGroupsFollow)
{
    struct Case {
        const char *what;
        Group settings;
        std::vector<uint32_t> expected;
    };
    const auto with = [](auto set) {
        Group settings = {};
        set(settings);
        return settings;
    };
    // Each row derives from heads 1 to 6. With step 2, part picks the first or second of every
    // two; with segment_size 2, part 2 is heads 3 and 4; a pair_position counts from both ends, so
    // 2 gives heads 2 and 5.
    const Case cases[] = {
        {"odd", with([](Group &g) { g.step = 2, g.part = 1; }), {1, 3, 5}},
        {"even", with([](Group &g) { g.step = 2, g.part = 2; }), {2, 4, 6}},
        {"segment", with([](Group &g) { g.segment_size = 2, g.part = 2; }), {3, 4}},
        {"mirrored segment",
         with([](Group &g) { g.segment_size = 2, g.part = 1, g.pair_position = 1; }),
         {1, 2, 5, 6}},
        {"pair", with([](Group &g) { g.pair_position = 2; }), {2, 5}},
        {"reversed", with([](Group &g) { g.order_mode = 1; }), {6, 5, 4, 3, 2, 1}},
        {"outside in", with([](Group &g) { g.order_mode = 2; }), {1, 6, 2, 5, 3, 4}},
        {"inside out", with([](Group &g) { g.order_mode = 3; }), {4, 3, 5, 2, 6, 1}},
        {"colour", with([](Group &g) { g.colour_tag = 0xFF; }), {2}},
        {"nothing", with([](Group &) {}), {1, 2, 3, 4, 5, 6}},
    };
    // Channel 3 is head 2, the one the colour row expects.
    head_table[3].colour = 0xFF;
    add(1, {1, 2, 3, 4, 5, 6});
    for (const Case &row : cases) {
        Group *derived = add(2, {});
        // Assigning the row overwrites the whole struct, including its id and the pointer to its
        // heads, so both are put back before the group is used.
        const Group old = *derived;
        *derived = row.settings;
        derived->id = 2;
        derived->heads = old.heads;
        derived->flags = GROUP_DERIVED;
        derived->source_group = 1;
        group_changed(1);
        EXPECT_EQ(members(2), row.expected) << row.what;
    }
}

TEST_F(Groups, GroupsOfGroupsFollowAndCirclesEnd)
{
    add(1, {1, 2});
    add(2, {3});
    Group *whole = add(3, {});
    whole->flags = GROUP_OF_GROUPS;
    // The whole lists itself as its last part; that must add nothing and must not recurse for
    // ever.
    set_parts(whole, {2, 1, 3});
    Group *derived = add(4, {9});
    derived->flags = GROUP_DERIVED;
    // Groups 4 and 5 derive from each other. A change of 4 reaches 5, which takes over head 9, and
    // has to stop there.
    derived->source_group = 5;
    Group *back = add(5, {10});
    back->flags = GROUP_DERIVED;
    back->source_group = 4;
    group_changed(1);
    EXPECT_THAT(members(3), ElementsAre(3, 1, 2));
    group_changed(4);
    EXPECT_THAT(members(5), ElementsAre(9));

    // Deleting group 2 also takes it out of the parts of group 3, so a new group with that number
    // isn't picked up.
    ASSERT_TRUE(group_delete(2));
    add(2, {11}); // has nothing to do with the part that had its number
    group_changed(2);
    EXPECT_THAT(members(3), ElementsAre(1, 2));
}

TEST_F(Groups, SingleElements)
{
    Personality *bar = make_personality(
        "Acme", "Bar", {{ATTRIB_PAN}, {ATTRIB_CYAN, 1}, {ATTRIB_CYAN, 2}, {ATTRIB_CYAN, 3}, {ATTRIB_CYAN, 4}},
        HEAD_OPTIONS_DUP);
    patch_place_head(101, bar, 200);
    patch_place_head(106, bar, 201);
    Group *group = add(1, {51});
    group->head_count = 0;
    free_group(group);
    group = group_table[1] = alloc_group(1, 2);
    group->heads[0] = 101;
    group->heads[1] = 106;
    group->element_selection = alloc_head_elements(5);
    group->element_selection_count = 5;
    // The index is the element number, with 0 for channels outside any element. Elements 2 and 4
    // are channels 103 and 105 on the first bar, 108 and 110 on the second, which makes four.
    group->element_selection[2] = group->element_selection[4] = 1;
    EXPECT_EQ(group_count_attr_elements(group, ATTRIB_CYAN), 4);
    EXPECT_EQ(group_attr_element_position(group, 103), 0);
    EXPECT_EQ(group_attr_element_position(group, 105), 1);
    EXPECT_EQ(group_attr_element_position(group, 110), 3);

    // Replaces the choice per head by a plain list of channels; positions stay as they were, so
    // channel 108 is still third.
    EXPECT_TRUE(group_expand_elements(1));
    EXPECT_THAT(std::vector<uint32_t>(group->elements, group->elements + group->element_count),
                ElementsAre(103, 105, 108, 110));
    EXPECT_EQ(group_attr_element_position(group, 108), 2);
    EXPECT_EQ(group_count_attr_elements(group, ATTRIB_PAN), 0);
}

TEST_F(Groups, OfAFixtureType)
{
    // With 0 a new group goes behind the last one used, so the strobe's lands on 8 and not in a
    // gap below 7.
    option_use_first_free = 0;
    add(7, {1}, "all spot");
    group_table[7]->icon = 5;
    ASSERT_TRUE(group_make_person_groups_for(spot));
    EXPECT_EQ(group_head_count(7), heads) << "the group that is there is made anew";
    EXPECT_EQ(group_table[7]->icon, 5u);
    EXPECT_STREQ(group_table[7]->name, "Spot");

    Personality *strobe =
        make_personality("Acme", "Strobe", {{ATTRIB_CYAN, 1}, {ATTRIB_CYAN, 2}, {ATTRIB_INTENSITY, 3, 0, 1}},
                         HEAD_OPTIONS_DUP);
    strcpy(strobe->parts[1].name, "Flash");
    patch_place_head(101, strobe, 300);
    rebuildDmxMap();
    group_make_person_groups_for(strobe);
    EXPECT_EQ(group_find_by_name("Strobe"), 8);
    // The first part has no name and gets "Fn1" in its place.
    const Group *plates = group_table[group_find_by_name("Fn1 Strobe")];
    const Group *flash = group_table[group_find_by_name("Flash Strobe")];
    ASSERT_TRUE(plates && flash);
    // Only element 3, the intensity, is marked; the entry for it holds 4, its index plus one.
    EXPECT_THAT(std::vector<uint32_t>(flash->element_selection, flash->element_selection + 4),
                ElementsAre(0, 0, 0, 4));
    EXPECT_EQ(plates->element_selection_count, 3);

    patch_unpatch_head(101, 1);
    rebuildDmxMap();
    group_make_person_groups_for(strobe);
    EXPECT_FALSE(group_table[8]) << "a type without heads has no group";
}

TEST_F(Groups, MastersHoldTheChannelsOfTheirGroup)
{
    add(1, {1, 2});
    ASSERT_TRUE(stack_create(5));
    CueStack *stack = stack_table[5];
    stack->group = 1;
    stack->more_options = 0x1000000 | 2; // pan
    // Fills the stack with one step whose cue holds the pan channels of the group: 2 and 4 for
    // heads 1 and 2.
    group_changed(1);
    ASSERT_EQ(stack->step_count, 1);
    const Scene *cue = cue_table[stack->steps[0].cue];
    ASSERT_TRUE(cue);
    ASSERT_EQ(cue->channel_count, 2u);
    EXPECT_EQ(cue->channels[1].channel, 4u);

    add(1, {1, 2, 3});
    group_changed(1);
    // The cue is read from the table again, so the check doesn't depend on the earlier pointer
    // still being current.
    EXPECT_EQ(cue_table[stack->steps[0].cue]->channel_count, 3u);
    group_select_subgroups(1, 1);
    EXPECT_TRUE(group_remove(1));
    EXPECT_EQ(stack->step_count, 0);
    EXPECT_EQ(first_selected_group, 0);
}

TEST_F(Groups, VirtualDimmersDropOut)
{
    add(1, {1, 2, 3});
    // Channel 3 is head 2. It stays patched; the two state bits alone make it drop out of the
    // group.
    head_table[3].state |= STATE_VDIM_RECORD | STATE_VIRTUAL;
    group_drop_removed_heads_all();
    EXPECT_THAT(members(1), ElementsAre(1, 3));
}
