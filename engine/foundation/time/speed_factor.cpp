/*
 * Converts speed factors to and from fader positions and typed text, and moves periods by wheel
 * clicks. The fader curve exists only in one direction; the way back searches it.
 */
#include "engine/foundation/time/speed_factor.h"

#include "engine/foundation/text/numbers.h"

#include <cstdlib>
#include <strings.h>

constexpr uint32_t normal_speed_factor = 256;

uint32_t dmx_to_speed_factor(uint32_t dmx)
{
    if (dmx > 255)
        return 0;
    if (dmx > 131)
        return (255 - dmx) * 64 / 31;
    if (dmx > 123)
        return normal_speed_factor;
    if (dmx > 58)
        return (188 - dmx) * 4;
    if (dmx > 26)
        return (123 - dmx) * 8;
    return dmx > 4 ? (91 - dmx) * 16 : SPEED_STOPPED;
}

int speed_factor_to_dmx(uint32_t factor)
{
    // Without this case the loop would end at 5, the slowest position that still moves.
    if (factor == UINT16_MAX)
        return 0;
    // The factor never rises with the position, so the first one low enough is the answer: 256
    // gives 124. Position 255 gives 0, which ends the loop for any factor.
    int dmx = 0;
    while (dmx_to_speed_factor(uint32_t(dmx)) > factor)
        ++dmx;
    return dmx;
}

uint32_t speed_factor_text(char *buffer, uint32_t factor)
{
    if (factor)
        value_text_printf(buffer, "%.0f%%", 100.0 * normal_speed_factor / factor);
    else
        value_text_printf(buffer, "max%%");
    return factor;
}

uint32_t speed_factor_from_text(const char *text)
{
    if (!*text)
        return normal_speed_factor;
    if (!strncasecmp(text, "max", 3))
        return 0;
    const float percent = text_to_float(text);
    // A typed 50 gives 512, twice the normal time; zero or less stops.
    return percent > 0 ? truncate_to<uint16_t>(100 * normal_speed_factor / percent) : SPEED_STOPPED;
}

uint32_t value_nudge(uint32_t &value, int steps, bool fine)
{
    int64_t change = std::clamp(steps, -1, 1);
    // Three clicks on 1000 ask for 48 but are held to a fiftieth, giving 1020.
    if (steps != change && value >= 300 && !fine) {
        const int64_t limit = value / 50;
        change = std::clamp(int64_t(steps) * 16, -limit, limit);
    }
    value = uint32_t(std::clamp<int64_t>(value + change, 1, UINT32_MAX));
    return value;
}
