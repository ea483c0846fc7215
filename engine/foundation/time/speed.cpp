/*
 * Stretches a period by a rate and finds the rate for a wanted period. The search tries the
 * forward function on one rate after another, so a change to the curve reaches both directions.
 */
#include "engine/foundation/time/speed.h"

#include <algorithm>

uint32_t speed_scale_value(uint32_t period, uint16_t rate)
{
    if (rate <= 1)
        return SPEED_STOPPED;
    // The lower the rate, the steeper the period grows, each stretch on top of the last.
    const int64_t base = period;
    // At rate 64 a period of 1000 becomes 2500 here and 5000 after the next step.
    int64_t scaled = base + ((256 - rate) * base >> 7);
    if (rate <= 127)
        scaled += (128 - rate) * scaled >> 6;
    if (rate <= 63)
        scaled += (64 - rate) * scaled >> 5;
    // With this floor, even very short periods become long at the lowest rates.
    const int64_t slow = std::max<int64_t>(base, 5000);
    if (rate <= 31)
        scaled += (32 - rate) * slow >> 4;
    if (rate <= 15)
        scaled += (16 - rate) * slow >> 3;
    if (rate <= 7)
        scaled += (8 - rate) * 8192;
    // Stays one below SPEED_STOPPED, so a very long period isn't taken for a stop.
    return uint32_t(std::clamp<int64_t>(scaled, 0, SPEED_STOPPED - 1));
}

uint16_t speed_scale_find(uint32_t target, uint32_t period)
{
    if (target == period)
        return 256;
    const bool fast = target < 2 * uint64_t(period);
    // Rates from 128 up at most double the period, so a longer target needs only the lower half
    // searched.
    const uint16_t first = fast ? 128 : 0, last = fast ? 256 : 127;
    for (uint16_t rate = first; rate <= last; ++rate)
        if (speed_scale_value(period, rate) <= target)
            return rate;
    return last + 1;
}
