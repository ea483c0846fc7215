/*
 * Turns a scale level into a factor, linearly below the middle and exponentially from there on.
 */
#include "media/src/playback/dmx/dmx_kinds.h"

#include <cmath>

float ScaleKind::value(uint16_t level)
{
    constexpr uint16_t own_size = 0x8000;
    if (level < own_size)
        return float(level) / own_size;
    // 0x8000 gives 65534 / 65534 - 1 = 0, so a factor of 1; 0xFFFF gives 1, so 10.
    const float exponent = (2 * float(level) - 2) / 65534 - 1;
    return float(std::pow(10.0, double(exponent)));
}
