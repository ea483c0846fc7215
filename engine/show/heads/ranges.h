// What a DMX value of a channel means: the ranges of a personality's channels, followed through the links
// between channels of one head. `row` is an index into head_table. Nothing here allocates.
#pragma once

#include "engine/show/heads/personality.h"

#include <cstdint>
#include <span>

// ---- On a channel of a personality ---------------------------------------------------------------------

std::span<const PersonRange> pers_channel_ranges(const Personality *personality, int channel);
inline bool range_holds(const PersonRange &range, int value)
{
    return range.low <= value && value <= range.high;
}

const PersonRange *pers_range_for_value(const Personality *personality, int channel, int value);
const char *pers_range_name_for_value(const Personality *personality, int channel, int value,
                                      uint32_t *icon_id);
int pers_next_range_value(const Personality *personality, int channel, int value);

// ---- On a channel of a patched head --------------------------------------------------------------------

const PersonRange *head_active_range(int row, int value, int depth);
const PersonRange *head_active_range_fresh(int row, int value, int depth);
int head_channel_is_dynamic(int row); // the channel's ranges come from a media server
int head_range_count(int row);

// The n-th range of the channel; `visible` tells whether it applies now. Without `visible`, only ranges that
// apply count.
const PersonRange *head_channel_range(int row, int n, int *visible);
int head_visible_range_index(int row, int value);
int head_range_index_of_value(int row, int value);
int head_range_index_for_value(int row, int value);

// `type` is the range type in the bits 0xf000.
const PersonRange *head_range_of_type(int row, uint32_t type);
const PersonRange *head_range_of_type_for_value(int row, uint32_t type, int value);
int range_scale_level(int row, int level, uint32_t type, uint32_t fraction);
uint32_t head_range_position(int row, int value, uint32_t *fraction);

const char *head_channel_value_text(int row, int value, uint32_t *icon_id, int media_flag);

// As head_channel_value_text, for a head whose channels hold `values` instead of their output.
const char *head_range_name_with_values(int row, int value, uint32_t *icon_id, const uint8_t *values,
                                        int *linked);

int head_next_range_value(int row, int value);
int head_prev_range_value(int row, int value);
