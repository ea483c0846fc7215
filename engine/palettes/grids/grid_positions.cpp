// The positions of a grid's cells, and sorting the cells by them.

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <vector>

#include "engine/palettes/grids/grid_editing.h"
#include "engine/palettes/grids/grid_rows.h"
#include "engine/show/palettes/grids.h"

namespace
{

enum AreaSide { AREA_X0, AREA_Y0, AREA_X1, AREA_Y1 };

bool all_finite(std::initializer_list<float> values)
{
    return std::all_of(values.begin(), values.end(), [](float value) { return std::isfinite(value); });
}

// The corner of a cell when the cells divide the area evenly.
GridPos corner_of(const Grid &grid, int cell)
{
    // With an area from 0 to 1 in a grid 4 wide and 2 high, cell 5 is column 1, row 1 and gets the
    // corner 0.25, 0.5.
    const float *area = grid.area;
    return {0, area[AREA_X0] + float(cell % grid.width) * (area[AREA_X1] - area[AREA_X0]) / grid.width,
            area[AREA_Y0] + float(cell / grid.width) * (area[AREA_Y1] - area[AREA_Y0]) / grid.height, 0, 0};
}

} // namespace

int grid_set_area(int id, float x0, float y0, float x1, float y1)
{
    Grid *grid = grid_by_id(id);
    // The checks come before the write, so a refused call leaves the area as it was. The cells
    // keep their positions until grid_spread_positions is called.
    if (!grid || !all_finite({x0, y0, x1, y1}) || !grid_ensure_positions(grid))
        return 0;
    std::ranges::copy(std::initializer_list<float>{x0, y0, x1, y1}, grid->area);
    return 1;
}

int grid_area_from_positions(int id)
{
    Grid *grid = grid_by_id(id);
    if (!grid)
        return 0;
    float *area = grid->area;
    // Starting from 0 keeps the origin inside the area: x from 2 to 5 gives 0 to 5. Without
    // positions the area stays all 0.
    std::ranges::fill(grid->area, 0);
    for (size_t i = 0; grid->positions && i < grid_cells(grid).size(); ++i) {
        const GridPos &position = grid->positions[i];
        area[AREA_X0] = std::min(area[AREA_X0], position.x);
        area[AREA_Y0] = std::min(area[AREA_Y0], position.y);
        area[AREA_X1] = std::max(area[AREA_X1], position.x);
        area[AREA_Y1] = std::max(area[AREA_Y1], position.y);
    }
    return 1;
}

int grid_set_position(int id, int cell, float x, float y, float size, float rotation)
{
    Grid *grid = grid_by_id(id);
    // The cast turns a negative cell into a huge number, so one comparison refuses both ends.
    if (!grid || size_t(cell) >= grid_cells(grid).size() || !all_finite({x, y, size, rotation}) ||
        !grid_ensure_positions(grid))
        return 0;
    grid->positions[cell] = {0, x, y, size, rotation};
    return 1;
}

int grid_spread_positions(int id)
{
    Grid *grid = grid_by_id(id);
    if (!grid || grid_cells(grid).empty() || !grid_ensure_positions(grid))
        return 0;
    // An area of zeros would put all cells on one point, so a unit square takes its place. Below
    // only x and y are replaced; size and rotation stay.
    if (std::ranges::all_of(grid->area, [](float side) { return side == 0; }))
        grid->area[AREA_X1] = grid->area[AREA_Y1] = 1;
    for (int i = 0; i < int(grid_cells(grid).size()); ++i) {
        const GridPos corner = corner_of(*grid, i);
        grid->positions[i].x = corner.x;
        grid->positions[i].y = corner.y;
    }
    return 1;
}

// ---- Sorting ----

namespace
{

struct PlacedCell {
    GridCell cell;
    GridPos position;
};

// A position that is no number has no order: then the cells are not sortable.
std::vector<PlacedCell> cells_in_reading_order(const Grid &grid, bool *sortable)
{
    // Empty cells are left out, so a position that is no number on one of them doesn't prevent the
    // sorting.
    std::vector<PlacedCell> cells;
    for (size_t i = 0; i < grid_cells(&grid).size(); ++i)
        if (grid.cells[i].value)
            cells.push_back({grid.cells[i], grid.positions[i]});
    *sortable = std::ranges::all_of(cells, [](const PlacedCell &c) {
        return all_finite({c.position.x, c.position.y});
    });
    if (!*sortable)
        return {};
    // Compares y first, then x. Cells at the same position keep their order in the grid.
    std::ranges::stable_sort(cells, {},
                             [](const PlacedCell &c) { return std::pair(c.position.y, c.position.x); });
    return cells;
}

// Both cursors only move forward, so placing all cells costs one pass.
class CellFitter
{
public:
    explicit CellFitter(const Grid &grid) : grid(grid), total(grid.width * grid.height) {}

    int first_empty()
    {
        // Needs no bound: the grid was emptied and gets back no more filled cells than it had, so
        // one is free each time this is asked.
        while (grid.cells[empty].value)
            ++empty;
        return empty;
    }

    int at_or_beyond(const GridPos &position)
    {
        // Relies on cells arriving in reading order, as passed corners aren't tried again. With
        // corners at 0, 0.25, 0.5 and 0.75, an x of 0.3 goes to the one at 0.5. When no corner is
        // left, the first empty cell is taken.
        for (; cursor < total; ++cursor) {
            const GridPos corner = corner_of(grid, cursor);
            if (!grid.cells[cursor].value && position.x <= corner.x && position.y <= corner.y)
                return cursor;
        }
        return first_empty();
    }

private:
    const Grid &grid;
    const int total;
    int cursor = 0;
    int empty = 0;
};

} // namespace

int grid_sort_by_position(int id, int fit)
{
    constexpr size_t most_sortable_cells = 204800;
    Grid *grid = grid_by_id(id);
    if (!grid || !grid->positions || grid_cells(grid).empty() ||
        grid_cells(grid).size() > most_sortable_cells)
        return 0;
    bool sortable = false;
    // Cells and positions are copied out because both arrays are emptied below. A refusal here
    // still leaves the grid unchanged.
    const std::vector<PlacedCell> cells = cells_in_reading_order(*grid, &sortable);
    if (!sortable)
        return 0;
    // An area without extent would give every cell the same corner. It has to be measured now,
    // before the positions are cleared.
    if (fit && grid->area[AREA_X0] == grid->area[AREA_X1] && grid->area[AREA_Y0] == grid->area[AREA_Y1])
        grid_area_from_positions(id);

    // Held until the return, so that whoever takes this lock sees neither emptied nor half-sorted
    // cells.
    QWriteLocker lock(&grid_locks[id]);
    std::ranges::fill(grid_cells(grid), GridCell());
    std::fill_n(grid->positions, grid_cells(grid).size(), GridPos());
    CellFitter fitter(*grid);
    for (const PlacedCell &placed : cells) {
        const int index = fit ? fitter.at_or_beyond(placed.position) : fitter.first_empty();
        grid->cells[index] = placed.cell;
        grid->positions[index] = placed.position;
    }
    grid->change_flags |= GRID_CELLS_CHANGED;
    return 1;
}
