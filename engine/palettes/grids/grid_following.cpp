// A cell keeps the channels and the number of its head. Both follow when heads move, go or are numbered anew:
// the edits only note what happened, and the rebuild of the patch brings all grids up to date at once.

#include <set>
#include <unordered_map>
#include <utility>

#include "engine/comms/sync.h"
#include "engine/palettes/grids/grids.h"
#include "engine/patch/head_records.h"
#include "engine/patch/patching.h"

namespace
{

// Between the channels as the grids name them and where they are now. The second one, 0, has gone.
std::unordered_map<uint32_t, uint32_t> places, names;
bool numbers_changed;
std::set<int> regrouped; // groups that heads joined or left

// 0: the grids don't know what stands there.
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

// True when the cell isn't what it was.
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
    if (moved && !cell.intensity) // its virtual dimmer went
        grid_cell_set_head(&grid, index, channel, cell.element, 1, cell.value);
    return std::exchange(cell.value, head_table[channel].head_number) != cell.value || moved;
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
    numbers_changed = false;
}

void grids_follow_patch()
{
    if (!places.empty() || numbers_changed)
        follow_heads();
    for (int id : std::exchange(regrouped, {}))
        group_grid_build(id, GROUP_GRID_ADD_HEADS);
}
