// The selection of groups. Each selected group has an order number; the numbers may have gaps.

#include "engine/show/palettes/groups.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/show/programmer/selection.h"

// 0 means that nothing is selected: group_is_selected then says no, whatever the order numbers
// are.
uint16_t first_selected_group;
uint32_t last_selected_group;

// The last order number given out. It can be above the highest one in use, because clearing the
// orders doesn't lower it.
static uint16_t highest_order;

Group *group_by_id(int group)
{
    return group_id_valid(group) ? group_table[group] : nullptr;
}

static std::vector<uint16_t> selected_in_order()
{
    std::vector<uint16_t> groups;
    for (int id = 1; id <= GROUP_MAX; ++id)
        if (group_table[id] && group_table[id]->selection_order)
            groups.push_back(uint16_t(id));
    // Orders 9, 4 and 6 for the groups 1, 2 and 3 give 2, 3, 1. Equal orders would leave the lower
    // id first.
    std::stable_sort(groups.begin(), groups.end(), [](uint16_t a, uint16_t b) {
        return group_table[a]->selection_order < group_table[b]->selection_order;
    });
    return groups;
}

static void clear_orders()
{
    for (Group *group : group_table)
        if (group)
            group->selection_order = 0;
}

int group_is_selected(int group)
{
    const Group *record = group_by_id(group);
    return first_selected_group && record && record->selection_order;
}

void group_clear_selection()
{
    if (first_selected_group)
        clear_orders();
    first_selected_group = 0;
    last_selected_group = 0;
}

void group_set_first_selected(int group)
{
    first_selected_group = uint16_t(group);
}

int group_count_selected()
{
    return int(selected_in_order().size());
}

int group_selected_nth(int n)
{
    const std::vector<uint16_t> groups = selected_in_order();
    // `n` counts from 0, and 0 as a result means that there is no such group.
    return n >= 0 && size_t(n) < groups.size() ? groups[size_t(n)] : 0;
}

int group_selected_list(uint16_t *groups, int capacity)
{
    const std::vector<uint16_t> selected = selected_in_order();
    // All or nothing: a list that doesn't fit is not cut, and 0 is returned with the array
    // untouched.
    if (selected.size() > size_t(std::max(capacity, 0)))
        return 0;
    std::copy(selected.begin(), selected.end(), groups);
    return int(selected.size());
}

int group_selected_position(int group)
{
    const Group *record = group_by_id(group);
    if (!record || !record->selection_order)
        return 0;
    // Counts the smaller orders, so gaps don't matter: among 3, 7 and 12 the group with 7 is at
    // position 1. The first group gets 0, and so does one that isn't selected.
    return int(std::count_if(std::begin(group_table), std::end(group_table), [&](const Group *other) {
        return other && other->selection_order && other->selection_order < record->selection_order;
    }));
}

int group_selected_position_checked(int group)
{
    return group_selected_position(group);
}

void group_update_selection_counter()
{
    highest_order = 0;
    for (const Group *group : group_table)
        if (group)
            highest_order = std::max(highest_order, group->selection_order);
}

static void select_parts(const Group &whole, bool add)
{
    // New parts are numbered from the highest order still in use. With sub groups 4, 2, 9 and only
    // 2 selected, at order 5, group 4 gets 6, 9 gets 7, and 4 becomes the first selected group.
    group_update_selection_counter();
    first_selected_group = 0;
    for (uint32_t i = 0; i < whole.sub_group_count; ++i) {
        Group *part = group_by_id(int(whole.sub_groups[i]));
        // Skips parts that already are as wanted, so adding a whole again doesn't change their
        // order.
        if (!part || bool(part->selection_order) == add)
            continue;
        part->selection_order = add ? ++highest_order : 0;
        if (add && !first_selected_group) {
            first_selected_group = part->id;
            sel_by_type = 0;
        }
    }
    if (first_selected_group)
        return;
    // Nothing was added, so the first selected group is looked for among those that remain. This
    // takes the lowest id, not the lowest order.
    const auto selected = std::find_if(std::begin(group_table), std::end(group_table),
                                       [](const Group *group) { return group && group->selection_order; });
    first_selected_group = selected == std::end(group_table) ? 0 : (*selected)->id;
}

int group_select_subgroups(int group, int add)
{
    Group *record = group_by_id(group);
    if (!record)
        return 0;
    if (record->sub_group_count) {
        select_parts(*record, add);
    } else if (add) {
        first_selected_group = record->id;
        if (highest_order == UINT16_MAX) // the next order would be 0, which means not selected
            group_update_selection_counter();
        record->selection_order = ++highest_order;
    }
    return 1;
}

int group_select_only(int group, int add)
{
    // Leaves highest_order as it is. A single group just gets the next number, while select_parts
    // recounts and starts its parts at 1.
    clear_orders();
    return group_select_subgroups(group, add);
}
