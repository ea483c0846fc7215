// The channels of one head: which personality serves each, and its ranges for display.
#include <algorithm>
#include <cstring>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/heads.h"
#include "engine/personality/edit/ranges.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/queries.h"
#include "engine/programmer/programmer.h"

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
    const int in_elements = personality->element_count * in_element;
    int place = offset;
    *owner = personality;
    if (personality->options & HEAD_OPTIONS_BEFORE) {
        if (offset < in_elements)
            *owner = personality->element_person;
        else
            place -= in_elements;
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

// The ranges of a media server's clip channels come from the server.
static bool ranges_are_dynamic(const PersonRange *ranges, int count)
{
    return count == 1 && (!strcmp(ranges->name, "Hippo Dynamic") || !strcmp(ranges->name, "Dynamic"));
}

HeadRangeList head_channel_ranges_list(int index)
{
    HeadRangeList list;
    const HeadRecord *record = head_patched_record(index);
    const Personality *personality = record ? record->personality : nullptr;
    if (!personality || !personality->ranges || record->head_offset >= personality->channel_count)
        return list;
    const PersonChannel &channel = personality->channels[record->head_offset];
    const PersonRange *ranges = personality->ranges + channel.first_range;
    const int count = std::min<int>(channel.range_count, personality->range_count - channel.first_range);
    if (count <= 0 || ranges_are_dynamic(ranges, count))
        return list;

    const int output = channel_output ? int(channel_output[index] >> 8 & 0xff) : 0;
    for (int i = 0; i < count; ++i) {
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
