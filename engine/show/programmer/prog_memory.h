#pragma once
// The blocks that hold the programmer's values and the console's special playbacks for the whole run.
// prog_memory_init makes them.

#include <cstdint>

struct CueStack;

extern CueStack *preset_stack;
extern CueStack *park_stack;

// Words of the same form as channel_output, as another console sent them.
extern uint32_t *remote_channel_words;

// A byte a channel: the levels that go out, and a second set.
extern uint8_t *output_levels;
extern uint8_t *second_output_levels;

// Tells the host which stacks belong to the special playbacks.
void special_stacks_announce();
