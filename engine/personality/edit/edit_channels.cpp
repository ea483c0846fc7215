/*
 * Adds, removes, copies and moves the channels of a personality. The array helpers change the
 * channel array or refuse; after that the references are renumbered, and refresh brings the range
 * index and the derived data up to date. Deleting and inserting are the guarded forms of removing
 * and opening, and refuse while the personality is in use.
 */
#include "engine/personality/edit/edit.h"

#include "engine/personality/edit/owned_array.h"
#include "engine/personality/edit/references.h"
#include "engine/show/heads/heads.h"

#include <algorithm>
#include <cstdint>

static int refresh(Personality *personality)
{
    pers_index_ranges(personality);
    pers_refresh_derived(personality);
    return 1;
}

int pers_set_channel_count(Personality *personality, int count)
{
    if (!personality || !array_resize(personality->channels, personality->channel_count, count,
                                      alloc_person_channels, free_person_channels))
        return 0;
    return refresh(personality);
}

int pers_remove_channel(Personality *personality, int channel)
{
    if (!personality ||
        !array_remove(personality->channels, personality->channel_count, channel, free_person_channels))
        return 0;
    // Runs backwards, because each deletion moves the later ranges down. It also has to come
    // before the renumbering, after which the next channel bears the removed number and would lose
    // its ranges instead.
    for (int i = personality->range_count - 1; i >= 0; --i)
        if (personality->ranges[i].channel == channel)
            pers_delete_range(personality, i);
    // Other references to the removed channel now name the one that took its place.
    pers_renumber_channels(personality, [channel](uint32_t i) { return i > uint32_t(channel) ? i - 1 : i; });
    const int count = personality->channel_count;
    // The highest start at which the fixture still fits: 12 channels give 501, 1 channel gives
    // 512. From 513 channels on it stays at 512.
    personality->start_max = uint16_t(count < 513 ? std::min(513 - count, 512) : 512);
    return refresh(personality);
}

int pers_delete_channel(Personality *personality, int channel)
{
    return personality && !personality->use_count ? pers_remove_channel(personality, channel) : 0;
}

int pers_open_channel(Personality *personality, int channel)
{
    if (!personality || !array_open(personality->channels, personality->channel_count, channel,
                                    alloc_person_channels, free_person_channels))
        return 0;
    // Opening channel 3 turns references to 3 into 4 and leaves 2 alone, so they follow the
    // channels that moved up.
    pers_renumber_channels(personality, [channel](uint32_t i) { return i >= uint32_t(channel) ? i + 1 : i; });
    return refresh(personality);
}

int pers_insert_channel(Personality *personality, int channel)
{
    return personality && !personality->use_count ? pers_open_channel(personality, channel) : 0;
}

int pers_copy_channel(Personality *personality, int from, int to)
{
    if (!personality || !array_copy_row(personality->channels, personality->channel_count, from, to))
        return 0;
    return refresh(personality);
}

int pers_move_channel(Personality *personality, int from, int to)
{
    if (!personality || from < 0 || from >= personality->channel_count || to < 0 ||
        to > personality->channel_count)
        return 0;
    if (from == to)
        return 1;

    // Heads that are patched keep their length: there the channel replaces the other one.
    const bool in_use = personality->use_count;
    // Without a new row there is no channel at the end to replace.
    if (in_use && to == personality->channel_count)
        return 0;
    if (!in_use) {
        if (!pers_open_channel(personality, to))
            return 0;
        // Moving 5 to 2 opens a row at 2, which pushes the source to 6. Moving 2 to 5 leaves the
        // source at 2, and its later removal pulls the moved channel down to 4.
        if (to < from)
            ++from;
    }
    personality->channels[to] = personality->channels[from];
    // References go to the new place before the source row is removed; otherwise
    // pers_remove_channel would delete the ranges of the moved channel.
    pers_renumber_channels(personality, [from, to](uint32_t i) { return i == uint32_t(from) ? to : i; });
    return in_use ? refresh(personality) : pers_remove_channel(personality, from);
}
