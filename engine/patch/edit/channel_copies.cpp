/*
 * Copies what the show holds for one channel to another: values in cues, palettes and cue stacks,
 * parts of effects and places in groups. The setting functions insert or overwrite one item and
 * announce the change; the copying functions find the source's item, convert its value if asked
 * and hand it to them. Records grow by being replaced, so many functions take the address of the
 * owner's pointer, and a pointer into the old record must not be used after such a call. Results
 * are nonzero when something was set or copied.
 */
#include "engine/patch/edit/channel_copies.h"

#include <vector>

#include "engine/show/cues/cue_entries.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/programming.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/cues/value_conversion.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/palettes/palettes.h"

namespace
{

// Copies an array into one that is longer, and leaves a gap of `gap` elements at `place`.
template <typename T> void copy_with_gap(const T *from, size_t count, size_t place, size_t gap, T *to)
{
    // `to` needs room for count + gap elements. The gap itself stays unwritten for the caller to
    // fill.
    std::copy_n(from, place, to);
    std::copy(from + place, from + count, to + place + gap);
}

bool scene_open_gap(Scene **slot, size_t place)
{
    const uint32_t count = (*slot)->channel_count;
    if (!scene_grow(slot, count + 1))
        return false;
    // Read again through the slot, since growing may have replaced the scene. The count from
    // before still tells how many entries have to shift.
    const Scene &scene = **slot;
    // Backwards, because source and target overlap. The entry at `place` keeps its old content
    // until the caller overwrites it.
    std::copy_backward(scene.channels + place, scene.channels + count, scene.channels + count + 1);
    if (scene.time_count)
        std::copy_backward(scene.times + place, scene.times + count, scene.times + count + 1);
    return true;
}

bool same_element(const HeadRecord *a, const HeadRecord *b)
{
    return a && b && a->head_start == b->head_start && a->element == b->element;
}

// The entries of an element stand together, in the order of the wave's attributes.
size_t place_of_new_part(const WaveInst &instance, int channel)
{
    const std::span attributes(instance.wave->attributes, instance.wave->attribute_count);
    const auto rank = [&](const HeadRecord *record) {
        return std::ranges::find(attributes, uint32_t(record->attribute));
    };
    const HeadRecord *record = head_patched_record(channel);
    // Starts at the end and steps back over parts of the same element whose attribute ranks later.
    // With a wave of pan and tilt, a new pan goes in front of its element's tilt when that is the
    // last part. If the last part belongs to another element, the new one goes to the end.
    size_t place = instance.part_count;
    for (; place > 0; --place) {
        const HeadRecord *before = head_patched_record(instance.parts[place - 1].channel);
        // same_element is false for a missing record, so rank only ever sees records that exist.
        if (!same_element(record, before) || rank(before) <= rank(record))
            break;
    }
    return place;
}

int fx_insert_parts(WaveInst **slot, size_t place, const std::vector<WavePart> &parts)
{
    WaveInst *old = *slot;
    WaveInst *instance = alloc_wave_inst(old->part_count + uint32_t(parts.size()));
    if (!instance)
        return 0;
    // The assignment below overwrites the new record's pointer to its parts with the old one, so
    // it is saved here and put back. It also brings the old count, to which the new parts are
    // added, and the link to the next effect, which keeps the chain whole.
    WavePart *const own_parts = instance->parts;
    *instance = *old;
    instance->parts = own_parts;
    instance->part_count += uint32_t(parts.size());
    copy_with_gap(old->parts, old->part_count, place, parts.size(), own_parts);
    std::ranges::copy(parts, own_parts + place);
    free_wave_inst(old);
    *slot = instance;
    return 1;
}

int copy_cue_fx(int from, int to, Scene *cue, int rename)
{
    int copied = 0;
    // fx_inst_copy_channel may put a new record into *link. The step to the next effect therefore
    // reads *link again.
    for (WaveInst **link = &cue->fx; *link; link = &(*link)->next)
        copied |= fx_inst_copy_channel(from, to, link, rename, 0);
    if (copied)
        cue_announce(cue);
    return copied;
}

// `cue_map` serves the cues, `stored_map` the palettes and the overrides of cue stacks. Null changes nothing.
int copy_everywhere(int from, int to, int rename, const uint8_t *cue_map, const uint8_t *stored_map)
{
    // `rename` reaches only the effects. Elsewhere the entries of `from` stay, and `to` gets
    // copies.
    const auto convert_stored = [=](uint8_t value) { return stored_map ? stored_map[value] : value; };
    int copied = cue_entries_copy(from, to, cue_map);
    for (auto &table : palette_tables) {
        // By reference, because pal_set_entry gets the address of the table's pointer and may
        // replace the palette.
        for (Palette *&palette : table) {
            const ChannelEntry *entry = palette ? pal_own_entry(palette, uint32_t(from)) : nullptr;
            if (entry && pal_set_entry(to, convert_stored(entry->value), entry->palette, &palette, 0))
                copied = 1;
        }
    }
    for (Scene *cue : cue_table)
        if (cue && cue->fx)
            copied |= copy_cue_fx(from, to, cue, rename);
    for (CueStack *stack : stack_table)
        if (const ChannelEntry *entry = stack ? stack_find_override(stack, from) : nullptr)
            copied |= stack_set_override(to, convert_stored(entry->value), entry->palette, stack);
    // The single | keeps the call from being skipped when something was copied already.
    return groups_copy_channel(from, to) | copied;
}

int copy_group_channel(const Group &group, const HeadRecord &from, int to)
{
    const std::span channels(group.elements, group.element_count);
    auto place = std::ranges::find(channels, from.index);
    if (place == channels.end())
        return 0;
    // The new channel goes behind the source's element, and behind channels that were copied from it before.
    while (place != channels.end() && (same_element(head_patched_record(*place), &from) ||
                                       same_element(head_patched_record(*place), &head_table[to])))
        ++place;
    return group_insert_channel(group.id, to, uint32_t(place - channels.begin()));
}

} // namespace

// ---- Setting ----

int scene_set_channel(int channel, int value, int palette, const ChannelTime *time, Scene **slot)
{
    Scene *scene = *slot;
    const std::span entries(scene->channels, scene->channel_count);
    // The entries have to be in ascending channel order. In channels 3, 7 and 9, channel 8 finds
    // place 2, and 9 moves up; channel 7 finds its own entry, which is overwritten.
    const auto found = std::ranges::lower_bound(entries, uint32_t(channel), {}, &ChannelEntry::channel);
    // Without a time of its own, a channel takes that of the scene's first entry.
    const auto place = size_t(found - entries.begin());
    // A copy: the time may lie in the record that is replaced.
    const ChannelTime new_time = time ? *time : scene->time_count ? scene->times[0] : ChannelTime();
    if ((found == entries.end() || found->channel != uint32_t(channel)) && !scene_open_gap(slot, place))
        return 0;

    scene = *slot;
    scene->channels[place] = {uint32_t(channel), uint8_t(value), 0, uint16_t(palette)};
    // A scene whose time_count is 0 holds no times, and the given one is dropped.
    if (place < scene->time_count)
        scene->times[place] = new_time;
    cue_announce(scene);
    return 1;
}

int stack_set_override(int channel, int value, int palette, CueStack *stack)
{
    ChannelEntry *entry = stack_find_override(stack, channel);
    if (!entry) {
        // The longer block is there before the old one is freed, so a failed allocation leaves the
        // stack as it was.
        ChannelEntry *overrides = alloc_override(stack->override_count + 1);
        if (!overrides)
            return 0;
        // copy_n gets the old count and returns the end of what it copied, which is the free last
        // element. Overrides thus stand in the order in which they were added, not by channel.
        entry = std::copy_n(stack->overrides, stack->override_count++, overrides);
        free_stack_block(stack->overrides);
        stack->overrides = overrides;
    }
    *entry = {uint32_t(channel), uint8_t(value), 0, uint16_t(palette)};
    stack_announce(stack);
    return 1;
}

int group_insert_head(int id, int head, uint32_t position)
{
    Group *group = group_by_id(id);
    if (!group)
        return 0;
    const uint32_t count = group->head_count;
    // A head that is already in the group keeps its place, and that counts as success.
    if (std::find(group->heads, group->heads + count, uint32_t(head)) != group->heads + count)
        return 1;
    if (!(group = group_resize(group, count + 1)))
        return 0;
    group->heads[count] = uint32_t(head);
    // The new head was put at the end and is now rotated into place: 5, 6, 7 with 9 at position 1
    // goes from 5, 6, 7, 9 to 5, 9, 6, 7. A position beyond the end leaves it last.
    std::rotate(group->heads + std::min(position, count), group->heads + count, group->heads + count + 1);
    sync_group_changed(group);
    grids_note_group(id);
    return 1;
}

int group_append_head(int group, int head)
{
    // The largest position is cut to the count of heads, which is the end.
    return group_insert_head(group, head, UINT32_MAX);
}

int group_add_head_after(int id, int head, int after)
{
    const Group *group = group_by_id(id);
    if (!group)
        return 0;
    const auto heads = group_heads(group);
    const auto found = std::ranges::find(heads, uint32_t(after));
    // Gives 0 when `after` isn't in the group, so only groups that hold that head take the new
    // one.
    return found != heads.end() && group_insert_head(id, head, uint32_t(found - heads.begin()) + 1);
}

int group_insert_channel(int id, int channel, uint32_t position)
{
    Group *group = group_by_id(id);
    if (!group)
        return 0;
    // Edited in a copy, and group_set_elements then stores the whole list.
    std::vector<uint32_t> channels(group->elements, group->elements + group->element_count);
    if (std::ranges::count(channels, uint32_t(channel)))
        return 1;
    channels.insert(channels.begin() + std::min(position, group->element_count), uint32_t(channel));
    group_set_elements(*group, channels);
    sync_group_changed(group);
    // The list held at least the new channel, so a count of 0 means that it wasn't stored.
    return group->element_count != 0;
}

// ---- Copying ----

int cue_copy_channel_value(int from, int to, Scene **slot, int convert)
{
    const Scene *cue = *slot;
    const ChannelEntry *entry =
        cue ? channel_entry_find(cue->channels, cue->channel_count, uint32_t(from)) : nullptr;
    if (!entry)
        return 0;
    const auto place = size_t(entry - cue->channels);
    // Only the value is converted; the palette reference goes along unchanged.
    const int value = convert ? head_convert_attribute_value(from, to, entry->value) : entry->value;
    // The time points into the cue that this call may replace, which scene_set_channel allows for.
    return scene_set_channel(to, value, entry->palette,
                             place < cue->time_count ? &cue->times[place] : nullptr, slot);
}

int fx_inst_copy_channel(int from, int to, WaveInst **slot, int rename, int on_groups)
{
    WaveInst *instance = *slot;
    if (fx_inst_on_groups(instance) != bool(on_groups))
        return 0;
    const std::span parts(instance->parts, instance->part_count);
    // Without `rename`, at most this many parts are copied: one for each attribute of the wave
    // when it runs on groups, else a single one.
    const size_t wanted = on_groups ? instance->wave->attribute_count : 1;
    std::vector<WavePart> copies;
    for (WavePart &part : parts) {
        if (part.channel != uint32_t(from) || (!rename && copies.size() == wanted))
            continue;
        copies.push_back(part);
        copies.back().channel = uint32_t(to);
        // Renaming changes the parts where they stand, so nothing has to be inserted and the
        // record stays.
        if (rename)
            part.channel = uint32_t(to);
    }
    if (rename || copies.empty())
        return !copies.empty();

    // Parts that `to` already has are overwritten in order. If there was even one, none are added,
    // so a second copy doesn't double them.
    size_t overwritten = 0;
    for (WavePart &part : parts)
        if (part.channel == uint32_t(to) && overwritten < copies.size())
            part = copies[overwritten++];
    return overwritten ||
           fx_insert_parts(slot, on_groups ? parts.size() : place_of_new_part(*instance, to), copies);
}

int stack_copy_override(int from, int to, CueStack *stack)
{
    const ChannelEntry *entry = stack_find_override(stack, from);
    return entry && stack_set_override(to, entry->value, entry->palette, stack);
}

// The head that groups list for a channel. A virtual dimmer comes with its fixture; in the list it would
// count as a further head.
static int listed_head(const HeadRecord &channel)
{
    // When the dimmed fixture can't be found, the channel counts for its own head.
    const HeadRecord *dimmed =
        channel.state & STATE_VIRTUAL ? head_patched_record(channel.mirror_of) : nullptr;
    const HeadRecord &own = dimmed ? *dimmed : channel;
    // Groups list the first record of a head: index 205 with an offset of 4 gives 201.
    return int(own.index) - own.head_offset;
}

int groups_copy_channel(int from, int to)
{
    const HeadRecord *source = head_patched_record(from);
    const HeadRecord *target = head_patched_record(to);
    if (!source || !target)
        return 0;
    // A lamp's next dimmer may be one of the user's, which doesn't join the lamp's groups.
    const bool only_dims = (source->state & STATE_VIRTUAL) && (target->state & STATE_VDIM_RECORD);
    int copied = 0;
    for (int id = 1; id <= GROUP_MAX; ++id) {
        if (!group_table[id])
            continue;
        if (!only_dims)
            copied |= group_add_head_after(id, listed_head(*target), listed_head(*source));
        // Read from the table again, since adding the head may have replaced the group's record.
        copied |= copy_group_channel(*group_table[id], *source, to);
    }
    return copied;
}

int cue_copy_channel(int from, int to, Scene **slot)
{
    // Here a copy onto itself counts as done, while the checked copies below give 0 for it.
    if (from == to)
        return 1;
    const int copied = cue_copy_channel_value(from, to, slot, 1);
    // The value goes first and may replace the scene, so the effects are reached through the slot.
    // A null scene gives 0.
    return *slot && (copy_cue_fx(from, to, *slot, 0) | copied);
}

int channel_copy_everywhere(int from, int to, int rename, int convert)
{
    // Each value is converted once, in advance, and the table then serves all cues. Palettes and
    // overrides get no map here, so their values are copied as they are.
    ValueMap map;
    for (size_t value = 0; convert && value < map.size(); ++value)
        map[value] = uint8_t(head_convert_attribute_value(from, to, int(value)));
    return copy_everywhere(from, to, rename, convert ? map.data() : nullptr, nullptr);
}

int cues_copy_channel_checked(int from, int to, int rename, int convert)
{
    return from != to && channel_copy_everywhere(from, to, rename, convert);
}

int channel_copy_mapped(int from, int to, int rename, const uint8_t *map)
{
    // The caller's map converts the values in cues, palettes and overrides alike; null copies them
    // unchanged.
    return from != to && copy_everywhere(from, to, rename, map, map);
}
