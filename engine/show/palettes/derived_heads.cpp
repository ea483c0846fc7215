/*
 * Works out which heads a derived group takes from its source group. The source's valid,
 * non-virtual heads are first put into the wanted order, and then one of three rules selects among
 * them: their cells in the source's grid, their colour, or their position in the ordered list. The
 * grid rule returns heads in the order of the cells, so the chosen order has no effect there.
 */
#include "engine/show/palettes/derived_heads.h"

#include <QRandomGenerator>
#include <algorithm>
#include <unordered_set>

#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/programmer.h"

namespace
{

using Heads = std::vector<uint32_t>;

enum Order { ORDER_RECORDED, ORDER_REVERSED, ORDER_OUTSIDE_IN, ORDER_INSIDE_OUT, ORDER_RANDOM };

Heads heads_of(const Group &group)
{
    Heads heads;
    std::copy_if(group.heads, group.heads + group.head_count, std::back_inserter(heads),
                 [](uint32_t head) { return chan_valid(head) && !(head_table[head].state & STATE_VIRTUAL); });
    return heads;
}

// Takes heads from both ends in turn: 1 2 3 4 5 becomes 1 5 2 4 3. The second test keeps the
// middle head of an odd count from being added twice.
Heads outside_in(const Heads &heads)
{
    Heads ordered;
    for (size_t low = 0, high = heads.size(); low < high; ++low) {
        ordered.push_back(heads[low]);
        if (low < --high)
            ordered.push_back(heads[high]);
    }
    return ordered;
}

Heads in_order(Heads heads, int order)
{
    // Inside out is outside in reversed, so both pass through here and the next step turns only
    // one round: 3 4 2 5 1. An unknown order leaves the heads as recorded.
    if (order == ORDER_OUTSIDE_IN || order == ORDER_INSIDE_OUT)
        heads = outside_in(heads);
    if (order == ORDER_REVERSED || order == ORDER_INSIDE_OUT)
        std::reverse(heads.begin(), heads.end());
    if (order == ORDER_RANDOM)
        std::shuffle(heads.begin(), heads.end(), *QRandomGenerator::global());
    return heads;
}

// Whether the group keeps what is at a position. With a pair position the two halves mirror each other.
bool keeps(const Group &group, int position, int count)
{
    const int part = group.part - 1;
    // With eight heads, position 7 counts as 0 and 6 as 1, so segments of two with part 1 keep 0,
    // 1, 6 and 7.
    const int mirrored = group.pair_position && position >= count / 2 ? count - 1 - position : position;
    if (group.segment_size)
        return (!group.pair_position || group.part) && mirrored / group.segment_size == part;
    if (group.spread_count) {
        const int places = group.pair_position ? count / 2 : count;
        return spread_position(group.part ? mirrored : position, places, group.spread_count) == part;
    }
    if (group.step)
        return (!group.pair_position || group.part) && mirrored % group.step == part;
    if (!group.pair_position || count < 2)
        return true;
    // Pair positions count from 1 and wrap: with six heads, both 1 and 7 mean the first and the
    // last head.
    const int pair = (group.pair_position - 1) % count;
    return position == pair || position == count - 1 - pair;
}

// Whether the group keeps a column or row of the source group's grid.
bool keeps_line(const Group &group, int position, int count)
{
    const int mirrored =
        group.pair_position && group.part && position >= (count + 1) / 2 ? count - 1 - position : position;
    if (group.segment_size)
        return (!group.pair_position || group.part) && mirrored / group.segment_size == group.part - 1;
    if (group.spread_count)
        return spread_position(mirrored, count, group.spread_count) == group.part - 1;
    if (group.pair_position) {
        const int pair = (group.pair_position - 1) % count;
        return mirrored == pair || mirrored == count - 1 - pair;
    }
    return !group.part || !group.step || mirrored % group.step == 0;
}

const Grid *grid_of(const Group &source)
{
    const Grid *grid = grid_table[USER_GRIDS + source.id];
    // A grid without cells counts as none, and derived_heads then goes on by colour or position.
    return grid && grid->width && grid->height ? grid : nullptr;
}

Heads heads_by_grid(const Group &group, const Grid &grid, const Heads &heads)
{
    constexpr uint32_t by_columns = 0x1;
    const bool columns = group.grid_mode & by_columns;
    std::unordered_set<uint32_t> left(heads.begin(), heads.end()); // each head counts once
    Heads kept;
    for (int cell = 0; cell < grid.width * grid.height; ++cell) {
        const GridCell &content = grid.cells[cell];
        const int channel = grid_cell_holds_head(content) ? grid_cell_first_head(&content) : 0;
        // The erase fails for a head outside the source and for one met before. It comes ahead of
        // the line test, so a head in several cells is judged by the first of them alone.
        if (!channel || !left.erase(head_table[channel].head_start))
            continue;
        // In a grid five wide, cell 7 lies in column 2 and row 1, both counted from 0.
        if (keeps_line(group, columns ? cell % grid.width : cell / grid.width,
                       columns ? grid.width : grid.height))
            kept.push_back(head_table[channel].head_start);
    }
    return kept;
}

} // namespace

std::vector<uint32_t> derived_heads(const Group &derived, const Group &source)
{
    constexpr uint32_t by_grid = 0x3;
    const Heads heads = in_order(heads_of(source), derived.order_mode);
    if (const Grid *grid = derived.grid_mode & by_grid ? grid_of(source) : nullptr)
        return heads_by_grid(derived, *grid, heads);

    Heads kept;
    for (size_t i = 0; i < heads.size(); ++i)
        if (derived.colour_tag ? head_table[heads[i]].colour == derived.colour_tag
                               : keeps(derived, int(i), int(heads.size())))
            kept.push_back(heads[i]);
    return kept;
}
