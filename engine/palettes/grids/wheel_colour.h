#pragma once
// What a cell shows of a head with a colour wheel.

#include <cstdint>

// The colour to show for a channel's level, 0xBBGGRR. `levels` has 4 bytes a channel, the second the level.
uint32_t grid_wheel_colour(const uint8_t *levels, int channel);
