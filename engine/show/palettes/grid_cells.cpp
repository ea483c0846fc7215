// The cells of a grid, and the channels that each of them resolves to.

#include <algorithm>
#include <cctype>
#include <cstdio>

#include "engine/show/palettes/palettes.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

namespace
{

// The colour channels of a cell. The first one that is set stands for the cell.
constexpr uint32_t GridCell::*colour_slots[] = {&GridCell::red,   &GridCell::green, &GridCell::blue,
                                                &GridCell::amber, &GridCell::white, &GridCell::uv};

// Cyan, magenta and yellow share the slots of red, green and blue. Null means that the attribute
// has no colour slot, and find_channels then tries intensity and wheel.
uint32_t GridCell::*slot_of_attribute(int attribute)
{
    switch (attribute) {
    case ATTRIB_CYAN:
        return &GridCell::red;
    case ATTRIB_MAGENTA:
        return &GridCell::green;
    case ATTRIB_YELLOW:
        return &GridCell::blue;
    case ATTRIB_AMBER:
        return &GridCell::amber;
    case ATTRIB_WHITE:
        return &GridCell::white;
    case ATTRIB_UVLIME:
        return &GridCell::uv;
    }
    return nullptr;
}

bool belongs_to_element(const HeadRecord &record, int element)
{
    // Element 0 stands for the whole head, which is shown by its common channels and those of its
    // first element.
    return element ? record.element == element : record.element < 2;
}

void find_channels(GridCell &cell, const HeadRecord &first, int element)
{
    uint32_t wheel = 0;
    for (const HeadRecord &record : head_records(int(first.index))) {
        // Fine channels carry the same attribute as their coarse one and would overwrite it, as
        // the last match wins.
        if (chan_is_fine(record.chan_type) || !belongs_to_element(record, element))
            continue;
        if (uint32_t GridCell::*slot = slot_of_attribute(record.attribute))
            cell.*slot = record.index;
        else if (record.attribute == ATTRIB_INTENSITY && !(record.chan_type & CHAN_IGNORE))
            cell.intensity = record.index;
        else if (record.attribute == ATTRIB_COL1)
            wheel = record.index;
    }
    // A colour wheel is used only when none of red, green and blue was found. It sits in the red
    // slot, and CELL_WHEEL tells it from a real red.
    if (wheel && !cell.red && !cell.green && !cell.blue) {
        cell.red = wheel;
        cell.flags |= CELL_WHEEL;
    }
}

// Finds the dimmer of a cell without an intensity of its own.
void find_dimmer(GridCell &cell, const HeadRecord &first)
{
    for (const uint32_t colour : {cell.red, cell.green, cell.blue, cell.white, cell.amber, cell.uv}) {
        if (!colour)
            continue;
        // Only the first colour that is set decides. Its virtual dimmer goes before an intensity
        // channel of the head.
        const uint32_t vdim = head_table[colour].vdim_channel;
        cell.intensity = vdim ? vdim : uint32_t(head_attribute_channel(int(first.index), ATTRIB_INTENSITY));
        return;
    }
    cell.flags |= CELL_INTENSITY_FROM_NUMBER;
    // Without any colour the number in the cell leads to the channel, so cell.value must be set
    // before this runs. The check keeps the number inside the map.
    cell.intensity = cell.value <= HEAD_NUMBER_MAX ? head_number_order_map[cell.value] : 0;
}

bool holds_groups(const Grid &grid, const GridCell &cell)
{
    return (grid.flags & GRID_OF_GROUPS) || (cell.flags & CELL_GROUP);
}

} // namespace

// Binds a cell to a head and returns 1. Every refusal returns 0 and leaves the cell as it was.
// With use_capacity the index may also lie in the rows below the visible height, down to the
// capacity. A value of 0 keeps a group's number or takes the head's own.
int grid_cell_set_head(Grid *grid, int index, int channel, int element, int use_capacity, uint32_t value)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!grid || !record || index < 0 ||
        index >= grid->width * (use_capacity ? grid->capacity : grid->height))
        return 0;
    // The grid of a group takes only channels of heads in that group. Group 3 has the grid
    // USER_GRIDS + 3.
    if (grid->id > USER_GRIDS && !group_head_lookup(grid->id - USER_GRIDS, channel)) {
        snprintf(engine_message_text, sizeof engine_message_text, "Channel %i not in group %i", channel,
                 grid->id - USER_GRIDS);
        return 0;
    }
    const HeadRecord &first = head_table[channel - record->head_offset];
    if (first.state & STATE_VIRTUAL)
        return 0;
    // Only types with HEAD_OPTIONS_DUP number their elements within one head, so for others the
    // element is dropped.
    if (!(record->personality->options & HEAD_OPTIONS_DUP))
        element = 0;

    GridCell &cell = grid->cells[index];
    // The cell is built anew beside the old one, so no channel of the former head survives.
    // Rotation and the flags that are not worked out here carry over.
    GridCell bound = {};
    bound.flags = cell.flags & ~uint32_t(CELL_RGB | CELL_WHEEL | CELL_INTENSITY_FROM_NUMBER | CELL_ELEMENT);
    bound.flags |= CELL_USED;
    if (record->personality->options & HEAD_OPTIONS_RGB)
        bound.flags |= CELL_RGB;
    if (element)
        bound.flags |= CELL_ELEMENT;
    bound.value = value ? value : holds_groups(*grid, cell) ? cell.value : first.head_number;
    bound.rotation = cell.rotation;
    bound.element = uint16_t(element);
    find_channels(bound, first, element);
    // find_dimmer reads the colours and the value, so it has to come after both.
    if (!bound.intensity)
        find_dimmer(bound, first);
    cell = bound;
    grid->change_flags |= GRID_CELLS_CHANGED;
    return 1;
}

// The channel that stands for a head number, or for a group's first head.
static int channel_of_value(const Grid &grid, const GridCell &cell, uint32_t value, int channel)
{
    if (holds_groups(grid, cell)) {
        const Group *group = value <= GROUP_MAX ? group_by_id(int(value)) : nullptr;
        return group && group->head_count ? int(group->heads[0]) : 0;
    }
    // The caller's channel is taken only if its head carries the number. Otherwise the number
    // decides.
    const HeadRecord *record = head_patched_record(channel);
    if (record && record->head_number == value)
        return channel;
    return value <= HEAD_NUMBER_MAX ? int(head_number_order_map[value]) : 0;
}

// Returns 1 only when a head was bound. Cells of other kinds just store their value and return 0.
int grid_set_cell(Grid *grid, int index, uint32_t value, int channel, int element, int rotation,
                  uint32_t kind)
{
    constexpr uint32_t other_kinds = CELL_KINDS & ~CELL_GROUP;
    if (!grid || index < 0 || index >= grid->width * grid->height)
        return 0;
    GridCell &cell = grid->cells[index];
    // The old content goes before the head is looked up. When that fails, the cell keeps only kind
    // and rotation and is not marked as used.
    cell = {};
    cell.flags = kind;
    cell.rotation = uint16_t(rotation);
    grid->change_flags |= GRID_CELLS_CHANGED;
    if (kind & other_kinds) {
        cell.value = value;
        cell.flags |= CELL_USED;
        return 0;
    }
    // The kind must be in the flags by now, since it decides whether the value is read as a group
    // or as a head number.
    const int head = channel_of_value(*grid, cell, value, channel);
    if (!head || !grid_cell_set_head(grid, index, head, element, 0, value))
        return 0;
    grid->flags &= ~GRID_AUTOMATIC;
    return 1;
}

int grid_clear_cell(Grid *grid, int index)
{
    // The limit is the capacity and not the height, so cells in hidden rows can be cleared too.
    if (!grid || index < 0 || index >= grid->width * grid->capacity)
        return 0;
    grid->cells[index] = {};
    grid->change_flags |= GRID_CELLS_CHANGED;
    return 1;
}

// Returns the first colour in the order of colour_slots, or the intensity of a cell without
// colours. 0 means that the channel found is not patched.
int grid_cell_first_head(const GridCell *cell)
{
    uint32_t channel = 0;
    for (uint32_t GridCell::*slot : colour_slots)
        if (!channel)
            channel = cell->*slot;
    if (!channel)
        channel = cell->intensity;
    return head_patched_record(channel) ? int(channel) : 0;
}

int grid_cell_main_head(int column, int row, const Grid *grid)
{
    if (!grid || column < 0 || row < 0 || column >= grid->width || row >= grid->height)
        return 0;
    const GridCell &cell = grid->cells[row * grid->width + column];
    const uint32_t channel = cell.red ? cell.red : cell.intensity;
    return cell.flags & CELL_USED ? head_main_index(int(channel)) : 0;
}

// ---- Selecting heads by their cells ----

int grid_cell_select_head(const Grid *grid, int index, int mode, int add)
{
    // Cells of a special kind are refused with 0. A cell without a patched head returns 1 and
    // leaves the selection alone.
    if (!grid || index < 0 || index >= grid->width * grid->height || (grid->cells[index].flags & CELL_KINDS))
        return 0;
    const GridCell &cell = grid->cells[index];
    const HeadRecord *record = head_patched_record(cell.intensity ? cell.intensity : cell.red);
    if (!record)
        return 1;
    const int head = int(record->index) - record->head_offset;
    // Mode 0 toggles, or adds when `add` is set. Mode 1 adds, and other modes remove.
    if (mode == 1 || (mode == 0 && add))
        sel_add_head(head);
    else if (mode == 0)
        sel_toggle_head(head);
    else
        sel_remove_head(head);
    return 1;
}

int grid_cell_select(const Grid *grid, int column, int row)
{
    if (!grid || column < 0 || row < 0 || column >= grid->width || row >= grid->height)
        return 0;
    const GridCell &cell = grid->cells[row * grid->width + column];
    if (!(cell.flags & CELL_USED))
        return 1;
    // Goes by the number in the cell and not by its channels: a group's number selects its heads,
    // a head number that head.
    if (holds_groups(*grid, cell))
        sel_group_heads(int(cell.value), 1);
    else if (!(cell.flags & CELL_KINDS))
        sel_add_head_number(cell.value);
    return 1;
}
