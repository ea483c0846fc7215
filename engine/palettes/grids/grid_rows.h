#pragma once
// Records of whole grids: copying, putting one below another, and taking out empty rows and columns.

struct Grid;

// New records, null without memory.
Grid *grid_copy(const Grid *grid);
Grid *grid_join(const Grid *upper, const Grid *lower);
// The grid of an id in another size, or a new one. The second has no cell in use. Null for a wrong size, too.
Grid *grid_resized(int id, int width, int height);
Grid *grid_emptied(int id, int width, int height);

void grid_copy_settings(const Grid *source, Grid *target); // all but its size, cells and positions
bool grid_ensure_positions(Grid *grid);

enum GridCompactMode { COMPACT_EMPTY_LINES, COMPACT_TO_RECTANGLE };
int grid_compact(Grid *grid, int mode); // 1 when something was taken out

// Puts a grid into the table in place of the one that is there.
void grid_store(int id, Grid *grid);
void grid_store_from_file(Grid *grid); // stores a grid as a change of the show
