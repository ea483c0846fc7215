// Every group has a grid of its own, which follows its heads. Once somebody has moved its cells, only heads
// that come or go change it.

#include <QScopedValueRollback>
#include <algorithm>
#include <cstring>
#include <vector>

#include "engine/show/edits/sync.h"
#include "engine/palettes/grids/grid_layout.h"
#include "engine/palettes/grids/grid_rows.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/heads/heads.h"
#include "engine/foundation/host/host.h"

namespace
{

// Subtracting the channel's head_offset leads back to the channel that stands for the head:
// channel 105 with an offset of 5 gives head 100. 0 means that the cell leads to no channel.
uint32_t head_of_cell(const GridCell &cell)
{
    const int channel = grid_cell_first_head(&cell);
    return channel ? uint32_t(channel) - head_table[channel].head_offset : 0;
}

struct CellCounts {
    int left = 0; // cells that hold a head of the group
    int dropped = 0;
};

// Clears cells of `grid` in place. Cells without a head go only with `other_kinds_too`, and they
// enter neither count.
CellCounts drop_strangers(Grid &grid, const Group &group, bool other_kinds_too)
{
    // The heads have to be sorted for the binary search below.
    const std::vector<uint32_t> heads = group_sorted_heads(group);
    CellCounts cells;
    for (int i = 0; i < grid.width * grid.height; ++i) {
        const GridCell &cell = grid.cells[i];
        if (!grid_cell_holds_head(cell)) {
            if ((cell.flags & CELL_USED) && other_kinds_too)
                grid_clear_cell(&grid, i);
            continue;
        }
        const uint32_t head = head_of_cell(cell);
        if (head && std::binary_search(heads.begin(), heads.end(), head))
            ++cells.left;
        else
            cells.dropped += grid_clear_cell(&grid, i);
    }
    return cells;
}

// Gives a new grid cut from a copy, so the source's grid stays as it is. Null when the group isn't
// derived, its source or the source's grid is missing, or the copy fails.
Grid *part_of_source_grid(const Group &group)
{
    const Group *source = group.flags & GROUP_DERIVED ? group_by_id(group.source_group) : nullptr;
    const Grid *source_grid = source ? grid_table[USER_GRIDS + source->id] : nullptr;
    Grid *grid = source_grid ? grid_copy(source_grid) : nullptr;
    if (grid) {
        drop_strangers(*grid, group, true);
        grid_compact(grid, COMPACT_EMPTY_LINES);
    }
    return grid;
}

// An old grid hands on its flags. Its width and height survive only a rebuild of a grid whose
// cells were moved; otherwise 0 by 0 leaves the size to the builder.
Grid *own_layout(const Group &group, const Grid *old, int mode)
{
    const bool has_elements = group.element_selection_count || group.element_count;
    const uint32_t flags = old            ? old->flags
                           : has_elements ? uint32_t(GRID_NEW) | GRID_ELEMENTS
                                          : uint32_t(GRID_NEW);
    const bool keep_size = old && mode == GROUP_GRID_REBUILD && !(old->flags & GRID_AUTOMATIC);
    return grid_build_from_heads(&group, keep_size ? old->width : 0, keep_size ? old->height : 0, flags, old);
}

// The byte count comes from `a` alone, so the sizes have to be compared before the cells.
bool same_layout(const Grid &a, const Grid &b)
{
    return a.flags == b.flags && a.width == b.width && a.height == b.height &&
           !memcmp(a.cells, b.cells, grid_cells(&a).size_bytes());
}

// A slave's master makes the same grid of the group itself.
void tell_grid(Grid *grid)
{
    if (!is_slave)
        sync_grid_changed(grid);
}

// `id` is the index in grid_table, with USER_GRIDS already added. What is needed of the old grid
// is read before grid_store fills its slot.
void replace_grid(int id, Grid *grid)
{
    const Grid *old = grid_table[id];
    const bool changed = !old || !same_layout(*old, *grid);
    if (old)
        grid->change_count = old->change_count;
    grid_store(id, grid);
    if (changed)
        tell_grid(grid);
}

} // namespace

// Lays out the missing heads as a small grid and joins it to the present one, whose cells keep
// their arrangement. Gives 0, with the old grid still in place, when nothing is missing or a step
// fails.
int group_grid_add_new_heads(int id)
{
    const Group *group = group_by_id(id);
    const Grid *grid = group ? grid_table[USER_GRIDS + id] : nullptr;
    if (!grid)
        return 0;
    std::vector<uint32_t> missing = grid_lacking_heads(grid, group_heads(group));
    if (missing.empty())
        return 0;

    // The copy borrows the buffer of `missing`, which therefore has to outlive the build and stay
    // unchanged until then.
    Group rest = *group;
    rest.heads = missing.data();
    rest.head_count = uint32_t(missing.size());
    Grid *lower = grid_build_from_heads(&rest, 0, 0, grid->flags, grid);
    Grid *joined = lower ? grid_join(grid, lower) : nullptr;
    free_grid(lower);
    if (!joined)
        return 0;
    grid_copy_settings(grid, joined);
    grid_refresh(joined);
    replace_grid(USER_GRIDS + id, joined);
    return 1;
}

// 1 means that a new grid was stored. 0 can still mean a change, since strangers may have been
// cleared from the old grid.
int group_grid_build(int id, int mode)
{
    const Group *group = group_by_id(id);
    if (!group)
        return 0;
    Grid *old = grid_table[USER_GRIDS + id];
    if (old && mode != GROUP_GRID_REBUILD) {
        const CellCounts cells = drop_strangers(*old, *group, false);
        if (cells.dropped)
            tell_grid(old);
        // With no head left there is no arrangement to protect, so the grid counts as automatic
        // again and is built anew below.
        if (!cells.left)
            old->flags |= GRID_AUTOMATIC;
        else if (!(old->flags & GRID_AUTOMATIC))
            return mode == GROUP_GRID_ADD_HEADS ? group_grid_add_new_heads(id) : 0;
    }
    Grid *grid = part_of_source_grid(*group);
    if (!grid)
        grid = own_layout(*group, old, mode);
    if (!grid)
        return 0;
    // group_grids_propagate finds the group through this id, so it has to match the slot.
    grid->id = uint16_t(USER_GRIDS + id);
    grid->flags |= GRID_AUTOMATIC;
    grid_refresh(grid);
    replace_grid(USER_GRIDS + id, grid);
    return 1;
}

void group_grids_build_all(int rebuild)
{
    constexpr int groups_with_grids = 99;
    // Grids that are made after a show was read aren't sent to other consoles.
    const QScopedValueRollback untold(sync_applying, sync_applying || !rebuild);
    for (int id = 1; id <= groups_with_grids; ++id)
        if (group_table[id] && (rebuild || !grid_table[USER_GRIDS + id]))
            group_grid_build(id, GROUP_GRID_BUILD);
}

void group_grids_propagate()
{
    bool any = false;
    for (Grid *const &slot : grid_table) {
        if (!slot || !(slot->change_flags & GRID_CELLS_CHANGED))
            continue;
        // The flag goes before the derived groups are rebuilt, so a mark that is set meanwhile
        // isn't lost.
        slot->change_flags &= ~GRID_CELLS_CHANGED;
        any = true;
        const Group *source = group_by_id(slot->id - USER_GRIDS);
        // A grid whose id leads to no group gets an empty span: nothing is rebuilt for it, but the
        // selection is still refreshed. REBUILD also replaces derived grids whose cells were
        // moved.
        for (const Group *group : source ? std::span<Group *>(group_table) : std::span<Group *>())
            if (group && (group->flags & GROUP_DERIVED) && group->source_group == source->id)
                group_grid_build(group->id, GROUP_GRID_REBUILD);
    }
    if (any)
        host_selection_refresh();
}
