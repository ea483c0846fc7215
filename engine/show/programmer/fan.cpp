/*
 * Works out which share of a change each item of a list gets. A FanRange is filled first, from the
 * fan settings or from given values, and head_states_pass can also give each item its own place,
 * found through the selected groups or a grid. The head_state_iter functions then walk the items,
 * and fan_position_update turns each place into a position and a range, by blocks if there are
 * any, else by groups of neighbours and repeats. The selection iterator at the end is separate: it
 * walks the selected records and stops once for each element.
 */
#include "engine/show/programmer/fan.h"

#include <algorithm>
#include <cstdlib>

#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

// ---- The place of one item ----

namespace
{

// Fans over a fixed number of blocks, so that all items of a block get the same share.
void place_in_blocks(FanPosition &place, FanRange::Place item)
{
    const int blocks = int(place.fan->blocks);
    const bool mirrored = place.fan->shape == FAN_MIRRORED;
    place.position = place.range = 1;
    // These cases keep a share of 1. One block, or two mirrored ones, would make the range 0
    // below, and the share divides by it.
    if (blocks == 1 || item.count == 1 || (mirrored && blocks == 2))
        return;
    const int block = spread_position(int(item.position), int(item.count), blocks);
    if (mirrored) {
        // Five blocks give positions 2, 1, 0, 1, 2 over a range of 2. With four, the two in the
        // middle are both 0: 1, 0, 0, 1 over 1.
        const int half = (blocks - 1) / 2;
        place.range = half;
        place.position = half < block ? block - blocks / 2 : half - block;
    } else {
        place.range = blocks - 1;
        // Centred positions go in steps of two to stay whole numbers: four blocks give -3, -1, 1,
        // 3 over a range of 3.
        place.position = place.fan->shape == FAN_CENTRED ? 2 * block - blocks + 1 : block;
    }
}

void place_in_row(FanPosition &place, FanRange::Place item)
{
    const int group = int(place.fan->groupSize);
    const int repeat = int(place.fan->repeat);
    int position = int(item.position);
    int last = int(item.count) - 1;
    // Neighbours are merged before the repeat is applied, so a repeat counts groups of neighbours
    // and not items.
    if (group > 1) {
        position /= group;
        last = last < group ? 0 : last / group;
    }
    if (repeat) {
        position %= repeat;
        last = repeat - 1;
    }

    // A single position has last = 0; the range is still 1, because the share divides by it.
    const int range = std::max(last, 1);
    place.range = range;
    switch (place.fan->shape) {
    case FAN_PLAIN:
        place.position = position;
        break;
    case FAN_MIRRORED:
        // Five positions give 4, 2, 0, 2, 4 over 4. Four give 2, 0, 0, 2 over 2, since an odd
        // range is lowered by one to put 0 in the middle. One or two positions all give 0.
        place.position = std::abs(2 * position - range) - range % 2;
        place.range = range < 2 ? 1 : range - range % 2;
        break;
    case FAN_CENTRED:
        // A single position stays at 0 instead of falling to the lower end, -1.
        place.position = last ? 2 * position - range : 0;
        break;
    default:
        place.position = 0;
    }
}

} // namespace

void fan_position_update(FanPosition &place)
{
    // The item must be below fan.count, since it is used as an index into the positions; both
    // callers check that first.
    const FanRange &fan = *place.fan;
    const FanRange::Place item =
        fan.positions.empty() ? FanRange::Place{place.item, fan.count} : fan.positions[place.item];
    place.position = 0;
    place.range = 1;
    // A count of 0 marks an item that no group or grid has numbered. It keeps position 0 of 1, so
    // the change doesn't reach it.
    if (!item.count)
        return;
    if (fan.blocks)
        place_in_blocks(place, item);
    else
        place_in_row(place, item);
}

// Place keeps a pointer to the fan, which has to outlive it. An end place has item == count and no
// position worked out; with no items, the start equals the end.
void head_state_iter_init(FanPosition &place, const FanRange &fan, bool at_end)
{
    place = {};
    place.fan = &fan;
    place.item = at_end ? fan.count : 0;
    if (place.item < fan.count)
        fan_position_update(place);
}

// Returns a copy of the place after the step. Past the last item only the item number moves on,
// and position and range keep their old values.
FanPosition head_state_iter_next(FanPosition &place)
{
    if (++place.item < place.fan->count)
        fan_position_update(place);
    return place;
}

// ---- Numbering the items ----

void selection_range_from_globals(FanRange &fan, uint32_t count)
{
    // With fan_blocks set, fan_group_size + 1 is the number of blocks, and the group size passed
    // beside it has no effect.
    selection_range_init(fan, count, fan_shape, fan_repeat, fan_group_size,
                         fan_blocks ? fan_group_size + 1u : 0);
}

void selection_range_init(FanRange &fan, uint32_t count, uint32_t shape, uint32_t repeat, uint32_t group_size,
                          uint32_t blocks)
{
    // The positions are emptied, so items simply count up until head_states_pass numbers them. A
    // repeat of 3 means four positions, while 0 stays 0 for none.
    fan = {shape, repeat ? repeat + 1 : 0, group_size + 1, blocks, {}, count};
}

namespace
{

using Items = std::map<FanKey, uint32_t>;
using Places = std::vector<FanRange::Place>;

enum SpreadMode { SPREAD_OVER_ALL, SPREAD_WITHIN_GROUPS, SPREAD_BY_GROUP, SPREAD_BY_GRID_ROW };

// The items of a group's heads, element by element.
std::vector<uint32_t> items_of_group(const Group &group, const Items &items)
{
    std::vector<uint32_t> found;
    for (uint32_t i = 0; i < group.head_count; ++i) {
        const int head = int(group.heads[i]);
        // The map is sorted by head, then element, so the elements of a head lie next to each
        // other, and {head, 0} finds the first.
        for (auto item = items.lower_bound({head, 0}); item != items.end() && item->first.first == head;
             ++item)
            found.push_back(item->second);
    }
    return found;
}

std::vector<const Group *> selected_groups()
{
    std::vector<uint16_t> ids(GROUP_MAX);
    ids.resize(size_t(group_selected_list(ids.data(), GROUP_MAX)));
    std::vector<const Group *> groups;
    for (uint16_t id : ids)
        groups.push_back(group_table[id]);
    return groups;
}

// Numbers the items of each group. An item of several groups belongs to the one with the lowest number.
void number_within_groups(const Items &items, Places &places)
{
    auto groups = selected_groups();
    // Places are overwritten, so the highest number goes first and the lowest has the last word.
    // An item taken over by another group still counts in the size of the first.
    std::sort(groups.begin(), groups.end(), [](const Group *a, const Group *b) { return a->id > b->id; });
    for (const Group *group : groups) {
        const auto members = items_of_group(*group, items);
        for (uint32_t i = 0; i < members.size(); ++i)
            places[members[i]] = {i, uint32_t(members.size())};
    }
}

// Numbers the groups. An item of several groups belongs to the one selected first.
void number_by_group(const Items &items, Places &places)
{
    const auto groups = selected_groups();
    // Counts down so that the group selected first is written last and wins. The test before the
    // decrement also ends the loop at once when there are no groups.
    for (uint32_t rank = uint32_t(groups.size()); rank-- > 0;)
        for (uint32_t item : items_of_group(*groups[rank], items))
            places[item] = {rank, uint32_t(groups.size())};
}

void number_by_grid_row(const Items &items, Places &places)
{
    bool found = false;
    for (const Group *group : selected_groups()) {
        const Grid *grid = grid_table[USER_GRIDS + group->id];
        if (!grid || (grid->flags & GRID_OF_GROUPS))
            continue;
        group_values_collect(*grid, items, places);
        found = true;
    }
    // Only when no selected group has a usable grid does the first user grid with a size number
    // the items.
    for (int id = 1; id <= USER_GRIDS && !found; ++id) {
        const Grid *grid = grid_table[id];
        if (!grid || !grid->width || !grid->height)
            continue;
        group_values_collect(*grid, items, places);
        found = true;
    }
}

} // namespace

// Numbers the items along each row of a grid. Items that the grid doesn't hold keep the place they
// had, and one that is in several rows gets that of the last.
void group_values_collect(const Grid &grid, const std::map<FanKey, uint32_t> &items,
                          std::vector<FanRange::Place> &positions)
{
    for (int row = 0; row < grid.height; ++row) {
        std::vector<uint32_t> found;
        uint32_t cells = 0;
        for (int column = 0; column < grid.width; ++column) {
            const GridCell &cell = grid.cells[row * grid.width + column];
            const bool holds_head = (cell.flags & (CELL_USED | CELL_KINDS)) == CELL_USED;
            const HeadRecord *head = holds_head ? head_patched_record(grid_cell_first_head(&cell)) : nullptr;
            if (!head)
                continue;
            const auto item = items.find({int(head->head_start), head->element});
            if (item != items.end()) {
                positions[item->second].position = cells;
                found.push_back(item->second);
            }
            // Heads that aren't among the items count too, so gaps stay: of three heads in a row,
            // the first and third get places 0 and 2 of 3.
            ++cells;
        }
        // The count is known only at the end of the row, so it is filled in afterwards.
        for (uint32_t item : found)
            positions[item].count = cells;
    }
}

FanRange &head_states_pass(FanRange &fan, uint32_t count, const std::function<FanKey(uint32_t item)> &key)
{
    selection_range_from_globals(fan, count);
    if (fan_spread_mode == SPREAD_OVER_ALL)
        return fan;
    Items items;
    // If two items have the same key, the later one replaces the earlier, which then stays without
    // a place.
    for (uint32_t item = 0; item < count; ++item)
        items[key(item)] = item;
    fan.positions.assign(count, {0, 0});
    if (fan_spread_mode == SPREAD_BY_GRID_ROW) {
        number_by_grid_row(items, fan.positions);
        fan.blocks = fan_blocks;
        return fan;
    }
    if (fan_spread_mode == SPREAD_WITHIN_GROUPS)
        number_within_groups(items, fan.positions);
    else
        number_by_group(items, fan.positions);
    // Numbered by groups, the fan takes only its shape from the settings; repeat, group size and
    // blocks are switched off.
    fan.repeat = 0;
    fan.groupSize = 1;
    fan.blocks = 0;
    return fan;
}

// ---- The selected elements ----

namespace
{

bool takes_part(const HeadRecord &record)
{
    return !(record.state & STATE_SUBSELECT_OUT) && !sel_comes_along(record) && sel_element_included(&record);
}

} // namespace

// The first record may be null, or may not take part; then the walk moves on to the first that
// does.
SelectionStep selection_iter_begin(SelectionIterator &iterator, const HeadRecord *first)
{
    iterator = {first, {}};
    if (first && !takes_part(*first))
        return selection_iter_next(iterator);
    if (first)
        iterator.elements.insert(first->element);
    return {iterator.record, iterator.elements};
}

SelectionStep selection_iter_next(SelectionIterator &iterator)
{
    const HeadRecord *previous = iterator.record;
    iterator.record = previous ? previous->next_selected : nullptr;
    for (; iterator.record; previous = iterator.record, iterator.record = iterator.record->next_selected) {
        const HeadRecord &record = *iterator.record;
        // The visited elements are those of one head, so they are forgotten when the next head
        // starts. This relies on the records of a head following each other in the selection.
        if (record.head_start != previous->head_start)
            iterator.elements.clear();
        // A head can have several records for an element, and the first that takes part stands for
        // it. One that doesn't take part isn't noted, so a later record can still stop here.
        if (!iterator.elements.count(record.element) && takes_part(record)) {
            iterator.elements.insert(record.element);
            break;
        }
    }
    return {iterator.record, iterator.elements};
}
