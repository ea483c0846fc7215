// What a scroll does at its end.
#pragma once

#include <cstdint>

enum class LoopMode : int32_t { LOOP, STOP, BOUNCE };

const char *loopModeName(LoopMode mode);
LoopMode toLoopMode(uint8_t value);
