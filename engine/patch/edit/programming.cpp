/*
 * Replaces one channel number by another in the stored show data. channel_renumber_everywhere
 * walks the palettes, cues, cue stacks and groups and marks those in which it found the channel.
 * The entries of cues and palettes are found by binary search, so renumber_entry moves the changed
 * one to keep them sorted. The lists of stacks, FX and groups keep their order and have just the
 * first match replaced.
 */
#include "engine/patch/edit/programming.h"

#include <algorithm>

#include "engine/cues/cues.h"
#include "engine/cues/stacks.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/palettes/groups/groups.h"
#include "engine/palettes/palettes.h"
#include "engine/patch/heads.h"

ChannelEntry *channel_entry_find(ChannelEntry *entries, uint32_t count, uint32_t channel)
{
    ChannelEntry *end = entries + count;
    ChannelEntry *entry =
        std::lower_bound(entries, end, channel, [](const ChannelEntry &candidate, uint32_t wanted) {
            return candidate.channel < wanted;
        });
    return entry != end && entry->channel == channel ? entry : nullptr;
}

namespace
{

constexpr uint32_t changed_here = CHANGE_MADE | CHANGE_TO_SEND;

// Moves one element of an array to another place.
template <typename T> void shift(T *array, size_t from, size_t to)
{
    // With from 1 and to 3, a b c d becomes a c d b; with from 3 and to 1, it becomes a d b c.
    if (from < to)
        std::rotate(array + from, array + from + 1, array + to + 1);
    else
        std::rotate(array + to, array + from, array + from + 1);
}

// Entries stay in ascending order, with the times beside them.
bool renumber_entry(ChannelEntry *entries, uint32_t count, ChannelTime *times, uint32_t time_count,
                    uint32_t old_channel, uint32_t new_channel)
{
    ChannelEntry *entry = channel_entry_find(entries, count, old_channel);
    if (!entry)
        return false;
    const auto from = size_t(entry - entries);
    size_t to = from;
    // The place is sought for the new number while the entry still stands at its old one: with 5,
    // 9, 12 and 5 becoming 10, `to` stops at 1, which gives 9, 10, 12.
    while (to + 1 < count && entries[to + 1].channel < new_channel)
        ++to;
    while (to > 0 && entries[to - 1].channel > new_channel)
        --to;
    entry->channel = new_channel;
    shift(entries, from, to);
    // Times run beside the entries only when there are as many of them. Palettes pass UINT32_MAX
    // with a null list, so that this is skipped for them.
    if (time_count == count)
        shift(times, from, to);
    return true;
}

template <typename Entry, typename Key>
bool renumber_first(Entry *list, uint32_t count, Key Entry::*key, uint32_t old_channel, uint32_t new_channel)
{
    Entry *end = list + count;
    Entry *found = std::find_if(list, end, [&](const Entry &entry) { return entry.*key == old_channel; });
    if (found == end)
        return false;
    found->*key = new_channel;
    return true;
}

bool renumber_first(uint32_t *list, uint32_t count, uint32_t old_channel, uint32_t new_channel)
{
    uint32_t *found = std::find(list, list + count, old_channel);
    if (found == list + count)
        return false;
    *found = new_channel;
    return true;
}

void renumber_cue(Scene &cue, uint32_t old_channel, uint32_t new_channel)
{
    bool changed =
        renumber_entry(cue.channels, cue.channel_count, cue.times, cue.time_count, old_channel, new_channel);
    // The parts of FX that run on groups are left alone.
    for (WaveInst *instance = cue.fx; instance; instance = instance->next)
        if (!(instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS))
            changed |= renumber_first(instance->parts, instance->part_count, &WavePart::channel, old_channel,
                                      new_channel);
    if (changed)
        cue.flags |= changed_here;
}

// The list of heads is touched only when the channel is a head's first one; the list of elements
// is tried for any channel.
void renumber_group(Group &group, bool is_head, uint32_t old_channel, uint32_t new_channel)
{
    bool changed = is_head && renumber_first(group.heads, group.head_count, old_channel, new_channel);
    changed |= renumber_first(group.elements, group.element_count, old_channel, new_channel);
    if (changed)
        group.change_flags |= CHANGE_TO_SEND;
}

} // namespace

void channel_renumber_everywhere(int old_channel, int new_channel)
{
    if (old_channel == new_channel)
        return;
    const auto from = uint32_t(old_channel);
    const auto to = uint32_t(new_channel);
    for (auto &table : palette_tables)
        for (Palette *palette : table)
            if (palette && renumber_entry(palette->entries, palette->count, nullptr, UINT32_MAX, from, to))
                palette->state |= CHANGE_TO_SEND;
    for (Scene *cue : cue_table)
        if (cue)
            renumber_cue(*cue, from, to);
    for (CueStack *stack : stack_table)
        if (stack &&
            renumber_first(stack->overrides, stack->override_count, &ChannelEntry::channel, from, to))
            stack->flags |= changed_here;
    // Looked up by the old channel, so the head's record must still stand there when this runs;
    // otherwise the groups' lists of heads are left as they were.
    const bool is_head = head_patched_record(old_channel) && head_table[old_channel].head_offset == 0;
    for (Group *group : group_table)
        if (group)
            renumber_group(*group, is_head, from, to);
}
