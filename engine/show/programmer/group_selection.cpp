// Selecting heads by group, and whether programming goes to groups.

#include <algorithm>
#include <iterator>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"

namespace
{

// Null for a number out of range as well as for an empty place in the table.
const Group *group_of(int group)
{
    return group >= 1 && group <= GROUP_MAX ? group_table[group] : nullptr;
}

// Selects the elements that the group is limited to.
void take_elements(const Group &group)
{
    // The first limit found wins: channels, then elements, then a type. choice_of tests in the
    // same order, so a selection made here compares equal to its group. A group without limits
    // changes nothing.
    if (group.element_count) {
        sel_element_channels.assign(group.elements, group.elements + group.element_count);
    } else if (group.element_selection_count) {
        const int count = std::min<int>(group.element_selection_count, SELECTION_ELEMENTS);
        std::copy_n(group.element_selection, count, selection_order);
        // Clears the places behind the group's own, so that no element of an earlier choice stays
        // selected.
        std::fill(selection_order + count, std::end(selection_order), 0);
        element_subselect_on = 1;
    } else if (group.flags & GROUP_TYPE_FILTER) {
        sel_attr_type_filter = {1, group.type_filter};
    }
}

void take_sub_selection(const Group &group)
{
    sub_selection.part = group.part;
    sub_selection.step = group.step;
    sub_selection.pair_position = group.pair_position;
    sub_selection.segment_size = group.segment_size;
    sub_selection.spread_count = group.spread_count;
    sub_selection.colour_tag = group.colour_tag;
    sub_selection.grid_mode = group.grid_mode;
    sel_subselect_set_mode(group.order_mode);
    sel_subselect_step();
}

// Sorts first channels and removes duplicates.
template <typename Channels> Channels sorted(Channels channels)
{
    // std::unique drops only equal neighbours, so the sort has to come first. Sorted lists can
    // also be compared with == and searched by halving.
    std::sort(channels.begin(), channels.end());
    channels.erase(std::unique(channels.begin(), channels.end()), channels.end());
    return channels;
}

// The selected heads, without those that the sub-selection leaves out.
std::vector<uint32_t> heads_taking_part()
{
    std::vector<uint32_t> heads;
    // The selection holds records, and those of one head share its first channel. A head counts as
    // soon as one of its records takes part, and sorted() leaves it once.
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (!(record->state & STATE_SUBSELECT_OUT) && !sel_comes_along(*record))
            heads.push_back(record->head_start);
    return sorted(heads);
}

std::vector<uint16_t> ids_of_selected_groups()
{
    std::vector<uint16_t> groups(GROUP_MAX);
    groups.resize(size_t(group_selected_list(groups.data(), GROUP_MAX)));
    return groups;
}

// The heads that the groups stand for, in the same form as heads_taking_part, so that the two can
// be compared. Heads that aren't patched drop out.
std::vector<uint32_t> heads_of(const std::vector<uint16_t> &groups)
{
    std::vector<uint32_t> heads;
    for (uint16_t id : groups) {
        const Group *group = group_of(id);
        for (uint32_t i = 0; group && i < group->head_count; ++i)
            if (const HeadRecord *head = head_patched_record(group->heads[i]))
                heads.push_back(head->head_start);
    }
    heads = sorted(heads);
    // The search needs a copy, because std::erase_if moves the entries of the list while it runs.
    const std::vector<uint32_t> all = heads;
    // Virtual heads are left out, and so is a virtual dimmer whose dimmed head is in the list as
    // well. Without that head in the list, the dimmer stays.
    std::erase_if(heads, [&all](uint32_t head) {
        const HeadRecord &first = head_table[head];
        const HeadRecord *dimmed =
            first.state & STATE_VDIM_RECORD ? head_patched_record(first.mirror_of) : nullptr;
        return first.state & STATE_VIRTUAL || (dimmed && std::ranges::binary_search(all, dimmed->head_start));
    });
    return heads;
}

// Which elements of their heads a selection or a group means. All empty: whole heads.
struct ElementChoice {
    std::vector<uint32_t> channels;
    std::vector<uint32_t> elements; // by number
    std::vector<uint32_t> part_types;

    // At most one of the lists is filled, so choices of different kinds are never equal unless
    // both are empty.
    bool operator==(const ElementChoice &) const = default;
};

// Keeps which places are set, not their order: {2, 0, 1} and {1, 0, 2} both give 0 and 2. Zeros at
// the end don't matter either, so a group's short list can equal the full one of the selection.
std::vector<uint32_t> places_in_use(const uint32_t *order, uint32_t count)
{
    std::vector<uint32_t> places;
    for (uint32_t place = 0; place < count; ++place)
        if (order[place])
            places.push_back(place);
    return places;
}

// Tests the channels first, then the elements, then the type filter, as choice_of does for a
// group; another order could make equal choices look different.
ElementChoice choice_of_selection()
{
    if (!sel_element_channels.empty())
        return {sel_element_channels, {}, {}};
    if (selection_order_on || element_subselect_on)
        return {{}, places_in_use(selection_order, SELECTION_ELEMENTS), {}};
    return sel_attr_type_filter.active ? ElementChoice{{}, {}, {sel_attr_type_filter.type}} : ElementChoice();
}

ElementChoice choice_of(const Group &group)
{
    if (group.element_count)
        return {{group.elements, group.elements + group.element_count}, {}, {}};
    if (group.element_selection_count)
        return {{}, places_in_use(group.element_selection, group.element_selection_count), {}};
    return group.flags & GROUP_TYPE_FILTER ? ElementChoice{{}, {}, {group.type_filter}} : ElementChoice();
}

// True if at least one selected record has a personality with HEAD_OPTIONS_DUP. Without one,
// choice_comes_from doesn't compare elements at all.
bool has_elements_selected()
{
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (record->personality->options & HEAD_OPTIONS_DUP)
            return true;
    return false;
}

// False when the user has chosen other elements than the groups have: a value of a group would ignore that.
bool choice_comes_from(const std::vector<uint16_t> &groups)
{
    if (!has_elements_selected())
        return true;
    const ElementChoice choice = choice_of_selection();
    // One group with the same choice is enough; the others may be limited differently.
    return std::any_of(groups.begin(), groups.end(),
                       [&](uint16_t group) { return choice_of(*group_table[group]) == choice; });
}

} // namespace

// Mode 0 replaces the selection, any other mode adds to it. An unknown group returns before
// anything is cleared, so the selection stays as it was.
void sel_group_heads(int group, int mode, int)
{
    const Group *selected = group_of(group);
    if (!selected)
        return;
    SelectionEdit edit;
    if (!mode)
        sel_clear_all();
    for (uint32_t i = 0; i < selected->head_count; ++i)
        sel_add_head(int(selected->heads[i]));
    group_select_subgroups(group, 1);
    last_selected_group = uint32_t(group);
    // Follows the heads, because the clearing and adding above come before the group's own limits
    // and sub-selection are set.
    take_elements(*selected);
    if (selected->flags & GROUP_SUBSELECTS)
        take_sub_selection(*selected);
}

// Returns 1 if the group exists, else 0. Groups flagged to add, or to sub-select, keep what is
// selected already.
int sel_select_group(int group)
{
    const Group *selected = group_of(group);
    if (!selected)
        return 0;
    sel_group_heads(group, (selected->flags & (GROUP_SELECT_ADDS | GROUP_SUBSELECTS)) != 0);
    return 1;
}

int sel_group_mode()
{
    return option_group_cues || cmd_tag_at(0, KEY_GROUP);
}

// Returns 1 only if the selection is just what the selected groups stand for. If their heads are 1
// to 4 and head 3 has been taken out, the lists differ and the answer is 0. The element choice has
// to match too, and the user must be allowed to edit every one of the groups.
int sel_use_group_programming()
{
    if (!sel_group_mode() || !first_selected_group)
        return 0;
    const std::vector<uint16_t> groups = ids_of_selected_groups();
    return heads_taking_part() == heads_of(groups) && choice_comes_from(groups) &&
           std::all_of(groups.begin(), groups.end(), user_may_edit_group);
}

// Adds to the selection without clearing it. Only records with offset 0 are looked at, so each
// head is tested once, by its first channel.
void sel_all_pan_tilt()
{
    SelectionEdit edit;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
        const int head = int(record->index);
        if (record->head_offset == 0 && !(record->state & STATE_VDIM_RECORD) &&
            head_attribute_channel(head, ATTRIB_PAN) && head_attribute_channel(head, ATTRIB_TILT))
            sel_add_head(head);
    }
}
