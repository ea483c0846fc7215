/*
 * Keeps cues, palettes, groups, cue stacks and FX in step when channels are moved, dropped or have
 * their values remapped. Cue and palette entries must stay in ascending channel order for the
 * binary search, so they go through EntryList, which also keeps a cue's times beside them. Lists
 * without that rule go through shift_each and drop_each. The functions for a single object change
 * the data first and announce it only if something changed. Renumbering one channel is mostly a
 * move of a run of length 1.
 */
#include "engine/show/cues/programming.h"

#include <algorithm>
#include <set>
#include <span>

#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/show/cues/cue_entries.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"

namespace
{

// Gives the place of the first entry whose channel isn't below `channel`, or `count` if there is
// none. The entries must be in ascending order.
size_t entry_place(const ChannelEntry *entries, uint32_t count, int channel)
{
    return size_t(
        std::ranges::lower_bound(entries, entries + count, uint32_t(channel), {}, &ChannelEntry::channel) -
        entries);
}

// Takes the elements from `begin` up to `end` to where the element `target` stands.
template <typename T> void move_run(T *array, size_t begin, size_t end, size_t target)
{
    // `target` is a place counted before the move. With channels 1 2 5 6, taking 0 up to 2 to
    // target 4 gives 5 6 1 2. A target from `begin` to `end` needs no move.
    if (target > end)
        std::rotate(array + begin, array + end, array + target);
    else if (target < begin)
        std::rotate(array + target, array + begin, array + end);
}

// A list of ascending channels, with the times beside them when it has any.
struct EntryList {
    ChannelEntry *entries;
    // A reference, so that erase shortens the list of the owner.
    uint32_t &count;
    ChannelTime *times = nullptr;

    // Removes the channels from `first` up to but not including `end`. The array keeps its size;
    // only the count goes down.
    bool erase(int first, int end)
    {
        if (first >= end)
            return false;
        const size_t from = entry_place(entries, count, first), to = entry_place(entries, count, end);
        if (from == to)
            return false;
        std::copy(entries + to, entries + count, entries + from);
        if (times)
            std::copy(times + to, times + count, times + from);
        // Comes last, because both copies need the old count to know where the lists end.
        count -= uint32_t(to - from);
        return true;
    }

    // Moves the channels of a run and puts the entries back in order. Moving 10 to 14 to 12 makes
    // the destination 12 to 16; 12 to 14 belong to the run itself, so only 15 and 16 are erased.
    // Returns false, with nothing erased, if the run has no entries.
    bool shift(int first, int new_first, int length)
    {
        const size_t found = entry_place(entries, count, first);
        // `found` may be an entry behind the run, which means that the run is empty.
        if (first == new_first || found == count || entries[found].channel >= uint32_t(first + length))
            return false;
        // Entries that are already at the destination are removed, or their channels would be in the list
        // twice.
        if (new_first > first)
            erase(std::max(new_first, first + length), new_first + length);
        else
            erase(new_first, std::min(new_first + length, first));

        // Erasing may have moved the run, so its place is looked up again. All three places are
        // needed before the channels change, since the list is out of order between that and the
        // rotation.
        const size_t begin = entry_place(entries, count, first);
        const size_t end = entry_place(entries, count, first + length);
        const size_t target = entry_place(entries, count, new_first);
        for (size_t i = begin; i < end; ++i)
            entries[i].channel += uint32_t(new_first - first);
        move_run(entries, begin, end, target);
        if (times)
            move_run(times, begin, end, target);
        return true;
    }
};

// Changes channels in place. It neither sorts the list nor removes entries that are at the
// destination already.
template <typename List, typename Key>
bool shift_each(List list, Key key, int first, int new_first, int count)
{
    bool changed = false;
    for (auto &entry : list) {
        uint32_t &channel = std::invoke(key, entry);
        // One comparison tests both ends: a channel below `first` wraps to a large number and
        // fails.
        if (channel - uint32_t(first) < uint32_t(count)) {
            channel += uint32_t(new_first - first);
            changed = true;
        }
    }
    return changed;
}

void check_palette_order(const Palette &palette)
{
    // Only reports and repairs nothing. Two neighbours with the same channel pass.
    for (uint32_t i = 1; i < palette.count; ++i)
        if (palette.entries[i].channel < palette.entries[i - 1].channel)
            cmd_report("Palette invalid order", 1);
}

void check_cue_order(const Scene &cue)
{
    for (uint32_t i = 1; i < cue.channel_count; ++i)
        if (cue.channels[i].channel && cue.channels[i].channel < cue.channels[i - 1].channel)
            host_error_message("Cue Q%i invalid order chan %i", cue.id, int(cue.channels[i].channel));
}

} // namespace

ChannelEntry *channel_entry_find(ChannelEntry *entries, uint32_t count, uint32_t channel)
{
    const size_t place = entry_place(entries, count, int(channel));
    // The place found may hold the next higher channel, so the channel itself is compared too.
    return place < count && entries[place].channel == channel ? &entries[place] : nullptr;
}

ChannelEntry *stack_find_override(const CueStack *stack, int channel)
{
    const std::span overrides(stack->overrides, stack->override_count);
    // A search from the start, because moving overrides changes their channels without sorting
    // them.
    const auto found = std::ranges::find(overrides, uint32_t(channel), &ChannelEntry::channel);
    return found == overrides.end() ? nullptr : &*found;
}

bool fx_inst_on_groups(const WaveInst *instance)
{
    return instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS;
}

// ---- A run of channels ----

int cue_shift_channels(int first, int new_first, int count, Scene *cue)
{
    // The times move with the entries only if there is one for each channel.
    const bool timed = cue->time_count == cue->channel_count;
    if (!EntryList{cue->channels, cue->channel_count, timed ? cue->times : nullptr}.shift(first, new_first,
                                                                                          count))
        return 0;
    // Entries at the destination may have been erased, so there must not be more times than
    // channels left.
    cue->time_count = std::min(cue->time_count, cue->channel_count);
    cue_announce(cue);
    return 1;
}

int fx_inst_move_channels(int first, int new_first, int count, WaveInst *instance)
{
    // On groups, `channel` holds group ids, which a move of channels must leave alone.
    return !fx_inst_on_groups(instance) && shift_each(std::span(instance->parts, instance->part_count),
                                                      &WavePart::channel, first, new_first, count);
}

int stack_move_overrides(int first, int new_first, int count, CueStack *stack)
{
    if (!shift_each(std::span(stack->overrides, stack->override_count), &ChannelEntry::channel, first,
                    new_first, count))
        return 0;
    stack_announce(stack);
    return 1;
}

int group_move_heads(int first, int new_first, int count, Group *group)
{
    const HeadRecord *record = head_patched_record(first);
    // The head list changes only if `first` is patched and is at offset 0 of its head. The
    // elements below are shifted in either case.
    bool changed = record && record->head_offset == 0 &&
                   shift_each(group_heads(group), std::identity(), first, new_first, count);
    changed |= shift_each(std::span(group->elements, group->element_count), std::identity(), first, new_first,
                          count);
    if (changed)
        sync_group_changed(group);
    return changed;
}

int palette_shift_channels(int first, int new_first, int count, Palette *palette)
{
    if (!palette || !EntryList{palette->entries, palette->count}.shift(first, new_first, count))
        return 0;
    pal_entries_moved(palette);
    return 1;
}

static bool move_in_fx(int first, int new_first, int count, const Scene &scene)
{
    bool changed = false;
    // The call stands on the right of |=, so it runs for each instance even after one has changed.
    for (WaveInst *instance = scene.fx; instance; instance = instance->next)
        changed |= fx_inst_move_channels(first, new_first, count, instance) != 0;
    return changed;
}

int cue_move_fx(int first, int new_first, int count, Scene *cue)
{
    if (!move_in_fx(first, new_first, count, *cue))
        return 0;
    cue_announce(cue);
    return 1;
}

int stored_fx_move_channels(int first, int new_first, int count, FxRecord *fx)
{
    bool changed =
        shift_each(std::span(fx->heads, fx->head_count), &FxHead::channel, first, new_first, count);
    if (fx->scene) {
        // The scene's entries and its FX are separate lists, and both must follow the move.
        changed |= cue_shift_channels(first, new_first, count, fx->scene) != 0;
        changed |= move_in_fx(first, new_first, count, *fx->scene);
    }
    if (changed)
        sync_mark(SYNC_KIND_FX, fx->id);
    return changed;
}

void channels_move_range(int first, int new_first, int count)
{
    if (first != new_first)
        lamps_moved(first, new_first, count);
}

// ---- A run of channels goes ----

template <typename T, typename Count, typename Key>
static bool drop_each(T *list, Count &count, Key key, int first, int length)
{
    // The same wrapped comparison as in shift_each. The entries that stay keep their order.
    const T *const end = std::remove_if(list, list + count, [=](const T &entry) {
        return std::invoke(key, entry) - uint32_t(first) < uint32_t(length);
    });
    return std::exchange(count, Count(end - list)) != count;
}

static bool drop_in_fx(int first, int count, Scene &scene)
{
    // The channels are collected first, because removing one can free instances of the list being
    // walked. The set names each channel once, which is enough as fxi_remove_channel takes it out
    // of all instances on channels.
    std::set<int> channels;
    for (const WaveInst *instance = scene.fx; instance; instance = instance->next)
        if (!fx_inst_on_groups(instance))
            for (const WavePart &part : std::span(instance->parts, instance->part_count))
                if (part.channel - uint32_t(first) < uint32_t(count))
                    channels.insert(int(part.channel));
    for (const int channel : channels)
        fxi_remove_channel(&scene, channel);
    return !channels.empty();
}

int cue_drop_fx(int first, int count, Scene *cue)
{
    if (!drop_in_fx(first, count, *cue))
        return 0;
    cue_announce(cue);
    return 1;
}

int stored_fx_drop_channels(int first, int count, FxRecord *fx)
{
    bool changed = drop_each(fx->heads, fx->head_count, &FxHead::channel, first, count);
    if (Scene *scene = fx->scene) {
        // Must be read before the erase, which changes channel_count.
        const bool timed = scene->time_count == scene->channel_count;
        changed |= EntryList{scene->channels, scene->channel_count, timed ? scene->times : nullptr}.erase(
            first, first + count);
        scene->time_count = std::min(scene->time_count, scene->channel_count);
        changed |= drop_in_fx(first, count, *scene);
    }
    if (changed)
        sync_mark(SYNC_KIND_FX, fx->id);
    return changed;
}

int stack_drop_overrides(int first, int count, CueStack *stack)
{
    if (!drop_each(stack->overrides, stack->override_count, &ChannelEntry::channel, first, count))
        return 0;
    stack_announce(stack);
    return 1;
}

int group_drop_channels(int first, int count, Group *group)
{
    bool changed = drop_each(group->heads, group->head_count, std::identity(), first, count);
    // Both lists are cut before the test, so a change in the first doesn't spare the second.
    changed |= drop_each(group->elements, group->element_count, std::identity(), first, count);
    if (!changed)
        return 0;
    sync_group_changed(group);
    grids_note_group(group->id);
    return 1;
}

int palette_drop_channels(int first, int count, Palette *palette)
{
    if (!palette || !EntryList{palette->entries, palette->count}.erase(first, first + count))
        return 0;
    pal_entries_moved(palette);
    return 1;
}

int channel_shift_index(int index, int from, int to)
{
    // Index 12 moved from 10 to 2 becomes 4; index 5 would become -3 and gives 0.
    return std::max(index + to - from, 0);
}

// ---- One channel ----

int palette_renumber_entry(int old_channel, int new_channel, Palette *palette)
{
    if (!palette_shift_channels(old_channel, new_channel, 1, palette))
        return 0;
    // The order is checked only after a move that changed the palette.
    check_palette_order(*palette);
    return 1;
}

int cue_renumber_entry(int old_channel, int new_channel, Scene *cue)
{
    if (!cue_shift_channels(old_channel, new_channel, 1, cue))
        return 0;
    check_cue_order(*cue);
    return 1;
}

int fx_inst_renumber_channel(int old_channel, int new_channel, WaveInst *instance)
{
    return fx_inst_move_channels(old_channel, new_channel, 1, instance);
}

int stack_renumber_override(int old_channel, int new_channel, CueStack *stack)
{
    return stack_move_overrides(old_channel, new_channel, 1, stack);
}

void groups_renumber_channel(int old_channel, int new_channel)
{
    for (Group *group : group_table)
        if (group)
            group_move_heads(old_channel, new_channel, 1, group);
}

void channel_renumber_everywhere_impl(int old_channel, int new_channel)
{
    lamps_moved(old_channel, new_channel, 1);
}

void channel_renumber_everywhere(int old_channel, int new_channel)
{
    if (old_channel != new_channel)
        channel_renumber_everywhere_impl(old_channel, new_channel);
}

// ---- Values ----

static bool remap_entry(ChannelEntry *entry, const uint8_t *map)
{
    return entry && std::exchange(entry->value, map[entry->value]) != entry->value;
}

int scene_remap_channel(int channel, const uint8_t *map, Scene *scene)
{
    // A null scene is allowed, so values_remap_channel can pass the slots of the cue table without
    // testing them.
    if (!scene ||
        !remap_entry(channel_entry_find(scene->channels, scene->channel_count, uint32_t(channel)), map))
        return 0;
    cue_announce(scene);
    return 1;
}

int stack_remap_override(int channel, const uint8_t *map, CueStack *stack)
{
    if (!stack || !remap_entry(stack_find_override(stack, channel), map))
        return 0;
    stack_announce(stack);
    return 1;
}

// Applies `map` to the channel's stored values in palettes, cues and stack overrides. The map is
// indexed by the old byte value, so it needs 256 entries.
void values_remap_channel(int channel, const uint8_t *map)
{
    pal_remap_channel_values(channel, map);
    cue_entries_apply();
    for (Scene *cue : cue_table)
        scene_remap_channel(channel, map, cue);
    for (CueStack *stack : stack_table)
        stack_remap_override(channel, map, stack);
}

void channel_remap_value(int channel, const uint8_t *map, int programmer)
{
    if (!programmer)
        values_remap_channel(channel, map);
    else if (HeadRecord *record = head_patched_record(channel))
        record->prog_level = map[record->prog_level];
}
