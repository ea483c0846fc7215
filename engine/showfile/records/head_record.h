// The 'L' record: one patched channel. A head is a row of them.
#pragma once

#include <cstdio>

struct HeadRecord;

// With `replace` (other consoles, undo) the record takes the place of what holds its channel; with
// `update_only` the same head has to be there already.
int show_read_head(FILE *file, int replace, int update_only);
int show_write_head(FILE *file, const HeadRecord *record);
int show_write_all_heads(FILE *file);
