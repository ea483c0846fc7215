// The numbers that new objects get, and channel values that come from other consoles.
#pragma once

#include <cstdint>

// 0 = none is free. A start of 0 begins at the first.
int cue_next_free_id(int start);
int cue_stack_next_free_id(int start);
int cue_last_free_id();
int fx_next_free_id(int start);
int grid_next_free_id(int start);
int group_next_free_id(int start);
int text_next_free_id(int start);
int page_next_free(int start);
int free_ids_resync(); // the next cue and cue stack go on after the highest
void free_ids_reset(); // a new show's ids begin at 1

// The channel's word as in channel_output. Where nothing drives the channel here, another console's value.
uint32_t chan_value(int channel);
void chan_mark_sync(int channel); // marks the channel's value to be sent to linked consoles

struct RemoteChannelValue {
    uint32_t channel;
    uint32_t value;
};
void chan_set_remote_values(const RemoteChannelValue *values, int count);
void chan_clear_remote_values();
