// The 'j' records: scales of channels and groups, and the speed masters.
#pragma once

#include <cstdio>

enum GlobalKind {
    GLOBAL_CHANNEL_SCALE = 1,
    GLOBAL_CHANNEL_SCALE_B = 2,
    GLOBAL_CHANNEL_SCALE_C = 4,
    GLOBAL_GROUP_SCALE = 9,
    GLOBAL_GROUP_SCALE_B = 10,
    GLOBAL_GROUP_SCALE_C = 12,
    GLOBAL_SPEED_MASTERS = 16,
};

// With `replace` all values of the record's kind are reset first; with `keep_locked` locked speed masters
// stay.
int show_read_globals(FILE *file, int replace, int keep_locked);
int show_write_globals(FILE *file, int kind, int always); // without `always` nothing for an empty kind
int show_write_globals_all(FILE *file, int always);
