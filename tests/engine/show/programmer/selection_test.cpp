/*
 * Selects heads in the ways a user, a group or another console can, and checks which records end
 * up in the selection and in what order. The selection is a list linked through the head records,
 * starting at selected_heads, and the helpers read it either directly or through the fan iterator.
 * Sub-selection marks records as left out without unlinking them, so a head can be selected and
 * still not be programmed. Saving, moving and unpatching all have to keep the list and these marks
 * in step.
 */
#include <gmock/gmock.h>

#include "engine/foundation/host/variants.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/console.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

const std::vector<TestChannel> selected_spot = {{ATTRIB_INTENSITY}, {ATTRIB_PAN}};

std::vector<uint32_t> selected_records()
{
    std::vector<uint32_t> records;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        records.push_back(record->index);
    return records;
}

// The iterator takes no handle and keeps its place in shared state, so one walk has to finish
// before the next begins. Only the first channel of a head counts, and virtual dimmers are skipped
// because they carry the number of their head.
std::vector<uint32_t> heads_in(int fan_order)
{
    std::vector<uint32_t> numbers;
    for (const HeadRecord *record = sel_iter_first(fan_order); record; record = sel_iter_next())
        if (record->head_offset == 0 && !(record->state & STATE_VDIM_RECORD))
            numbers.push_back(record->head_number);
    return numbers;
}

std::vector<uint32_t> heads_taking_part()
{
    std::vector<uint32_t> numbers;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (record->head_offset == 0 && !(record->state & STATE_SUBSELECT_OUT))
            numbers.push_back(record->head_number);
    return numbers;
}

// The numbers are first channels and not head numbers: with two channels to a head, {1, 3} means
// heads 1 and 2. The group is stored in the table, where the selection calls find it by id.
int record_group(int id, const std::vector<uint32_t> &heads)
{
    Group *group = alloc_group(id, uint32_t(heads.size()));
    std::copy(heads.begin(), heads.end(), group->heads);
    group_table[id] = group;
    return id;
}

} // namespace

TEST(Selection, KeepsItsOrderWhileHeadsComeAndGo)
{
    const Console console(4, selected_spot);
    // The second 1 changes nothing: a head that is already selected keeps its place.
    for (int head : {3, 1, 4, 1})
        sel_add_head(console.channel(head, 1)); // any channel of the head will do
    EXPECT_THAT(selected_records(), ElementsAre(5, 6, 1, 2, 7, 8));
    EXPECT_EQ(head_order[0], 5u);
    EXPECT_EQ(last_selected_head->index, 8u);

    sel_remove_head(console.channel(4));
    sel_toggle_head(console.channel(2));
    // Toggling takes head 3 out, as it was selected, while head 2 wasn't and went to the end.
    sel_toggle_head(console.channel(3));
    EXPECT_THAT(selected_records(), ElementsAre(1, 2, 3, 4));

    // An unpatched head leaves no trace.
    patch_unpatch_head(console.channel(1), 1);
    patch_rebuild_if_changed();
    EXPECT_THAT(selected_records(), ElementsAre(3, 4));
    sel_clear_all();
    EXPECT_THAT(selected_records(), IsEmpty());
    EXPECT_EQ(last_selected_head, nullptr);
    EXPECT_EQ(head_type_filter, 0);
}

TEST(Selection, TakesVirtualDimmersAlong)
{
    const Console console(2, {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}, {ATTRIB_YELLOW}}, HEAD_OPTIONS_RGB);
    Personality *dimmer = make_personality("Generic", "Dimmer", {{ATTRIB_INTENSITY}});
    patch_place_head(101, dimmer, 2);
    rebuildDmxMap();
    // Only head 2 has a dimmer, and its record 101 is linked right after the head's own channels.
    sel_add_head(console.channel(2));
    sel_add_head(console.channel(1));
    EXPECT_THAT(selected_records(), ElementsAre(4, 5, 6, 101, 1, 2, 3));

    // In a fan it stays with its head.
    std::vector<uint32_t> reversed;
    for (const HeadRecord *record = sel_iter_first(1); record; record = sel_iter_next())
        reversed.push_back(record->index);
    // The heads are reversed but not the channels inside them, so 101 still follows 6.
    EXPECT_THAT(reversed, ElementsAre(1, 2, 3, 4, 5, 6, 101));

    // The colour heads have no intensity channel, so the value lands on the dimmer that was
    // selected along with head 2.
    prog_set_attr(ATTRIB_INTENSITY, 200);
    EXPECT_EQ(channel_output[101], OUTPUT_PROGRAMMER | 200u << 8);
}

TEST(Selection, FanOrders)
{
    const Console console(5, selected_spot);
    for (int head = 1; head <= 5; ++head)
        sel_add_head(console.channel(head));
    EXPECT_THAT(heads_in(0), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_THAT(heads_in(1), ElementsAre(5, 4, 3, 2, 1));
    // Order 2 works from the ends inwards and order 3 from the middle outwards, with the lower
    // side first in both. For order 4 only the number of heads is checked, and an unknown order
    // such as 9 falls back to the order of selection.
    EXPECT_THAT(heads_in(2), ElementsAre(1, 5, 2, 4, 3));
    EXPECT_THAT(heads_in(3), ElementsAre(3, 2, 4, 1, 5));
    EXPECT_EQ(heads_in(4).size(), 5u);
    EXPECT_THAT(heads_in(9), ElementsAre(1, 2, 3, 4, 5));
}

TEST(Selection, SubSelectionLeavesHeadsOutOfWhatIsProgrammed)
{
    const Console console(5, selected_spot);
    for (int head = 1; head <= 5; ++head)
        sel_add_head(console.channel(head));
    sub_selection.step = 2;
    sub_selection.part = 2;
    sel_subselect_step();
    EXPECT_THAT(heads_taking_part(), ElementsAre(2, 4));
    prog_set_attr(ATTRIB_PAN, 10);
    EXPECT_EQ(prog_channel_count, 2u);

    // What a saved selection left out stays out.
    sel_save();
    sel_clear_all();
    patch_unpatch_head(console.channel(4), 1);
    sel_restore();
    // Restoring counts the step again over the heads that remain. With head 4 gone the list is 1,
    // 2, 3, 5, so every second head is now 2 and 5.
    EXPECT_THAT(heads_taking_part(), ElementsAre(2, 5));

    sel_subselect_all(1);
    sub_selection.active = 0;
    sel_save();
    head_table[console.channel(2)].state |= STATE_SUBSELECT_OUT; // later than the saved selection
    sel_restore();
    EXPECT_THAT(heads_taking_part(), ElementsAre(1, 2, 3, 5));

    // The mode relinks the selection itself, and not just the way it is iterated: 1, 2, 3, 5 taken
    // from the ends inwards becomes 1, 5, 2, 3.
    sel_subselect_set_mode(2);
    EXPECT_THAT(heads_taking_part(), ElementsAre(1, 5, 2, 3));

    // A sub-selection made in between says nothing about heads that aren't selected any more.
    sel_clear_all();
    sel_add_head(console.channel(1));
    last_selected_group = 7;
    sel_save();
    sel_add_head(console.channel(2));
    sub_selection.step = 2;
    sub_selection.part = 1;
    sel_subselect_step();
    group_clear_selection();
    sel_restore();
    EXPECT_FALSE(head_table[console.channel(2)].state & STATE_SUBSELECT_OUT);
    EXPECT_EQ(last_selected_group, 7u);
}

TEST(Selection, GroupProgrammingNeedsExactlyTheGroups)
{
    const Console console(4, selected_spot);
    record_group(1, {1, 3});
    record_group(2, {5});
    sel_select_group(1);
    EXPECT_THAT(selected_records(), ElementsAre(1, 2, 3, 4));
    EXPECT_FALSE(sel_use_group_programming()); // the option is off

    option_group_cues = 1;
    EXPECT_TRUE(sel_use_group_programming());
    sel_group_heads(2, 1);
    EXPECT_TRUE(sel_use_group_programming());
    // Head 4 is in neither group, and a single extra head is enough to rule out group programming.
    sel_add_head(console.channel(4));
    EXPECT_FALSE(sel_use_group_programming());
    sel_select_group(2);
    EXPECT_THAT(selected_records(), ElementsAre(5, 6));
}

TEST(Selection, WhichElementsTakePart)
{
    const Console console(1, {{ATTRIB_PAN, 0}, {ATTRIB_CYAN, 1}, {ATTRIB_CYAN, 2}, {ATTRIB_CYAN, 3}},
                          HEAD_OPTIONS_DUP);
    const auto taking_part = [] {
        std::vector<int> channels;
        for (int channel = 1; channel <= 4; ++channel)
            if (sel_element_included(channel))
                channels.push_back(channel);
        return channels;
    };
    EXPECT_THAT(taking_part(), ElementsAre(1, 2)); // the others repeat element 1
    head_table[4].chan_type |= CHAN_INDEPENDENT;
    EXPECT_THAT(taking_part(), ElementsAre(1, 2, 4));
    // The order is indexed by element, so entry 2 picks channel 3, although it only repeats
    // element 1 and was left out before. Elements without an entry no longer take part.
    selection_order[2] = 1;
    selection_order_on = 1;
    EXPECT_THAT(taking_part(), ElementsAre(3));
    // Channels chosen by hand go before the element order, which is still switched on here.
    // Clearing the selection drops both choices.
    sel_element_channels = {2, 4};
    EXPECT_THAT(taking_part(), ElementsAre(2, 4));
    sel_clear_all();
    EXPECT_THAT(taking_part(), ElementsAre(1, 2, 4));
}

TEST(Selection, FollowsAnotherConsolesClicks)
{
    const Console console(4, selected_spot);
    const uint32_t heads[] = {7, 1, 5};
    sel_heads_from_remote(heads, 3, 0);
    EXPECT_THAT(heads_in(0), ElementsAre(4, 1, 3));
    // Reselecting moves heads to the end in the order given, so 4 and 1 now come after 3. The
    // count of 2 leaves out the last entry of the array.
    sel_reselect_heads_from_remote(heads, 2);
    EXPECT_THAT(heads_in(0), ElementsAre(3, 4, 1));
    sel_deselect_heads_from_remote(heads, 1);
    sel_head_from_remote(3, 1);
    EXPECT_THAT(heads_in(0), ElementsAre(3, 1, 2));
    // A second argument of 0 replaces the whole selection, whereas 1 adds to it.
    sel_head_from_remote(1, 0);
    EXPECT_THAT(heads_in(0), ElementsAre(1));
    sel_toggle_head_from_remote(5);
    sel_only_head_from_remote(7);
    EXPECT_THAT(heads_in(0), ElementsAre(4));
    sel_head_from_remote(100000, 1); // no such head
    sel_deselect_all();
    EXPECT_THAT(heads_in(0), IsEmpty());
}

TEST(Selection, GoesWithAHeadWhoseFirstChannelCannotBeSelected)
{
    const Console console(1, {{ATTRIB_CONT1, 0, CHAN_NO_SELECT}, {ATTRIB_INTENSITY}});
    sel_add_head(1);
    // Channel 1 can't be selected, so the head is in the list only through channel 2. A move
    // therefore can't rely on the first record to know that the head is selected.
    ASSERT_THAT(selected_records(), ElementsAre(2));
    ASSERT_TRUE(patch_move_head(1, 101, MOVE_REFUSE));
    EXPECT_THAT(selected_records(), ElementsAre(102));
}
