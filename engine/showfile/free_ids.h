#pragma once
// The numbers that new objects get, and channel values that come from other consoles.

#include <cstdint>

// 0 = none is free. A start of 0 begins at the first.
int cue_next_free_id(int start);
int cue_stack_next_free_id(int start);

uint32_t
chan_value(int channel); // the word of channel_output, or another console's when nothing drives it here
void chan_mark_sync(int channel); // its value has to be sent to linked consoles
void chan_clear_remote_values();
