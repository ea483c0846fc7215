// How the ranges of a head's channels hang together, for the lookups of this folder.
#pragma once

#include "engine/show/heads/heads.h"
#include "engine/show/heads/ranges.h"

// The ranges of a channel, and the channel that owns them: all cells use the ranges of the first one.
struct HeadChannelRanges {
    const HeadRecord *record;
    std::span<const PersonRange> ranges;
};
HeadChannelRanges head_ranges_serving(const HeadRecord *record);

// Another channel of the same head; null beyond its end.
const HeadRecord *head_sibling(const HeadRecord *record, int offset);

// The channel's present level: the programmer's value, else the output.
uint8_t head_level_now(const HeadRecord *record);

// True when a media server says what the values mean.
bool ranges_are_dynamic(std::span<const PersonRange> ranges);
