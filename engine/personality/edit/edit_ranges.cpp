/*
 * Edits the array of ranges and keeps the index that channels hold into it, as first_range and
 * range_count. Each successful edit ends by rebuilding that index, since moved rows would leave it
 * pointing at the wrong ranges. Only sorting brings the ranges of a channel together, and the
 * index describes them fully only when they are adjacent.
 */
#include "engine/personality/edit/edit.h"

#include "engine/personality/edit/owned_array.h"
#include "engine/show/heads/personality.h"

#include <algorithm>
#include <cstdint>
#include <tuple>

int pers_index_ranges(Personality *personality)
{
    if (!personality)
        return 0;
    for (int i = 0; i < personality->channel_count; ++i)
        personality->channels[i].range_count = personality->channels[i].first_range = 0;
    for (int i = 0; i < personality->range_count; ++i) {
        // A range with a channel beyond the last stays in the array but is counted for no channel.
        if (personality->ranges[i].channel >= personality->channel_count)
            continue;
        PersonChannel &channel = personality->channels[personality->ranges[i].channel];
        // Ranges on channels 0, 0 and 2 give channel 0 first_range 0 and count 2, channel 1 count
        // 0, and channel 2 first_range 2 and count 1.
        if (channel.range_count++ == 0)
            channel.first_range = i;
    }
    return 1;
}

static auto sort_key(const PersonRange &range)
{
    // Without the flag the link fields are ignored and count as 0, so leftovers in them can't
    // affect the order.
    const bool linked = range.flags & PERSON_RANGE_LINKED;
    return std::make_tuple(range.channel, linked ? range.linked_channel : 0, linked ? range.linked_value : 0,
                           range.low);
}

int pers_sort_ranges(Personality *personality)
{
    if (!personality)
        return 0;
    std::sort(personality->ranges, personality->ranges + personality->range_count,
              [](const PersonRange &a, const PersonRange &b) { return sort_key(a) < sort_key(b); });
    return pers_index_ranges(personality);
}

int pers_delete_range(Personality *personality, int range)
{
    if (!personality ||
        !array_remove(personality->ranges, personality->range_count, range, free_person_ranges))
        return 0;
    return pers_index_ranges(personality);
}

int pers_insert_range(Personality *personality, int range)
{
    if (!personality || !array_open(personality->ranges, personality->range_count, range, alloc_person_ranges,
                                    free_person_ranges))
        return 0;
    if (range > 0) {
        // The new range begins where the range before it ends.
        PersonRange &added = personality->ranges[range];
        // The copy also brings the `high` that the new limits are worked out from: behind a range
        // 0 to 127 both become 128.
        added = personality->ranges[range - 1];
        added.name[0] = 0;
        added.low = added.high = uint8_t(added.high + 1);
    }
    return pers_index_ranges(personality);
}

int pers_copy_range(Personality *personality, int from, int to)
{
    if (!personality || !array_copy_row(personality->ranges, personality->range_count, from, to))
        return 0;
    return pers_index_ranges(personality);
}
