// Key macros ('K'), execute grids ('M') and their items ('N').
#pragma once

#include <cstdio>

// Without `all`, macros that stay out of settings files are passed over.
int show_read_key_macro(FILE *file, int replace, int all);
int show_write_key_macro(FILE *file, int id);
int show_write_key_macros(FILE *file, int all);

int show_read_exec_grid(FILE *file, int replace);
int show_read_exec_grid_items(FILE *file);
int show_write_exec_grid(FILE *file, int id); // with its items
int show_write_exec_grids(FILE *file);
