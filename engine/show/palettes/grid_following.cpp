// A cell keeps the channels and the number of its head. Both follow when heads move, go or are numbered anew:
// the edits only note what happened, and the rebuild of the patch brings all grids up to date at once.

#include <cstring>
#include <set>
#include <unordered_map>
#include <utility>

#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"

namespace
{

// `places` leads from a channel as the grids name it to its present channel, 0 = gone. `names` leads back.
std::unordered_map<uint32_t, uint32_t> places, names;
bool numbers_changed, dimmers_changed;
std::set<int> regrouped; // groups that heads joined or left

// The name that the grids have for a channel; 0 when they don't know the head that is there now.
uint32_t name_of(uint32_t channel)
{
    if (const auto found = names.find(channel); found != names.end())
        return found->second;
    return places.count(channel) ? 0 : channel;
}

bool follow_channels(GridCell &cell)
{
    bool moved = false;
    for (uint32_t GridCell::*slot : {&GridCell::red, &GridCell::green, &GridCell::blue, &GridCell::amber,
                                     &GridCell::white, &GridCell::uv, &GridCell::intensity})
        if (const auto place = places.find(cell.*slot); place != places.end()) {
            cell.*slot = place->second;
            moved = true;
        }
    return moved;
}

// Checks for another virtual dimmer. A head can get or lose one without any channel moving.
bool has_other_dimmer(const GridCell &cell, int channel)
{
    const HeadRecord &head = head_table[channel];
    const bool dimmed_elsewhere = cell.intensity && head_table[cell.intensity].head_start != head.head_start;
    return cell.intensity != head.vdim_channel && (head.vdim_channel || dimmed_elsewhere);
}

// Brings one cell up to date. True when it has changed.
bool follow(Grid &grid, int index)
{
    GridCell &cell = grid.cells[index];
    if (!(cell.flags & CELL_USED))
        return false;
    const bool moved = follow_channels(cell), of_groups = grid.flags & GRID_OF_GROUPS;
    if (of_groups || !grid_cell_holds_head(cell))
        return moved;
    const int channel = grid_cell_first_head(&cell);
    if (!channel)
        return moved && grid_clear_cell(&grid, index);
    const GridCell before = cell;
    // While a show is read, the head number in a cell is more reliable than its channel, and stays.
    if (!places.empty() || numbers_changed)
        cell.value = head_table[channel].head_number;
    if ((moved && !cell.intensity) || has_other_dimmer(cell, channel))
        grid_cell_set_head(&grid, index, channel, cell.element, 1, cell.value);
    return moved || memcmp(&cell, &before, sizeof cell);
}

} // namespace

void grids_move_channels(int first, int new_first, int count)
{
    std::vector<uint32_t> moving;
    for (int i = 0; i < count; ++i) {
        moving.push_back(name_of(uint32_t(first + i)));
        names.erase(uint32_t(first + i));
    }
    for (int i = 0; i < count; ++i) {
        if (!moving[size_t(i)])
            continue;
        places[moving[size_t(i)]] = uint32_t(new_first + i);
        names[uint32_t(new_first + i)] = moving[size_t(i)];
    }
}

void grids_forget_channels(int first, int count)
{
    for (int channel = first; channel < first + count; ++channel) {
        if (const uint32_t name = name_of(uint32_t(channel)))
            places[name] = 0;
        names.erase(uint32_t(channel));
    }
}

void grid_mark_changed()
{
    numbers_changed = true;
    patch_changed = true;
}

void grids_note_dimmers()
{
    dimmers_changed = true;
}

void grids_note_group(int id)
{
    regrouped.insert(id);
}

static void follow_heads()
{
    for (Grid *grid : grid_table) {
        bool changed = false;
        for (int i = 0; grid && i < grid->width * grid->capacity; ++i)
            changed |= follow(*grid, i);
        if (changed)
            sync_grid_changed(grid);
    }
    places.clear();
    names.clear();
    numbers_changed = dimmers_changed = false;
}

void grids_follow_patch()
{
    if (!places.empty() || numbers_changed || dimmers_changed)
        follow_heads();
    for (int id : std::exchange(regrouped, {}))
        group_grid_build(id, GROUP_GRID_ADD_HEADS);
}
