// The 'R' record: one grid. Heads and groups have to be there before it is read.
#pragma once

#include <cstdio>

int show_read_grid(FILE *file, int keep_ids, int replace);
int show_write_grid(FILE *file, int id);
int show_write_grids(FILE *file);
