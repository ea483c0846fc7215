#include "media/src/base/loop_mode.h"

#include <iterator>

const char *loopModeName(LoopMode mode)
{
    static constexpr const char *names[] = {"Loop", "Stop", "Bounce"};
    return unsigned(mode) < std::size(names) ? names[int(mode)] : "<unknown loop>";
}

LoopMode toLoopMode(uint8_t value)
{
    return value <= uint8_t(LoopMode::BOUNCE) ? LoopMode(value) : LoopMode::LOOP;
}
