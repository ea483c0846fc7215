// Filling cells by head number, and with what a grid still lacks.

#include "engine/palettes/grids/grid_filling.h"

#include <algorithm>
#include <cstdio>
#include <unordered_set>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/palettes/grids/grid_editing.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

// Gives 1 when the cell is in use already, and 0 for a place outside the grid or an unknown head
// number. Only a cell that is really filled takes away GRID_AUTOMATIC and marks the show as
// changed.
int grid_put_head_number(Grid *grid, uint32_t head_number, int column, int row)
{
    if (!grid || column < 0 || row < 0 || column >= grid->width || row >= grid->height)
        return 0;
    const int head = head_index_of(head_number);
    if (!head)
        return 0;
    const int cell = row * grid->width + column;
    if (!(grid->cells[cell].flags & CELL_USED)) {
        grid_set_cell(grid, cell, head_number, head, 0, 0, 0);
        grid->flags &= ~GRID_AUTOMATIC;
        show_mark_changed();
    }
    return 1;
}

// A panel has two strings of 32 pixels. A column of panels numbers all first strings, then all second ones.
int grid_fill_blocks(Grid *grid)
{
    constexpr int side = 8;
    constexpr int string_length = 32;
    constexpr int b = 100; // marks the second string
    // clang-format off
    constexpr int wiring[side][side] = {
        { 1,  2,  3,      4,      5,  b + 3,  b + 2,  b + 1},
        {10,  9,  8,      7,      6,  b + 4,  b + 5,  b + 6},
        {11, 12, 13,     14,     15,  b + 9,  b + 8,  b + 7},
        {20, 19, 18,     17,     16, b + 10, b + 11, b + 12},
        {21, 22, 23, b + 17, b + 16, b + 15, b + 14, b + 13},
        {26, 25, 24, b + 18, b + 19, b + 20, b + 21, b + 22},
        {27, 28, 29, b + 27, b + 26, b + 25, b + 24, b + 23},
        {32, 31, 30, b + 28, b + 29, b + 30, b + 31, b + 32},
    };
    // clang-format on
    if (!grid)
        return 0;
    // Rounded up, so a panel that the grid cuts off still counts with its full strings: a height
    // of 20 gives 3.
    const int panels = (grid->height + side - 1) / side; // in a column
    for (int row = 0; row < grid->height; ++row)
        for (int column = 0; column < grid->width; ++column) {
            const int pixel = wiring[row % side][column % side];
            // Counts the strings wired before this one. With a height of 16 there are 2 panels in
            // a column; at row 8, column 13 the table gives b + 3, so (1 * 2 + 1) * 2 + 1 = 7
            // strings come first and the head number is 7 * 32 + 3 = 227.
            const int strings_before = (column / side * 2 + pixel / b) * panels + row / side;
            grid_put_head_number(grid, uint32_t(strings_before * string_length + pixel % b), column, row);
        }
    // Needed here as well, because grid_put_head_number leaves the flag alone when it fills
    // nothing.
    grid->flags &= ~GRID_AUTOMATIC;
    grid_refresh(grid);
    sync_grid_changed(grid);
    show_mark_changed();
    return 1;
}

// ---- What is missing ----

int group_grid_element(int id, int channel)
{
    // Grid 105 belongs to group 5. The group's first selected element wins. Without an element
    // selection, a type filter gives the first element of the matching part. Everything else falls
    // back to 1, also a selection in which no element is set.
    const Group *group = group_by_id(id - USER_GRIDS);
    if (!group)
        return 1;
    for (int element = 1; element < group->element_selection_count; ++element)
        if (group->element_selection[element])
            return element;
    const HeadRecord *record = head_patched_record(channel);
    if (group->element_selection_count || !record || !(group->flags & GROUP_TYPE_FILTER))
        return 1;
    const int part = pers_find_part_type(record->personality, group->type_filter);
    return part ? std::max(pers_first_element_of_part(record->personality, part), 1) : 1;
}

int grid_cell_element_for(int id, int channel)
{
    return id <= USER_GRIDS ? 1 : group_grid_element(id, channel);
}

namespace
{

// One cell to add. The value is a head number, or the group id in a grid of groups, where the
// channel is that of the group's first head.
struct MissingItem {
    uint32_t channel;
    uint32_t value;
    int element;
};

std::vector<MissingItem> missing_groups(const Grid &grid)
{
    std::unordered_set<uint32_t> present;
    for (const GridCell &cell : grid_cells(&grid))
        present.insert(cell.value);
    std::vector<MissingItem> missing;
    for (const Group *group : group_table)
        if (group && group->head_count && !present.count(group->id))
            missing.push_back({group->heads[0], group->id, 0});
    return missing;
}

std::vector<uint32_t> heads_wanted_in(const Grid &grid)
{
    // For a user grid the difference is 0 or less, such as -93 for grid 7, and must find no group,
    // so that the selected heads are used.
    if (const Group *group = group_by_id(grid.id - USER_GRIDS))
        return {group->heads, group->heads + group->head_count};
    std::vector<uint32_t> heads;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (record->head_offset == 0 && !(record->state & STATE_SUBSELECT_OUT))
            heads.push_back(record->index);
    return heads;
}

std::vector<MissingItem> missing_heads(const Grid &grid)
{
    std::vector<MissingItem> missing;
    for (uint32_t head : grid_lacking_heads(&grid, heads_wanted_in(grid))) {
        // Element 1 is also the fallback of grid_cell_element_for, so it counts as no choice; only
        // a higher one goes before the grid's own setting.
        const int of_group = grid_cell_element_for(grid.id, int(head));
        const int element = of_group > 1                 ? of_group
                            : grid.flags & GRID_ELEMENTS ? head_cell_count(int(head))
                                                         : 0;
        missing.push_back({head, head_table[head].head_number, element});
    }
    return missing;
}

} // namespace

// Compares by the start channel of a head, so one that is in the grid with a single element isn't
// lacking. The heads must therefore be given by their start channels. What is found goes into the
// known set at once, so a head listed twice comes out once, and the order stays. Virtual heads are
// left out.
std::vector<uint32_t> grid_lacking_heads(const Grid *grid, std::span<const uint32_t> heads)
{
    std::unordered_set<uint32_t> known;
    for (const GridCell &cell : grid_cells(grid))
        if (const int channel = grid_cell_holds_head(cell) ? grid_cell_first_head(&cell) : 0)
            known.insert(head_table[channel].head_start);
    std::vector<uint32_t> lacking;
    for (uint32_t head : heads)
        if (const HeadRecord *record = head_patched_record(head);
            record && !(record->state & STATE_VIRTUAL) && known.insert(head).second)
            lacking.push_back(head);
    return lacking;
}

int grid_add_missing(int id)
{
    Grid *grid = grid_by_id(id);
    // Without its group, the grid would get the selected heads instead, because heads_wanted_in
    // falls back on them.
    if (!grid || (id > USER_GRIDS && !group_by_id(id - USER_GRIDS)))
        return 0;
    const auto missing = grid->flags & GRID_OF_GROUPS ? missing_groups(*grid) : missing_heads(*grid);
    if (!grid_reserve_cells(id, int(missing.size())))
        return 0;
    // The first cell below the last row; the height stays, so the new cells lie in the reserve.
    // That is cleared first, as grid_reserve_cells keeps old contents when the capacity already
    // fits. With width 10, height 4 and 11 missing heads, cells 40 to 59 are cleared and 40 to 50
    // filled.
    int cell = grid->width * grid->height;
    std::fill(grid->cells + cell, grid->cells + grid->width * grid->capacity, GridCell());
    for (const MissingItem &item : missing)
        grid_cell_set_head(grid, cell++, int(item.channel), item.element, 1, item.value);
    return 1;
}

// The entry "Group" with id 0 comes first and isn't counted, so the list is one longer than the
// number returned.
int grid_list_fill(int selected)
{
    host_list_clear();
    host_list_add("Group", 0, selected == 0);
    int grids = 0;
    for (int id = 1; id <= USER_GRIDS; ++id) {
        if (!grid_table[id])
            continue;
        char text[40];
        snprintf(text, sizeof text, "Grid%i %s", id, grid_table[id]->name);
        host_list_add(text, id, id == selected);
        ++grids;
    }
    return grids;
}
