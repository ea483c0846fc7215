// Bitmaps that belong to the show: pictures made while it runs, such as an LED mapper's.
#pragma once

#include <cstdint>

constexpr int BITMAP_MAX = 2048;

struct Bitmap {
    uint16_t id;
    uint16_t width;
    uint16_t height;
    uint16_t depth;   // pictures one after another; 0 = one
    uint32_t *pixels; // row by row
    uint32_t update_count;
};

extern Bitmap *bitmap_table[BITMAP_MAX + 1];

Bitmap *alloc_bitmap(int id, uint32_t width, uint32_t height, uint32_t depth);
void free_bitmap(Bitmap *bitmap);
