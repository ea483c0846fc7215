/*
 * Turns a head's place in a fan into a position and count, and those into fade and delay times.
 * group_grid_positions maps each channel to a cell of the group's grid, fan_place_in_grid makes a
 * place from such a cell, and fan_times goes in even steps between the typed start and end.
 * stored_time then fits milliseconds into 16 bits. The grid and head tables are only read here.
 */
#include "engine/show/palettes/fan_places.h"

#include <algorithm>
#include <cmath>

#include "engine/foundation/time/time_units.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"

namespace
{

// The distance from the nearer end of a grid's side, in cells.
int from_edges(int position, int length)
{
    return position < (length + 1) / 2 ? position : length - 1 - position;
}

int from_middle(int position, int length)
{
    // Length 5 gives 2, 1, 0, 1, 2 and length 4 gives 1, 0, 0, 1.
    const int middle = (length + 1) / 2;
    return position < middle ? middle - 1 - position : position - length / 2;
}

FanPlace along_side(int form, int position, int length)
{
    switch (form) {
    case 0:
        return {position, length};
    case 1:
        return {length - 1 - position, length};
    case 2:
        // The mirrored forms keep the full length as count, though their positions reach only
        // about half of it.
        return {from_edges(position, length), length};
    }
    return {from_middle(position, length), length};
}

} // namespace

FanPlace fan_place_in_grid(int order, int width, int height, int cell)
{
    const int column = cell % width;
    const int row = cell / width;
    constexpr int by_columns = 5, by_rings = 9, by_rows = 11; // the first fan order of each kind
    if (order < by_rings)
        return along_side(order - by_columns, column, width);
    if (order >= by_rows)
        return along_side(order - by_rows, row, height);

    // A 5 by 5 grid has int(hypot(3, 3)) = 4 rings. Its corner is in ring int(hypot(2, 2)) = 2 and
    // its centre in ring 0. A ring is always below the count, so the reversed order can't go
    // negative.
    const int rings = int(std::hypot((width + 1) / 2, (height + 1) / 2));
    const int ring = int(std::hypot(from_middle(column, width), from_middle(row, height)));
    return {order == by_rings ? rings - 1 - ring : ring, rings};
}

int fan_place_from_centre(int position, int count)
{
    const int offset = position - count / 2;
    if (offset >= 0)
        return offset;
    // With 4 heads the offsets -2, -1, 0, 1 become 1, 0, 0, 1. With 5 they become 2, 1, 0, 1, 2.
    return count % 2 ? -offset : -offset - 1;
}

static bool has_in_further_elements(const Personality &personality, int attribute)
{
    const PersonChannel *begin = personality.channels;
    return std::any_of(begin, begin + personality.channel_count, [&](const PersonChannel &channel) {
        return int(channel.attribute) == attribute && channel.element > 1;
    });
}

// Where a grid shows elements, channels that a head has only once belong to the cell of its first element.
static bool lies_in_cell(const HeadRecord &channel, const HeadRecord &cell_head, const Grid &grid)
{
    if (channel.element == cell_head.element || cell_head.element == 0)
        return true;
    return (grid.flags & GRID_ELEMENTS) && cell_head.element == 1 && channel.element == 0 &&
           !has_in_further_elements(*channel.personality, channel.attribute);
}

std::vector<int> group_grid_positions(int group)
{
    const int id = USER_GRIDS + group;
    const Grid *grid = group >= 1 && id <= GRID_MAX ? grid_table[id] : nullptr;
    if (!grid || !grid->width || !grid->height)
        return {};
    // Indexed by channel. Where two cells claim the same channel, the later cell wins.
    std::vector<int> cells(size_t(channel_count), -1);
    for (int i = 0; i < grid->width * grid->height; ++i) {
        const GridCell &cell = grid->cells[i];
        const HeadRecord *head =
            cell.flags & CELL_USED ? head_patched_record(grid_cell_first_head(&cell)) : nullptr;
        if (!head)
            continue;
        for (const HeadRecord &channel : head_records(int(head->index) - head->head_offset))
            if (lies_in_cell(channel, *head, *grid))
                cells[channel.index] = i;
    }
    return cells;
}

// The value at a place of the way from start to end.
static int64_t between(int64_t start, int64_t end, int position, int steps)
{
    return start + position * (end - start) / steps;
}

FanTimes fan_times(const CueTimes &times, int fade_position, int delay_position, int count)
{
    // One head gets the typed times. This also keeps count - 1 from being a zero divisor below.
    if (count < 2)
        return {times.fade, times.delay};
    if (!(times.flags & CTF_TOTAL))
        return {between(times.fade_start, times.fade, fade_position, count - 1),
                between(times.delay_start, times.delay, delay_position, count - 1)};
    // With CTF_TOTAL the typed time is the time of the whole fan.
    if (times.flags & CTF_KEEP_FADE)
        return {times.fade, between(0, int64_t(times.delay) - times.fade, delay_position, count - 1)};
    // The delay is shared out as fades that follow each other: 5000 ms over 5 heads with no start
    // delay gives fades of 1000 and delays of 0 to 4000.
    return {times.delay / uint32_t(count), between(times.delay_start, times.delay, delay_position, count)};
}

uint16_t stored_time(int64_t ms)
{
    constexpr uint32_t longest = 0xFFFF;
    // The clamp comes before the cast, so that a negative time becomes 0 and not a huge one.
    return uint16_t(std::min(ms_to_time_units(uint32_t(std::clamp<int64_t>(ms, 0, UINT32_MAX))), longest));
}
