#pragma once

// How many DMX universes the engine works with. Each program sets both values
// before it allocates anything; the engine's tables and buffers follow them.

extern int universe_count;

// Length of a channel buffer: universes x 512 + 1. Channel 0 means "none", so
// the last channel is channel_count - 1.
extern int channel_count;

// Sets universe_count and channel_count. Call this before prog_memory_init.
void engine_set_universes(int universes);
