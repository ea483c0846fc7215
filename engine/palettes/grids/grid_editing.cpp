/*
 * Changes whole grids in the table by their id. Where a grid gets a new record or a new slot,
 * replace_and_announce gives it its id, refreshes it, stores it and then tells the other consoles.
 * Changes inside a record that stays in place are made under the write lock of its slot. Only
 * grid_resize closes an undo step here.
 */
#include "engine/palettes/grids/grid_editing.h"

#include <algorithm>
#include <utility>

#include "engine/palettes/grids/grid_rows.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/palettes/grids.h"

// The new grid goes on counting the changes of the grid that it replaces.
static void replace_and_announce(int id, Grid *grid)
{
    grid->id = uint16_t(id);
    // This must come before grid_store, which puts the new grid in the old one's place.
    if (const Grid *old = grid_table[id]) {
        grid->change_count = old->change_count;
        grid->sync_state = old->sync_state;
    }
    grid_refresh(grid);
    grid_store(id, grid);
    sync_grid_changed(grid);
}

int grid_resize(int id, int width, int height)
{
    if (!grid_id_valid(id))
        return 0;
    if (width || height) {
        Grid *grid = grid_resized(id, width, height);
        if (!grid)
            return 0;
        replace_and_announce(id, grid);
    } else {
        grid_delete(id);
    }
    undo_close_step();
    return 1;
}

int grid_delete(int id)
{
    if (Grid *grid = grid_by_id(id)) {
        sync_grid_removed(grid);
        grid_store(id, nullptr);
    }
    return grid_id_valid(id);
}

int grid_copy_to(int from, int to)
{
    const Grid *source = grid_by_id(from);
    Grid *copy = source && grid_id_valid(to) ? grid_copy(source) : nullptr;
    if (copy)
        replace_and_announce(to, copy);
    return copy != nullptr;
}

int grid_move(int from, int to)
{
    Grid *grid = grid_by_id(from);
    if (!grid || !grid_id_valid(to) || from == to)
        return 0;
    // Announced while the record still has its old id, since replace_and_announce overwrites that.
    // Below, only the table entry is emptied; the record itself lives on in the new slot.
    sync_grid_removed(grid);
    {
        QWriteLocker lock(&grid_locks[from]);
        grid_table[from] = nullptr;
    }
    replace_and_announce(to, grid);
    return 1;
}

int grid_compact_and_sync(int id, int mode)
{
    Grid *grid = grid_by_id(id);
    if (!grid)
        return 0;
    QWriteLocker lock(&grid_locks[id]);
    const int changed = grid_compact(grid, mode);
    lock.unlock();
    grid_refresh(grid);
    sync_grid_changed(grid);
    return changed;
}

int grid_reserve_cells(int id, int extra)
{
    Grid *grid = grid_by_id(id);
    if (!grid || !grid->width || extra < 0)
        return 0;
    // Rounds up to whole rows: width 10, height 4 and 11 extra cells give 4 + 20 / 10 = 6. With no
    // extra cells the reserve rows go. The sum is 64 bits wide, so a large request can't overflow
    // before the size check.
    const int64_t rows = grid->height + (int64_t(extra) + grid->width - 1) / grid->width;
    if (rows == grid->capacity)
        return 1;
    GridCell *cells =
        grid_size_valid(grid->width, rows) ? alloc_grid_cells(uint32_t(grid->width * rows)) : nullptr;
    if (!cells)
        return 0;
    std::ranges::copy(grid_cells(grid), cells);
    QWriteLocker lock(&grid_locks[id]);
    free_grid_cells(std::exchange(grid->cells, cells));
    grid->capacity = uint16_t(rows);
    return 1;
}
