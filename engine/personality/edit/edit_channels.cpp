#include "engine/personality/edit/edit.h"

#include "engine/foundation/tables/show_tables.h"
#include "engine/patch/heads.h"
#include "engine/personality/edit/references.h"

#include <algorithm>
#include <cstdint>

static int refresh(Personality *personality)
{
    pers_index_ranges(personality);
    pers_refresh_derived(personality);
    return 1;
}

// The array with its new length; null (and nothing changed) when memory runs out.
static bool replace_channels(Personality *personality, int count)
{
    PersonChannel *channels = count ? alloc_person_channels(count) : nullptr;
    if (count && !channels)
        return false;
    if (personality->channels) {
        std::copy_n(personality->channels, std::min<int>(count, personality->channel_count), channels);
        free_person_channels(personality->channels);
    }
    personality->channels = channels;
    personality->channel_count = count;
    return true;
}

int pers_set_channel_count(Personality *personality, int count)
{
    if (!personality || count < 0 || count > UINT16_MAX || !replace_channels(personality, count))
        return 0;
    return refresh(personality);
}

int pers_remove_channel(Personality *personality, int channel)
{
    if (!personality || channel < 0 || channel >= personality->channel_count)
        return 0;
    PersonChannel *channels = personality->channels;
    std::copy(channels + channel + 1, channels + personality->channel_count, channels + channel);
    const int count = --personality->channel_count;

    // What named the removed channel now names the one that took its place.
    pers_renumber_channels(personality, [channel](uint32_t i) { return i > uint32_t(channel) ? i - 1 : i; });
    personality->start_max = count < 513 ? std::min(513 - count, 512) : 512;
    return refresh(personality);
}

int pers_delete_channel(Personality *personality, int channel)
{
    return personality && !personality->use_count ? pers_remove_channel(personality, channel) : 0;
}

int pers_open_channel(Personality *personality, int channel)
{
    if (!personality || channel < 0 || channel > personality->channel_count ||
        personality->channel_count == UINT16_MAX ||
        !replace_channels(personality, personality->channel_count + 1))
        return 0;
    PersonChannel *channels = personality->channels;
    std::rotate(channels + channel, channels + personality->channel_count - 1,
                channels + personality->channel_count);
    pers_renumber_channels(personality, [channel](uint32_t i) { return i >= uint32_t(channel) ? i + 1 : i; });
    return refresh(personality);
}

int pers_insert_channel(Personality *personality, int channel)
{
    return personality && !personality->use_count ? pers_open_channel(personality, channel) : 0;
}

int pers_copy_channel(Personality *personality, int from, int to)
{
    if (!personality || std::min(from, to) < 0 || std::max(from, to) >= personality->channel_count)
        return 0;
    personality->channels[to] = personality->channels[from];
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
    if (in_use && to == personality->channel_count)
        return 0;
    if (!in_use) {
        if (!pers_open_channel(personality, to))
            return 0;
        if (to < from)
            ++from;
    }
    personality->channels[to] = personality->channels[from];
    pers_renumber_channels(personality, [from, to](uint32_t i) { return i == uint32_t(from) ? to : i; });
    return in_use ? refresh(personality) : pers_remove_channel(personality, from);
}
