#include "engine/palettes/grids/grid_rows.h"

#include <algorithm>
#include <vector>

#include "engine/foundation/tables/show_tables.h"
#include "engine/palettes/grids/grids.h"

// What a new record has of its own; everything else can be copied.
static void copy_header(const Grid &grid, Grid &copy)
{
    const Grid own = copy;
    copy = grid;
    copy.width = own.width;
    copy.height = own.height;
    copy.capacity = own.capacity;
    copy.cells = own.cells;
    copy.positions = nullptr;
}

Grid *grid_copy(const Grid *grid)
{
    Grid *copy = alloc_grid(grid->id, grid->width, grid->height, grid->height);
    if (!copy)
        return nullptr;
    copy_header(*grid, *copy);
    const int cells = grid->width * grid->height;
    std::copy_n(grid->cells, cells, copy->cells);
    if (grid->positions) {
        copy->positions = alloc_grid_positions(uint32_t(cells));
        if (!copy->positions) {
            free_grid(copy);
            return nullptr;
        }
        std::copy_n(grid->positions, cells, copy->positions);
    }
    return copy;
}

Grid *grid_join(const Grid *upper, const Grid *lower)
{
    const uint32_t height = uint32_t(upper->height) + lower->height;
    Grid *grid = alloc_grid(upper->id, std::max(upper->width, lower->width), height, height);
    if (!grid)
        return nullptr;
    GridCell *row = grid->cells;
    for (const Grid *part : {upper, lower})
        for (int i = 0; i < part->height; ++i, row += grid->width)
            std::copy_n(part->cells + i * part->width, part->width, row);
    return grid;
}

int grid_compact(Grid *grid)
{
    const auto used = [&](int column, int row) {
        return (grid->cells[row * grid->width + column].flags & CELL_USED) != 0;
    };
    std::vector<int> rows;
    std::vector<int> columns;
    for (int row = 0; row < grid->height; ++row)
        for (int column = 0; column < grid->width; ++column)
            if (used(column, row)) {
                rows.push_back(row);
                break;
            }
    for (int column = 0; column < grid->width; ++column)
        if (std::any_of(rows.begin(), rows.end(), [&](int row) { return used(column, row); }))
            columns.push_back(column);
    if (int(rows.size()) == grid->height && int(columns.size()) == grid->width)
        return 0;

    // Cells only move towards the start.
    GridCell *next = grid->cells;
    for (int row : rows)
        for (int column : columns)
            *next++ = grid->cells[row * grid->width + column];
    grid->width = uint16_t(columns.size());
    grid->height = grid->capacity = uint16_t(rows.size());
    return 1;
}

void grid_store(int id, Grid *grid)
{
    QWriteLocker lock(&grid_locks[id]);
    free_grid(grid_table[id]);
    grid_table[id] = grid;
}
