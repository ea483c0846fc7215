#pragma once
// Putting heads into grids, and making groups of what a grid holds.

#include <cstdint>

struct Grid;
struct HeadRecord;

enum GridInsertFlag : uint32_t {
    INSERT_BY_COLUMNS = 0x1,
    INSERT_AS_MATRIX = 0x4,     // a cell for each element, also in a grid that doesn't spread them itself
    INSERT_WHOLE_HEADS = 0x100, // one cell for each head; its elements go into the grids that follow
};

// Puts a head at the first place from the cursor on where it fits, and moves the cursor behind it. The
// selection and the part (0 = all) choose among its elements, as for grid_person_matrix.
int grid_insert_head(Grid *grid, const HeadRecord *record, uint32_t *cursor, uint32_t flags, int rotation,
                     const uint32_t *selection = nullptr, int selection_count = 0, int part = 0);
// The selected heads, else all. 0 when one didn't fit; those before it stay.
int grid_insert_selection(Grid *grid, uint32_t cursor, uint32_t flags, int rotation);

int grid_put_head_number(Grid *grid, uint32_t head_number, int column, int row); // leaves a used cell alone
int grid_fill_blocks(Grid *grid); // head numbers in the order in which panels of 8 by 8 are wired
int grid_add_missing(int id);     // into the reserve rows below the grid

int grid_cell_element_for(int id, int channel); // the element that stands for a head in a grid

// ---- Groups ----

int grid_make_groups(const Grid *grid); // makes groups of the grid's heads, in five orders
int grid_make_multi_head_groups(const Grid *grid);
int grid_group_record_named(const char *name);

int grid_list_fill(int selected); // the host's list; gives the number of grids
