/*
 * Turns loop modes into names, and bytes into modes: a byte above BOUNCE becomes LOOP.
 */
#include "media/src/shell/loop_mode.h"

const char *loopModeName(int mode)
{
    static constexpr const char *names[] = {"Loop", "Stop", "Bounce"};
    return mode >= LOOP && mode <= BOUNCE ? names[mode] : "<unknown loop>";
}

int toLoopMode(uint8_t value)
{
    return value <= BOUNCE ? value : LOOP;
}
