// Groups that are made of what a grid holds.

#include <set>
#include <string>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/palettes/grids/grid_filling.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

namespace
{

constexpr int group_window = 5;

struct GridPlace {
    int column;
    int row;
};
using CellOrder = std::vector<GridPlace>;

// Gives the cells in the order they will be selected, down one column after the other. A grid 2
// wide and 3 high starts (0,0), (0,1), (0,2), (1,0).
CellOrder column_by_column(int width, int height)
{
    CellOrder cells;
    for (int column = 0; column < width; ++column)
        for (int row = 0; row < height; ++row)
            cells.push_back({column, row});
    return cells;
}

// Pairs columns from both sides inwards: width 5 gives columns 0 and 4, then 1 and 3, then 2, with
// left and right taking turns in each row.
CellOrder from_side_edges(int width, int height)
{
    CellOrder cells;
    for (int left = 0, right = width - 1; left <= right; ++left, --right)
        for (int row = 0; row < height; ++row) {
            cells.push_back({left, row});
            // With an odd width both indexes meet on the middle column, which must be listed once.
            if (left != right)
                cells.push_back({right, row});
        }
    return cells;
}

// A caller has to hand in the height as the width, or the swapped cells would lie outside a grid
// that isn't square.
CellOrder transposed(CellOrder cells)
{
    for (GridPlace &cell : cells)
        std::swap(cell.column, cell.row);
    return cells;
}

// The innermost ring may name a cell twice; selecting it again changes nothing.
CellOrder clockwise_spiral(int width, int height)
{
    CellOrder cells;
    for (int edge = 0, right = width - 1, bottom = height - 1; edge <= right && edge <= bottom;
         ++edge, --right, --bottom) {
        for (int column = edge; column <= right; ++column)
            cells.push_back({column, edge});
        for (int row = edge + 1; row <= bottom; ++row)
            cells.push_back({right, row});
        for (int column = right - 1; column >= edge; --column)
            cells.push_back({column, bottom});
        // Stops short of row edge, because the top row already gave that corner.
        for (int row = bottom - 1; row > edge; --row)
            cells.push_back({edge, row});
    }
    return cells;
}

// The order of the cells becomes the order of selection. The inner block ends the SelectionEdit
// before the group is recorded, and group_record gets only an id, so the selection has to be in
// place by then.
void record_cells(const Grid &grid, const char *order_name, const CellOrder &cells)
{
    {
        SelectionEdit edit;
        sel_clear_all();
        for (const GridPlace &cell : cells)
            grid_cell_select(&grid, cell.column, cell.row);
    }
    grid_group_record_named(("Grid" + std::to_string(grid.id) + " " + order_name).c_str());
}

// Recording a group can rebuild the grid of a group, so the work goes by a copy.
class GridSnapshot
{
public:
    explicit GridSnapshot(const Grid &source)
        : cells(source.cells, source.cells + grid_cells(&source).size()), grid(source)
    {
        // The copied struct still points to the source's cells, which a rebuild may replace; from
        // here on it reads its own.
        grid.cells = cells.data();
    }

private:
    std::vector<GridCell> cells;

public:
    Grid grid;
};

} // namespace

int grid_group_record_named(const char *name)
{
    int id = group_id_named(name);
    // A group that already has the name keeps its id. Otherwise the id after the highest is taken,
    // and only when the highest has reached GROUP_MAX is a free one looked for from 1 on.
    if (!id)
        id = group_highest_id() < GROUP_MAX ? group_highest_id() + 1 : group_next_free_id(1);
    if (!id)
        return 0;
    cmd_set_text(name);
    return group_record(id);
}

int grid_make_groups(const Grid *source)
{
    if (!source)
        return 0;
    const GridSnapshot snapshot(*source);
    const Grid &grid = snapshot.grid;
    record_cells(grid, "horiz", column_by_column(grid.width, grid.height));
    // For 3 wide and 2 high, column_by_column(2, 3) starts (0,0), (0,1), (0,2), which the swap
    // turns into the top row.
    record_cells(grid, "vert", transposed(column_by_column(grid.height, grid.width)));
    if (grid.width && grid.height > 1)
        record_cells(grid, "centre", clockwise_spiral(grid.width, grid.height));
    record_cells(grid, "h edges", from_side_edges(grid.width, grid.height));
    record_cells(grid, "v edges", transposed(from_side_edges(grid.height, grid.width)));
    host_refresh_window(group_window);
    cmd_report("Created grid groups", 0);
    return 1;
}

int grid_make_multi_head_groups(const Grid *source)
{
    if (!source)
        return 0;
    const GridSnapshot snapshot(*source);
    std::set<int> heads;
    std::set<std::string> names;
    for (const GridCell &cell : grid_cells(&snapshot.grid)) {
        const HeadRecord *record =
            grid_cell_holds_head(cell) ? head_patched_record(grid_cell_first_head(&cell)) : nullptr;
        const int first = record ? int(record->head_start) : 0;
        // The insert is tested last, so only first parts of patched multi-element heads enter the
        // set, and a head that fills several cells is recorded once.
        if (!record || !(record->chan_type & CHAN_MULTI_HEAD) || head_elements_start(first) != first ||
            !heads.insert(first).second)
            continue;
        // Heads of one name would record over one another's group.
        std::string name = head_table[first].name;
        // Half the length of the name field is kept, which leaves room for the head number that
        // tells the groups apart.
        if (!names.insert(name).second)
            name = name.substr(0, sizeof(Group::name) / 2) + " " + std::to_string(record->head_number);
        group_select_element_heads(first);
        grid_group_record_named(name.c_str());
    }
    sel_clear_all();
    host_refresh_window(group_window);
    cmd_report("Created multi head groups", 0);
    return 1;
}
