// The table of grids, and how their records are made and freed.
#include "engine/foundation/tables/block.h"
#include "engine/show/palettes/grids.h"

// Indexed by grid id, with null where there is no grid.
Grid *grid_table[GRID_MAX + 1];
QReadWriteLock grid_locks[GRID_MAX + 1];

Grid *alloc_grid(int id, uint32_t width, uint32_t height, uint32_t rows)
{
    // The record keeps its sizes in 16 bits, so larger ones are refused before they could be cut.
    if (width > UINT16_MAX || height > UINT16_MAX || rows > UINT16_MAX)
        return nullptr;
    auto *grid = new_record<Grid>("grid");
    if (!grid)
        return nullptr;
    // Room for all `rows`, which become the capacity. The height may be less, and the grid can use
    // further rows without new cells.
    grid->cells = alloc_grid_cells(width * rows);
    if (!grid->cells) {
        free(grid);
        return nullptr;
    }
    grid->flags = GRID_NEW;
    grid->id = uint16_t(id);
    grid->width = uint16_t(width);
    grid->height = uint16_t(height);
    grid->capacity = uint16_t(rows);
    grid->change_count = 1;
    return grid;
}

// Frees the cells and positions too. The entry in grid_table is not reset here.
void free_grid(Grid *grid)
{
    if (!grid)
        return;
    free_grid_cells(grid->cells);
    free_grid_positions(grid->positions);
    free(grid);
}

GridCell *alloc_grid_cells(uint32_t count)
{
    return new_array<GridCell>(count, "grid");
}

void free_grid_cells(GridCell *cells)
{
    free(cells);
}

GridPos *alloc_grid_positions(uint32_t count)
{
    return new_array<GridPos>(count, "grid pos");
}

void free_grid_positions(GridPos *positions)
{
    free(positions);
}
