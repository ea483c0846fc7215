// Reduced records of cues and palettes leave out a channel's values when they repeat those of the last
// similar channel: the one at the same place of a head of the same type.
#pragma once

#include <cstdint>

#include "engine/show/cues/cues.h"

// The values of the last channel of a kind. entry.channel is 0 while there was none.
struct ReduceTemplate {
    ChannelEntry entry;
    ChannelTime time;
    uint32_t pass;
};

// Call this before each record that is written or read.
void reduce_templates_clear();
// The template that a channel shares with similar channels. Null for a channel that has none: it is written
// in full.
ReduceTemplate *reduce_template_of(uint32_t channel);
