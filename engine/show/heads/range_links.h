// How the ranges of a head's channels hang together, for the lookups of this folder.
#pragma once

#include "engine/show/heads/heads.h"
#include "engine/show/heads/ranges.h"

// The ranges that a channel goes by, and the channel that owns them: the first cell's for the others.
struct HeadChannelRanges {
    const HeadRecord *record;
    std::span<const PersonRange> ranges;
};
HeadChannelRanges head_ranges_serving(const HeadRecord *record);

// Another channel of the same head; null beyond its end.
const HeadRecord *head_sibling(const HeadRecord *record, int offset);

// Where the channel stands: at the programmer's value, else at what drives it.
uint8_t head_level_now(const HeadRecord *record);

// A media server says what the values mean.
bool ranges_are_dynamic(std::span<const PersonRange> ranges);
