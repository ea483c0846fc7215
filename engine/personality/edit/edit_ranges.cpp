#include "engine/personality/edit/edit.h"

#include "engine/foundation/tables/show_tables.h"
#include "engine/personality/personality.h"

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
        if (personality->ranges[i].channel >= personality->channel_count)
            continue;
        PersonChannel &channel = personality->channels[personality->ranges[i].channel];
        if (channel.range_count++ == 0)
            channel.first_range = i;
    }
    return 1;
}

static auto sort_key(const PersonRange &range)
{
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
    if (!personality || range < 0 || range >= personality->range_count)
        return 0;
    PersonRange *ranges = personality->ranges;
    std::copy(ranges + range + 1, ranges + personality->range_count, ranges + range);
    if (--personality->range_count == 0) {
        free_person_ranges(ranges);
        personality->ranges = nullptr;
    }
    return pers_index_ranges(personality);
}

int pers_insert_range(Personality *personality, int range)
{
    if (!personality || range < 0 || range > personality->range_count ||
        personality->range_count == UINT16_MAX)
        return 0;
    const int count = personality->range_count;
    PersonRange *old = personality->ranges;
    PersonRange *ranges = alloc_person_ranges(count + 1);
    if (!ranges)
        return 0;
    if (old) {
        std::copy(old, old + range, ranges);
        std::copy(old + range, old + count, ranges + range + 1);
        free_person_ranges(old);
    }
    if (range > 0) {
        // It goes on where the one before it ends.
        PersonRange &added = ranges[range];
        added = ranges[range - 1];
        added.name[0] = 0;
        added.low = added.high = added.high + 1;
    }
    personality->ranges = ranges;
    personality->range_count = count + 1;
    return pers_index_ranges(personality);
}

int pers_copy_range(Personality *personality, int from, int to)
{
    if (!personality || std::min(from, to) < 0 || std::max(from, to) >= personality->range_count)
        return 0;
    personality->ranges[to] = personality->ranges[from];
    return pers_index_ranges(personality);
}
