#pragma once
// Grids: heads and elements laid out in rows and columns.

#include <QReadWriteLock>
#include <cstdint>
#include <vector>
#include <span>
#include <unordered_set>

struct Personality;

constexpr int GRID_MAX = 5100; // 1 to 100 user grids, 100 + g the grid of group g
constexpr int USER_GRIDS = 100;
constexpr int GRID_MAX_WIDTH = 1024;    // columns of automatic grids
constexpr int GRID_MAX_CELLS = 1 << 21; // enough for a cell for each pixel of an HD picture

enum GridCellFlag : uint32_t {
    CELL_USED = 0x1,
    CELL_RGB = 0x2,
    CELL_WHEEL = 0x4,
    CELL_INTENSITY_FROM_NUMBER = 0x8,
    CELL_SPREAD = 0x20,
    CELL_ELEMENT = 0x40,
    CELL_GROUP = 0x80,
    CELL_KINDS = 0x780, // cells that hold no head
    CELL_ELEMENT_SELECTION = 0x800,
    CELL_WHOLE_HEAD = 0x1000,
};

struct GridCell {
    uint32_t value; // head number, group id or the number of another object
    uint32_t red;   // channels from here on, 0 = none
    uint32_t green;
    uint32_t blue;
    uint32_t amber;
    uint32_t white;
    uint32_t uv;
    uint32_t spare;
    uint32_t intensity;
    uint32_t flags;
    uint16_t rotation; // degrees
    uint16_t element;  // 0 = the whole head
};
static_assert(sizeof(GridCell) == 44);

struct GridPos {
    uint32_t reserved;
    float x;
    float y;
    float size;
    float rotation; // degrees
};

enum GridFlag : uint32_t {
    GRID_OF_GROUPS = 0x1,
    GRID_ELEMENTS = 0x2,
    GRID_AUTOMATIC = 0x40,
    GRID_CSV_ELEMENTS = 0x20000,
    GRID_MAPPER_POSITIONS = 0x40000,
    GRID_NEW = 0x9000,
};

constexpr uint32_t GRID_CELLS_CHANGED = 0x1; // in Grid::change_flags

struct Grid {
    uint32_t flags;
    uint16_t id;
    uint16_t width;
    uint16_t height;
    uint16_t settings[2];
    uint16_t matrix_width;
    uint16_t matrix_height;
    float area[4];   // x0, y0, x1, y1
    GridCell *cells; // row by row
    GridPos *positions;
    uint32_t stored_value;
    uint32_t change_count;
    uint32_t sync_state;
    char name[16];
    char media_file[200];
    uint16_t media_setting;
    float media_values[8]; // 0, 0, then ones
    uint32_t change_flags; // 0x1 cells changed, 0x20000 has a media file
    uint16_t capacity;     // rows allocated
};

extern Grid *grid_table[GRID_MAX + 1];
extern QReadWriteLock grid_locks[GRID_MAX + 1]; // taken for writing while a slot's record is swapped

Grid *alloc_grid(int id, uint32_t width, uint32_t height, uint32_t rows);
void free_grid(Grid *grid);
GridCell *alloc_grid_cells(uint32_t count);
void free_grid_cells(GridCell *cells);
GridPos *alloc_grid_positions(uint32_t count);
void free_grid_positions(GridPos *positions);

// Readers on other threads take the slot's lock for reading.

constexpr bool grid_id_valid(int id)
{
    return id >= 1 && id <= GRID_MAX;
}

inline Grid *grid_by_id(int id)
{
    return grid_id_valid(id) ? grid_table[id] : nullptr;
}

constexpr bool grid_size_valid(int64_t width, int64_t height)
{
    return width >= 1 && height >= 1 && width <= UINT16_MAX && height <= UINT16_MAX &&
           width * height <= GRID_MAX_CELLS;
}

// Both functions tell other consoles. grid_editing.h has more edits of grids.
int grid_copy_to(int from, int to);
int grid_delete(int id);

// ---- Cells, by their index: row * width + column ----

inline std::span<GridCell> grid_cells(const Grid *grid)
{
    return {grid->cells, size_t(grid->width) * grid->height};
}

inline bool grid_cell_holds_head(const GridCell &cell)
{
    return (cell.flags & (CELL_USED | CELL_KINDS)) == CELL_USED;
}

// The heads of the list that no cell holds, without virtual dimmers.
std::vector<uint32_t> grid_lacking_heads(const Grid *grid, std::span<const uint32_t> heads);

int grid_cell_set_head(Grid *grid, int cell, int channel, int element, int use_capacity, uint32_t value);
int grid_set_cell(Grid *grid, int cell, uint32_t value, int channel, int element, int rotation,
                  uint32_t kind);
int grid_clear_cell(Grid *grid, int cell);
int grid_cell_first_head(const GridCell *cell); // a channel of its head, 0 = none
int grid_cell_main_head(int column, int row, const Grid *grid);
int grid_cell_select_head(const Grid *grid, int cell, int mode, int add); // 0 toggle, 1 add, else remove
int grid_cell_select(const Grid *grid, int column, int row);

// ---- After the patch changed ----

// Edits of the patch only note what changed. The next rebuild of the patch updates all cells.
void grids_move_channels(int first, int new_first, int count);
void grids_forget_channels(int first, int count);
void grids_note_group(int id); // heads joined or left the group
void grid_mark_changed();      // head numbers have changed
void grids_note_dimmers();     // virtual dimmers have changed
void grids_follow_patch();
void grid_refresh(Grid *grid);
void grid_update_all();
bool grid_spreads_elements(const Grid *grid); // one cell of a head brings its other elements along
// Leaves out the elements that have a cell of their own: `placed` holds their grid_cell_first_head.
int grid_expand_head(Grid *grid, int anchor, int channel, int elements_start,
                     const std::unordered_set<int> &placed = {});
int grid_collapse_elements(Grid *grid);
int grid_notify_group_cells(const Grid *grid);
void grid_notify_all();

// ---- The elements of a fixture as a matrix ----

struct ElementMatrix {
    int width = 0;
    int height = 0;
    std::vector<uint16_t> cells; // row by row; 0 = empty

    explicit operator bool() const { return !cells.empty(); }
};
constexpr uint16_t MATRIX_USED = 0x8000; // with the element's number less one

// The elements of a fixture type as a matrix, without those that `selection` or `part` (0 = all) leaves out.
ElementMatrix grid_person_matrix(const Personality *personality, const uint32_t *selection = nullptr,
                                 int selection_count = 0, int part = 0);
void grid_matrix_rotate(ElementMatrix *matrix, int degrees);     // clockwise
void grid_matrix_rotate_opt(ElementMatrix *matrix, int degrees); // also takes null
void grid_matrix_log(const ElementMatrix &matrix);

// ---- Grids of groups ----

enum GroupGridMode { GROUP_GRID_BUILD, GROUP_GRID_REBUILD, GROUP_GRID_ADD_HEADS };
int group_grid_build(int group, int mode);
void group_grids_build_all(int rebuild);
int group_grid_add_new_heads(int group);     // below a grid that somebody has edited
void group_grids_propagate();                // to derived groups, from sources whose cells changed
int group_grid_element(int id, int channel); // the first element that the grid's group holds of a head
