#pragma once
// Changing whole grids of the table, by their id. Each gives 1, or 0 when it is refused and nothing changed.

// These tell other consoles themselves.
int grid_resize(int id, int width, int height); // makes a missing grid; 0 by 0 deletes it
int grid_move(int from, int to);                // replaces the grid that is there
int grid_compact_and_sync(int id, int mode);    // GridCompactMode; 1 when something was taken out

// Makes room for cells below the last row, where heads wait to be placed.
int grid_reserve_cells(int id, int extra);

// ---- Positions: where the cells lie in an area, apart from their rows and columns ----

int grid_set_area(int id, float x0, float y0, float x1, float y1);
int grid_area_from_positions(int id); // always with the origin in it
int grid_set_position(int id, int cell, float x, float y, float size, float rotation);
int grid_spread_positions(int id); // evenly over the area
// In reading order: from the first cell on, or with `fit` each into the cell that lies at its position.
int grid_sort_by_position(int id, int fit);
