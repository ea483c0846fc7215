// Default layouts of the heads: in rows, or as a grid lays them out.

#include "engine/show/edits/show_state.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/placement.h"
#include "engine/show/palettes/grids.h"

#include <algorithm>
#include <tuple>
#include <vector>

// Any other order value sorts by head number.
enum HeadRowOrder { ROWS_BY_CHANNEL = 1, ROWS_BY_PERSONALITY = 2 };

// Ten columns, one unit apart, run from -4.5 to 4.5 and so lie evenly about x = 0.
constexpr float row_start = -4.5f;
constexpr int row_length = 10;

// The second part decides between heads whose first part is equal, such as those of one
// personality.
static std::tuple<uint32_t, uint32_t> row_key(const StageItem *item, int order)
{
    switch (order) {
    case ROWS_BY_CHANNEL:
        return {item->head_index, 0};
    case ROWS_BY_PERSONALITY:
        return {item->personality_id, item->head_index};
    default:
        return {item->head_number, item->head_index};
    }
}

int items_arrange_heads(int order)
{
    std::vector<StageItem *> heads;
    for (StageItem *item = stage_items; item; item = item->next)
        if (item->kind == ITEM_HEAD)
            heads.push_back(item);
    if (heads.empty())
        return 0;
    // Heads with equal keys keep their order in the item list, so arranging again gives the same
    // picture.
    std::stable_sort(heads.begin(), heads.end(), [=](const StageItem *a, const StageItem *b) {
        return row_key(a, order) < row_key(b, order);
    });

    int column = 0, row = 0;
    for (size_t i = 0; i < heads.size(); ++i, ++column) {
        // By personality, a row lasts as long as the personality does and may exceed row_length;
        // testing i first keeps heads[i - 1] valid. Otherwise the eleventh head finds column at 10
        // and opens row 1, at z = -1.
        const bool row_ends = order == ROWS_BY_PERSONALITY
                                  ? i && heads[i]->personality_id != heads[i - 1]->personality_id
                                  : column == row_length;
        if (row_ends) {
            column = 0;
            ++row;
        }
        StageItem *head = heads[i];
        head->pitch = head->yaw = head->roll = 0;
        head->x = row_start + float(column);
        head->y = 5;
        head->z = float(-row);
    }
    engine_refresh_flags |= REFRESH_MOVED;
    return 1;
}

// The item of the head that a cell shows, made when it is missing.
static StageItem *item_of_cell(const GridCell &cell)
{
    // The cell's value is tried as a head number first; the channels are consulted only when no
    // item has that number.
    if (StageItem *item = item_find_for_head_number(cell.value))
        return item;
    for (uint32_t channel : {cell.red, cell.green, cell.blue, cell.intensity}) {
        // The first channel that is set decides. If it leads to no head, the search ends there
        // without trying the others.
        if (!channel)
            continue;
        const int start = chan_valid(channel) ? head_start_index(int(channel)) : 0;
        if (!start)
            return nullptr;
        StageItem *item = item_find_for_head(uint32_t(start));
        return item ? item : item_find(item_add_for_head(uint32_t(start)));
    }
    return nullptr;
}

// A layout outside these values gets a horizontal plane at height 15, the default of
// place_on_wall.
enum GridWall { WALL_BACK = 1, WALL_LEFT = 2, WALL_RIGHT = 3, FLOOR = 4 };

// `across` and `down` are measured from the middle of the grid, `up` is the height on a wall.
static void place_on_wall(StageItem *item, int wall, float across, float down, float up)
{
    struct Place {
        float x, y, z, pitch, yaw, roll;
    } place;
    // On the side walls `across` runs along z and x stays fixed; on the floor and in the default
    // plane, `down` becomes z and `up` is not used.
    switch (wall) {
    case WALL_BACK:
        place = {across, up, -9, 270, 0, 0};
        break;
    case WALL_LEFT:
        place = {-8, up, across, 90, 270, 0};
        break;
    case WALL_RIGHT:
        place = {8, up, across, 90, 90, 0};
        break;
    case FLOOR:
        place = {across, 0, down, 0, 0, 180};
        break;
    default:
        place = {across, 15, down, 0, 0, 0};
        break;
    }
    item->x = place.x;
    item->y = place.y;
    item->z = place.z;
    item->pitch = place.pitch;
    item->yaw = place.yaw;
    item->roll = place.roll;
}

int items_arrange_grid(int grid_id, int layout, float spacing_x, float spacing_y)
{
    const Grid *grid = grid_id >= 0 && grid_id <= GRID_MAX ? grid_table[grid_id] : nullptr;
    if (!grid || !grid->width || !grid->height)
        return 0;
    const int columns = grid->width, rows = grid->height;
    // A spacing of 0 spreads the grid over 20 units across and 10 down: 8 columns then stand 2.5
    // apart, as do 4 rows.
    if (spacing_x == 0)
        spacing_x = 20.0f / float(columns);
    if (spacing_y == 0)
        spacing_y = 10.0f / float(rows);

    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const GridCell &cell = grid->cells[row * columns + column];
            // Only used cells with a value and none of the CELL_KINDS bits stand for a head.
            if (!(cell.flags & CELL_USED) || (cell.flags & CELL_KINDS) || !cell.value)
                continue;
            // Row 0 hangs highest: with a row spacing of 2.5, the heights go 20, 17.5, 15 and so
            // on.
            if (StageItem *item = item_of_cell(cell))
                place_on_wall(item, layout, float(column) * spacing_x - float(columns) * spacing_x / 2,
                              float(row) * spacing_y - float(rows) * spacing_y / 2,
                              20 - float(row) * spacing_y);
        }
    engine_refresh_flags |= REFRESH_MOVED;
    return 1;
}
