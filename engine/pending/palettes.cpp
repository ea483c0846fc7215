// The least of palettes, groups and grids that aren't built yet.

#include "engine/palettes/grids.h"

Grid *grid_table[GRID_MAX + 1];
