// Working buffers of a console's own screens. Nothing in the two programs fills them.
#pragma once

#include <cstdint>

// The picture of an FX on a grid, one word for each cell in every plane.
struct FxParts {
    uint32_t *planes[3]; // the third is optional
    uint16_t width;
    uint16_t height;
    uint16_t grid_width;
    uint16_t grid_height;
    uint32_t grid;
    uint32_t start;
    uint32_t cell_count;
};

struct HeadMode {
    uint32_t count;
    uint32_t *modes;
};

struct LogFileRecord {
    uint32_t count;
    uint32_t *entries;
};

FxParts *alloc_fx_parts(uint32_t width, uint32_t height, uint32_t grid, uint32_t start, int three_planes);
void free_fx_parts(FxParts *parts);
HeadMode *alloc_head_mode(uint32_t count);
LogFileRecord *alloc_log_file(uint32_t count);
uint32_t *alloc_option(uint32_t count, int extended); // an extended one has another word for each entry
uint32_t *alloc_backtrack();                          // a word for each channel slot
