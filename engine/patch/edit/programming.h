#pragma once

#include <cstdint>

struct ChannelEntry;

// Carries the programming of heads along when the patch changes.

// The entry of a channel in a list of ascending channels; null when there is none.
ChannelEntry *channel_entry_find(ChannelEntry *entries, uint32_t count, uint32_t channel);

// Gives a channel's references another channel, in all cues, cue stacks, groups and palettes.
void channel_renumber_everywhere(int old_channel, int new_channel);

// Copies what element 1 of a head holds to its other elements, in the whole show.
int head_spread_elements_all(int channel);
