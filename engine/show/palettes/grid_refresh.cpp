// Keeps grids up to date when the patch changes.

#include <algorithm>
#include <cstdio>

#include "engine/foundation/host/host.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/command_line.h"

namespace
{

// ---- Binding a cell anew ----

struct Binding {
    const HeadRecord *record; // null: the cell lost its head
    int element;
};

bool carries_number(uint32_t channel, uint32_t number)
{
    // Tells whether the channel is still patched and its head still has the number that the cell
    // remembers.
    const HeadRecord *record = head_patched_record(channel);
    return record && record->head_number == number;
}

bool keeps_intensity(const GridCell &cell)
{
    const HeadRecord *record = head_patched_record(cell.intensity);
    if (!record || head_person_channel(*record).attribute != ATTRIB_INTENSITY)
        return false;
    const HeadRecord *colour = head_patched_record(cell.red);
    // The intensity may belong to another head when it is the virtual dimmer of the cell's red
    // channel. Otherwise its head must have the cell's number.
    return record->head_number == cell.value || (colour && colour->vdim_channel == cell.intensity);
}

// The channel by which the cell finds its head again.
const HeadRecord *anchor_of(GridCell &cell)
{
    // Clears the channels that no longer fit the cell's number, so this changes the cell. When red
    // is wrong the intensity goes as well, since it was found together with it.
    if (cell.red && !carries_number(cell.red, cell.value))
        cell.red = cell.intensity = 0;
    for (uint32_t *slot : {&cell.green, &cell.blue})
        if (!carries_number(*slot, cell.value))
            *slot = 0;
    // Has to follow the check of red, because keeps_intensity looks at the red channel that is
    // left.
    if (!keeps_intensity(cell))
        cell.intensity = 0;
    for (uint32_t slot : {cell.red, cell.green, cell.blue, cell.intensity})
        if (slot)
            return &head_table[slot];
    return nullptr;
}

Binding bind_by_number(const GridCell &cell)
{
    // The range check protects the lookup in the number map. A number outside it leaves the cell
    // without a head.
    const bool known = cell.value >= 1 && cell.value <= HEAD_NUMBER_MAX;
    const HeadRecord *record = known ? head_patched_record(head_number_order_map[cell.value]) : nullptr;
    if (!(cell.flags & CELL_ELEMENT))
        return {record, 0};
    // The head may have become a type with fewer elements.
    const bool has_element = record && cell.element <= pers_max_element_number(record->personality);
    // A cell of element 12 whose head now has 4 elements falls back to element 1. Element 0
    // becomes 1 too.
    return {record, has_element ? std::max<int>(cell.element, 1) : 1};
}

Binding bind_again(const Grid &grid, GridCell &cell)
{
    // The channels go before the number: while one of them still fits, the cell stays with that
    // head.
    const HeadRecord *anchor = anchor_of(cell);
    // Outside element grids a cell may name an element other than that of its anchor. The number
    // then finds the head, and the cell's own element is kept.
    const bool other_element =
        anchor && !(grid.flags & GRID_ELEMENTS) && cell.element && cell.element != anchor->element;
    if (!anchor || other_element)
        return bind_by_number(cell);
    // A channel that the elements share says nothing about the element, so the head's first
    // channel is asked instead.
    if (!anchor->element)
        anchor = &head_table[anchor->index - anchor->head_offset];
    return {anchor, cell.flags & CELL_ELEMENT ? anchor->element : 0};
}

void note_matrix_size(Grid &grid, const HeadRecord &record)
{
    // With a head of several parts the matrix size is that of the main head. A plain head without
    // elements adds no size.
    const Personality *personality = record.chan_type & CHAN_MULTI_HEAD
                                         ? head_main_personality(int(record.index))
                                     : record.element ? record.personality
                                                      : nullptr;
    if (!personality || !personality->matrix_width)
        return;
    grid.matrix_width = std::max(grid.matrix_width, personality->matrix_width);
    grid.matrix_height = std::max(grid.matrix_height, personality->matrix_height);
}

void refresh_head_cell(Grid &grid, int index)
{
    GridCell &cell = grid.cells[index];
    const Binding binding = bind_again(grid, cell);
    if (!binding.record) {
        grid_clear_cell(&grid, index);
        return;
    }
    // The value 0 makes grid_cell_set_head write the head's present number into the cell.
    grid_cell_set_head(&grid, index, int(binding.record->index), binding.element, 0, 0);
    note_matrix_size(grid, *binding.record);
}

void refresh_group_cell(Grid &grid, int index)
{
    const GridCell &cell = grid.cells[index];
    if (cell.flags & CELL_GROUP)
        return;
    const Group *group = cell.value <= GROUP_MAX ? group_by_id(int(cell.value)) : nullptr;
    // A grid of groups shows each group by its first head. When the group is gone or empty, or the
    // head is refused, the cell is cleared.
    if (!group || !group->head_count || !grid_cell_set_head(&grid, index, int(group->heads[0]), 0, 0, 0))
        grid_clear_cell(&grid, index);
}

// ---- Elements around the one that was placed ----

void spread_cell(Grid &grid, int index, const std::unordered_set<int> &placed)
{
    const GridCell &cell = grid.cells[index];
    // Only cells that were placed themselves spread. Those that came from spreading would
    // otherwise spread again.
    if (!(cell.flags & CELL_USED) || (cell.flags & (CELL_SPREAD | CELL_WHOLE_HEAD | CELL_KINDS)))
        return;
    const uint32_t channel = cell.red ? cell.red : cell.intensity;
    if (!channel)
        return;
    const HeadRecord *record = head_patched_record(channel);
    if (!record) {
        snprintf(engine_message_text, sizeof engine_message_text,
                 cell.red ? "Unexpected channel in grid" : "Unexpected int channel in grid");
        grid_clear_cell(&grid, index);
        return;
    }
    const int head = int(channel) - record->head_offset;
    if (record->chan_type & CHAN_MULTI_HEAD) {
        // Only the first element's part spreads, so that the other parts of the same head don't
        // each lay out the whole matrix.
        if (head_elements_start(int(channel)) == head)
            grid_expand_head(&grid, index, head_main_index(int(channel)), head, placed);
    } else if ((record->personality->options & HEAD_OPTIONS_DUP) && (cell.flags & CELL_ELEMENT)) {
        // All elements of such a head share one channel range, so there is no start of elements to
        // pass.
        grid_expand_head(&grid, index, int(channel), 0, placed);
    }
}

void refresh_cells(Grid &grid)
{
    // Two passes. The first binds placed cells anew and clears the spread ones, the second spreads
    // from the placed cells. Without the clearing, elements of a former size or rotation would
    // stay behind.
    const int cells = grid.width * grid.height;
    grid.matrix_width = grid.matrix_height = 0;
    for (int i = 0; i < cells; ++i) {
        GridCell &cell = grid.cells[i];
        if (!(cell.flags & CELL_USED))
            continue;
        if (grid.flags & GRID_OF_GROUPS)
            refresh_group_cell(grid, i);
        else if (grid_spreads_elements(&grid) && (cell.flags & CELL_SPREAD))
            grid_clear_cell(&grid, i);
        else if (!(cell.flags & CELL_KINDS))
            refresh_head_cell(grid, i);
    }
    if ((grid.flags & GRID_OF_GROUPS) || !grid_spreads_elements(&grid))
        return;
    // A grid from a file has a cell for every element, which must not spread its head's other elements again.
    std::unordered_set<int> placed;
    // Collected after the first pass, when the channels are up to date and the earlier spread
    // cells are gone.
    for (const GridCell &cell : grid_cells(&grid))
        if (grid_cell_holds_head(cell))
            placed.insert(grid_cell_first_head(&cell));
    for (int i = 0; i < cells; ++i)
        spread_cell(grid, i, placed);
}

// ---- Spreading ----

ElementMatrix matrix_for(const Grid &grid, const GridCell &anchor, const Personality *personality,
                         int element)
{
    // In a group's grid the selected elements go before the type filter. Other grids are limited
    // to one part by a flag of the cell. If the limits leave nothing, the whole matrix is taken.
    ElementMatrix matrix;
    if (grid.id > USER_GRIDS) {
        const Group *group = group_by_id(grid.id - USER_GRIDS);
        if (group && group->element_selection_count)
            matrix =
                grid_person_matrix(personality, group->element_selection, group->element_selection_count);
        else if (group && (group->flags & GROUP_TYPE_FILTER))
            matrix = grid_person_matrix(personality, nullptr, 0,
                                        pers_find_part_type(personality, group->type_filter));
    } else if (anchor.flags & CELL_ELEMENT_SELECTION) {
        matrix = grid_person_matrix(personality, nullptr, 0, pers_element_part_code(personality, element));
    }
    return matrix ? matrix : grid_person_matrix(personality);
}

// Column by column, since that is how elements are counted into cells.
bool find_element(const ElementMatrix &matrix, int element, int *column, int *row)
{
    // The element counts from 0 here. The first match ends the search, and column and row are of
    // use only when true is returned.
    for (*column = 0; *column < matrix.width; ++*column)
        for (*row = 0; *row < matrix.height; ++*row)
            if (matrix.cells[size_t(*row) * matrix.width + *column] == (MATRIX_USED | element))
                return true;
    return false;
}

} // namespace

bool grid_spreads_elements(const Grid *grid)
{
    return (grid->flags & GRID_ELEMENTS) && !(grid->flags & GRID_MAPPER_POSITIONS);
}

// Fills the free cells around a placed one with the other elements of its head. `anchor` is the
// index of the placed cell, and `elements_start` is the first channel of the first element, used
// only for heads without numbered elements. Returns 0 when the anchor or its element can't be
// found, else 1, even if no cell was filled.
int grid_expand_head(Grid *grid, int anchor, int channel, int elements_start,
                     const std::unordered_set<int> &placed)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!grid || !record || anchor < 0 || anchor >= grid->width * grid->height)
        return 0;
    const GridCell &anchor_cell = grid->cells[anchor];
    const bool numbered = record->personality->options & HEAD_OPTIONS_DUP;
    // Records count elements from 1 and the matrix from 0, so element 3 becomes 2. Shared channels
    // with element 0 count as the first.
    const int element = numbered && record->element > 1 ? record->element - 1 : 0;
    ElementMatrix matrix = matrix_for(*grid, anchor_cell, record->personality, element + 1);
    // Turned before the search, so that left and top fit the turned matrix.
    grid_matrix_rotate(&matrix, anchor_cell.rotation);
    int column = 0;
    int row = 0;
    if (!find_element(matrix, element, &column, &row))
        return 0;

    // The matrix is moved so that its element lies on the anchor. In a grid 10 wide, anchor 23 is
    // column 3, row 2. With the element at column 1, row 0 the matrix starts at column 2, row 2.
    // Left and top can be negative, and the loops then skip the part outside the grid.
    const int left = anchor % grid->width - column;
    const int top = anchor / grid->width - row;
    const int element_channels = pers_element_channels(record->personality);
    for (int y = std::max(0, -top); y < matrix.height && top + y < grid->height; ++y)
        for (int x = std::max(0, -left); x < matrix.width && left + x < grid->width; ++x) {
            const int n = matrix.cells[size_t(y) * matrix.width + x];
            const int index = (top + y) * grid->width + left + x;
            GridCell &cell = grid->cells[index];
            // Used cells stay as they are, the anchor among them.
            if (!n || (cell.flags & CELL_USED))
                continue;
            const int other = n & ~MATRIX_USED;
            // Numbered elements share the channel and differ in the element number. Otherwise each
            // element has its own channels: from 101 with 3 channels each, element 2, counted from
            // 0, starts at 107.
            const int bound =
                numbered
                    ? grid_cell_set_head(grid, index, channel, other + 1, 0, record->head_number)
                    : grid_cell_set_head(grid, index, elements_start + other * element_channels, 0, 0, 0);
            // The channel of the cell is known only after binding, so an element that has a placed
            // cell elsewhere is bound first and then taken out again.
            if (bound && placed.count(grid_cell_first_head(&cell)))
                grid_clear_cell(grid, index);
            else if (bound)
                cell.flags = (cell.flags & ~uint32_t(CELL_KINDS)) | CELL_SPREAD;
        }
    return 1;
}

int grid_collapse_elements(Grid *grid)
{
    if (!grid || (grid->flags & GRID_OF_GROUPS))
        return 0;
    for (int i = 0; i < grid->width * grid->height; ++i) {
        GridCell &cell = grid->cells[i];
        // Outside element grids the spread cells stay and only lose their mark. They then count as
        // placed.
        if (!(grid->flags & GRID_ELEMENTS)) {
            if (cell.flags & CELL_USED)
                cell.flags &= ~CELL_SPREAD;
            continue;
        }
        const HeadRecord *record = head_patched_record(grid_cell_first_head(&cell));
        if (!record)
            continue;
        const int head = int(record->index) - record->head_offset;
        // In element grids the first element stands for the head, and the cells of later ones are
        // cleared.
        const bool later_part = (record->chan_type & CHAN_MULTI_HEAD) && head_elements_start(head) != head;
        if (later_part || record->element > 1)
            grid_clear_cell(grid, i);
    }
    return 1;
}

// ---- The whole table ----

void grid_refresh(Grid *grid)
{
    if (!grid)
        return;
    // The map must be new before the cells are bound, as they look up heads by number in it.
    patch_build_head_number_map();
    refresh_cells(*grid);
}

void grid_update_all()
{
    // Built once for all grids, since the patch is the same for each.
    patch_build_head_number_map();
    for (Grid *grid : grid_table)
        if (grid)
            refresh_cells(*grid);
}

// Tells the host about each existing group that a grid of groups shows. Returns 0 for other grids
// and null, and 1 even when no cell had a group to report.
int grid_notify_group_cells(const Grid *grid)
{
    if (!grid || !(grid->flags & GRID_OF_GROUPS))
        return 0;
    for (int i = 0; i < grid->width * grid->height; ++i) {
        const GridCell &cell = grid->cells[i];
        if ((cell.flags & CELL_USED) && cell.value <= GROUP_MAX && group_by_id(int(cell.value)))
            host_grid_changed(int(cell.value), 0);
    }
    return 1;
}

void grid_notify_all()
{
    // Empty entries of the table may be passed on, as grid_notify_group_cells returns at once on
    // null.
    for (const Grid *grid : grid_table)
        grid_notify_group_cells(grid);
}
