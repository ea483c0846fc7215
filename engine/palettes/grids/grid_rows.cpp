/*
 * Copies, resizes, joins and compacts grids, and puts finished ones into the grid table. Functions
 * that return a grid build a new one, or give null on failure, and leave the table as it is. The
 * caller holds the result until grid_store takes it over under the write lock of its id and frees
 * the grid that was there. grid_compact instead works in place on the grid it is given.
 */
#include "engine/palettes/grids/grid_rows.h"

#include <algorithm>
#include <vector>
#include <numeric>

#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/used_lines.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/undo.h"

void grid_copy_settings(const Grid *source, Grid *target)
{
    // The whole struct is copied, then the target gets its size and storage back. A new field of
    // Grid that owns memory must be kept here too, or both grids would point to the same block.
    const Grid own = *target;
    *target = *source;
    target->width = own.width;
    target->height = own.height;
    target->capacity = own.capacity;
    target->cells = own.cells;
    target->positions = own.positions;
}

bool grid_ensure_positions(Grid *grid)
{
    if (!grid->positions)
        grid->positions = alloc_grid_positions(uint32_t(grid_cells(grid).size()));
    return grid->positions;
}

// What lies inside both sizes keeps its column and row.
static Grid *copy_in_size(const Grid &grid, int width, int height)
{
    Grid *copy = alloc_grid(grid.id, uint32_t(width), uint32_t(height), uint32_t(height));
    if (!copy || (grid.positions && !grid_ensure_positions(copy))) {
        free_grid(copy);
        return nullptr;
    }
    grid_copy_settings(&grid, copy);
    const int columns = std::min<int>(width, grid.width);
    for (int row = 0; row < std::min<int>(height, grid.height); ++row) {
        // Rows are copied one by one because their start depends on the width: from 4 to 6 wide,
        // row 1 moves from index 4 to 6.
        std::copy_n(grid.cells + row * grid.width, columns, copy->cells + row * width);
        if (grid.positions)
            std::copy_n(grid.positions + row * grid.width, columns, copy->positions + row * width);
    }
    return copy;
}

Grid *grid_copy(const Grid *grid)
{
    return grid ? copy_in_size(*grid, grid->width, grid->height) : nullptr;
}

Grid *grid_resized(int id, int width, int height)
{
    if (!grid_id_valid(id) || !grid_size_valid(width, height))
        return nullptr;
    Grid *grid = grid_table[id] ? copy_in_size(*grid_table[id], width, height)
                                : alloc_grid(id, uint32_t(width), uint32_t(height), uint32_t(height));
    if (grid)
        grid->flags &= ~GRID_AUTOMATIC;
    return grid;
}

Grid *grid_emptied(int id, int width, int height)
{
    Grid *grid = grid_resized(id, width, height);
    // Settings and positions of the old grid survive; only the cells are cleared.
    if (grid)
        std::ranges::fill(grid_cells(grid), GridCell());
    return grid;
}

Grid *grid_join(const Grid *upper, const Grid *lower)
{
    if (!upper || !lower)
        return nullptr;
    const uint32_t width = std::max(upper->width, lower->width);
    const uint32_t height = uint32_t(upper->height) + lower->height;
    // 4 by 2 above 6 by 3 gives 6 by 5. The id comes from the upper grid; settings and positions
    // are not taken over from either.
    Grid *grid = grid_size_valid(width, height) ? alloc_grid(upper->id, width, height, height) : nullptr;
    if (!grid)
        return nullptr;
    GridCell *row = grid->cells;
    for (const Grid *part : {upper, lower})
        for (int i = 0; i < part->height; ++i, row += grid->width)
            std::copy_n(part->cells + i * part->width, part->width, row);
    return grid;
}

static void fill_gaps(std::vector<int> &lines)
{
    if (lines.empty())
        return;
    lines.resize(size_t(lines.back() + 1 - lines.front()));
    std::iota(lines.begin(), lines.end(), lines.front());
}

int grid_compact(Grid *grid, int mode)
{
    if (!grid || !grid->height)
        return 0;
    auto [rows, columns] = UsedLines(grid->width, grid->height, [&](int column, int row) {
        return (grid->cells[row * grid->width + column].flags & CELL_USED) != 0;
    });
    if (mode == COMPACT_TO_RECTANGLE) {
        fill_gaps(rows);
        fill_gaps(columns);
    }
    // As many used lines as the grid has means that there is nothing to cut, and 0 tells the
    // caller so.
    if (int(rows.size()) == grid->height && int(columns.size()) == grid->width)
        return 0;

    // Cells only move towards the start.
    GridCell *next = grid->cells;
    // In a grid 4 wide, rows 0 and 2 with columns 1 and 3 move cells 1, 3, 9 and 11 to 0 to 3. The
    // old width has to stay until the fill below is done, as both count with it.
    for (int row : rows)
        for (int column : columns)
            *next++ = grid->cells[row * grid->width + column];
    std::fill(next, grid->cells + grid->width * grid->capacity, GridCell());
    grid->width = uint16_t(columns.size());
    grid->height = uint16_t(rows.size());
    if (mode != COMPACT_TO_RECTANGLE)
        grid->capacity = grid->height;
    return 1;
}

void grid_store(int id, Grid *grid)
{
    // Pointers to the old grid end here, so the grid handed in must not be the one already stored.
    QWriteLocker lock(&grid_locks[id]);
    free_grid(grid_table[id]);
    grid_table[id] = grid;
}

void grid_store_from_file(Grid *grid)
{
    grid_store(grid->id, grid);
    show_mark_changed();
    sync_grid_changed(grid);
    undo_close_step();
}
