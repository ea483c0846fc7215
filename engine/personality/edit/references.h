// Every place inside a personality that names one of its channels by index.
#pragma once

#include "engine/show/heads/personality.h"

// Calls `renumber(index)`, which returns the new index, for each reference.
template <typename Renumber> void pers_renumber_channels(Personality *personality, Renumber renumber)
{
    for (int i = 0; i < personality->range_count; ++i) {
        PersonRange &range = personality->ranges[i];
        range.channel = renumber(range.channel);
        if (range.flags & PERSON_RANGE_LINKED)
            range.linked_channel = renumber(range.linked_channel);
    }
    for (Preset *preset = personality->presets; preset; preset = preset->next)
        for (int i = 0; i < preset->count; ++i)
            preset->entries[i].channel = renumber(preset->entries[i].channel);
    for (PersonMacro *macro = personality->macros; macro; macro = macro->next)
        for (int i = 0; i < macro->channel_count; ++i) {
            const uint32_t channel = renumber(macro->data[i]);
            macro->data[i] = channel < 255 ? channel : 255; // macros reach the first 256 channels only
        }
}
