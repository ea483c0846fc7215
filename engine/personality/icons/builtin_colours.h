// The colours that have an icon of their own: kind "cols" for single colours, "split cols" for pairs.
//
// Colours are 0xBBGGRR: red lies in the lowest byte.
#pragma once

#include <cstdint>

constexpr int BUILTIN_COLOURS = 94;
extern const uint32_t builtin_colours[BUILTIN_COLOURS];
extern const uint32_t builtin_colour_pairs[BUILTIN_COLOURS][2]; // 0 and 0: there is no such pair

// The icon of a colour, or of the nearest one. 0 when that is black.
uint32_t builtin_colour_id(uint32_t colour);
uint32_t builtin_colour_nearest_single(uint8_t red, uint8_t green, uint8_t blue, int *nearest_distance);
uint32_t builtin_colour_pair_id(uint32_t first, uint32_t second);

uint32_t builtin_colour_rgb(uint32_t id); // of a pair the first; 0 for any other icon
