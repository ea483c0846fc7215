#pragma once
// Whole grids: copying, putting one below another, and taking out empty rows and columns.

struct Grid;

// New records, null without memory.
Grid *grid_copy(const Grid *grid);
Grid *grid_join(const Grid *upper, const Grid *lower);

int grid_compact(Grid *grid); // 1 when something was taken out

// Puts a grid into the table in place of the one that is there.
void grid_store(int id, Grid *grid);
