// What a scroll does at its end.
#pragma once

#include <cstdint>

enum LoopMode : int { LOOP, STOP, BOUNCE };

const char *loopModeName(int mode);
int toLoopMode(uint8_t value);
