// The 'j' records: scales of channels and groups, and the speed masters.
#pragma once

#include <cstdint>
#include <cstdio>

#include "engine/show/palettes/groups.h"

// 256 leaves the values of a group as they are.
struct GroupScale {
    uint16_t scale = 256;
    uint16_t scale_b = 256;
    uint32_t scale_c = 256;
};
extern GroupScale group_scales[GROUP_MAX + 1];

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
