// What the reduced records of cues and palettes leave out: the values of a channel that repeat those of the
// last one at the same place of a head of the same type.
#pragma once

#include <cstdint>

#include "engine/show/cues/cues.h"

// What the last channel of its kind held. The entry's channel is 0 as long as there was none.
struct ReduceTemplate {
    ChannelEntry entry;
    ChannelTime time;
    uint32_t pass;
};

// Call it before each record, written or read.
void reduce_templates_clear();
// The template that a channel of the patch shares with its like. Null for a channel that has no like: it is
// written in full.
ReduceTemplate *reduce_template_of(uint32_t channel);
