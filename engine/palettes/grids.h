#pragma once
// Grids: heads and elements laid out in rows and columns.

#include <QReadWriteLock>
#include <cstdint>

constexpr int GRID_MAX = 5100; // 1 to 100 user grids, 100 + g the grid of group g
constexpr int USER_GRIDS = 100;
constexpr int GRID_MAX_WIDTH = 1024;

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
extern int grids_changed;
