#pragma once
// Grids in files. Each gives 1, or 0 and then the grid, or the old file, is as it was.

// A line for each row and a field for each cell: a head number, "12.3" for an element, 0 for an empty cell.
int grid_read_csv(int id, const char *path); // null: "grid<id>.csv" in the show folder
int grid_write_csv(int id, const char *path);

constexpr int MAPPER_UNIVERSES_IN_SUBNET = 16;

// Projects of an outside LED mapper: each head with its video area and its Art-Net address.
int grid_export_lmp(int id);                   // "grid<id>.lmp" in the show folder
int grid_import_lmp(int id, const char *path); // a cell with a position for each patched head or element
