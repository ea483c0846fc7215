// The channels of one head: which personality serves each, and its ranges for display.
#include <algorithm>
#include <cstring>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/index/index.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/range_links.h"
#include "engine/show/heads/ranges.h"

// The parts of a composite fixture needn't be loaded: the head index knows their sizes.
static int64_t composite_channel_count(const Personality *personality)
{
    int64_t count = 0;
    for (int i = 0; i < personality->multi_patch_count; ++i) {
        const MultiPatch &part = personality->multi_patch[i];
        char path[PATH_FIELD_SIZE];
        count += int64_t(part.repeat_count) *
                 headidx_lookup_path(part.manufacturer, part.short_name, part.mode, path);
    }
    return count;
}

int pers_channel_count(const Personality *personality)
{
    if (!personality)
        return 0;
    const uint32_t own = personality->channel_count;
    const uint32_t elements = personality->element_count;
    if (personality->options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER))
        return uint16_t(elements * personality->element_channels + own);
    int64_t count = own;
    if (personality->options & HEAD_OPTIONS_REPEAT)
        count *= elements ? elements : 1;
    else if (personality->options & HEAD_OPTIONS_MULTI)
        count = composite_channel_count(personality);
    return int(std::min<int64_t>(count, INT32_MAX)); // the counts come from files
}

int pers_resolve_channel(const Personality *personality, int offset, const Personality **owner, int *channel)
{
    *owner = nullptr;
    *channel = 0;
    if (offset < 0 || offset >= pers_channel_count(personality))
        return 0;

    const int own = personality->channel_count;
    const int in_element = personality->element_channels;
    const int64_t in_elements = int64_t(personality->element_count) * in_element; // counts from a file
    int place = offset;
    *owner = personality;
    if (personality->options & HEAD_OPTIONS_BEFORE) {
        if (offset < in_elements)
            *owner = personality->element_person;
        else
            place -= int(in_elements);
    } else if (personality->options & HEAD_OPTIONS_AFTER) {
        if (offset >= own) {
            *owner = personality->element_person;
            place -= own;
        }
    } else if (personality->options & HEAD_OPTIONS_REPEAT) {
        place = own ? offset % own : offset;
    }
    if (*owner != personality)
        place = in_element ? place % in_element : 0;
    *channel = *owner && place < (*owner)->channel_count ? place : 0;
    return 1;
}

void pers_channel_info(const Personality *personality, int offset, PersonChannelInfo *info)
{
    *info = {};
    const Personality *owner;
    int index;
    if (!pers_resolve_channel(personality, offset, &owner, &index) || !owner || !owner->channel_count)
        return;
    const PersonChannel &channel = owner->channels[index];
    memcpy(info->name, channel.name, sizeof info->name);
    info->attribute = int(channel.attribute);
    info->width = channel.type & CHAN_24BIT ? 3 : channel.type & (CHAN_16BIT | CHAN_16LO) ? 2 : 1;
    info->fine = info->width == 2 && channel.type & CHAN_16LO;
    info->default_value = channel.default_value;
    info->element = channel.element;
    info->range_count = channel.range_count;
}

const PersonRange *pers_channel_first_range(const Personality *personality, int offset)
{
    static const PersonRange no_range = {};
    const Personality *owner;
    int index;
    if (!pers_resolve_channel(personality, offset, &owner, &index) || !owner || !owner->channel_count)
        return &no_range;
    const int first = owner->channels[index].first_range;
    return owner->ranges && first < owner->range_count ? &owner->ranges[first] : &no_range;
}

// ---- Ranges for display ----------------------------------------------------------------------------------

HeadRangeList head_channel_ranges_list(int index)
{
    HeadRangeList list;
    const HeadRecord *record = head_patched_record(index);
    const Personality *personality = record ? record->personality : nullptr;
    if (!personality)
        return list;
    const auto ranges = pers_channel_ranges(personality, record->head_offset);
    if (ranges.empty() || ranges_are_dynamic(ranges))
        return list;

    const int output = head_level_now(record);
    for (int i = 0; i < int(ranges.size()); ++i) {
        const PersonRange *range = &ranges[i];
        if (range->flags & PERSON_RANGE_LINKED && range->linked_channel < personality->channel_count)
            range = head_active_range_fresh(index + range->linked_channel - record->head_offset,
                                            range->linked_value, 0);
        if (!range)
            continue;
        if (range->low <= output && output <= range->high)
            list.selected = int(list.entries.size());
        list.entries.push_back({i, QString::fromUtf8(range->name), QString::fromUtf8(range->second_name),
                                range->icon, range->low, (range->low + range->high) / 2, range->high,
                                range->flags});
    }
    return list;
}
