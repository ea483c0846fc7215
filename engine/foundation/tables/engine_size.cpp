/*
 * Keeps the universe count and the channel buffer length derived from it in step: 6 universes give
 * 3073 slots.
 */
#include "engine/foundation/tables/engine_size.h"

int universe_count = 6;
int channel_count = 6 * 512 + 1;

void engine_set_universes(int universes)
{
    universe_count = universes;
    channel_count = universes * 512 + 1;
}
