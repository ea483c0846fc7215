// When a palette or some of its attributes are deleted, lamps keep the values that groups took from it.

#include <QScopedValueRollback>
#include <algorithm>
#include <utility>
#include <vector>

#include "engine/show/cues/cue_entries.h"
#include "engine/show/cues/fx.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"

namespace
{

// Frees the programmer, cues and fx records from a palette while lamps keep the values they had
// through it. gcue_leave_palette finds the set entries that refer to the palette, at either end of
// a fan, works out the channel values, turns the entries into plain levels and works the values
// out again. Where an attribute no longer gives the same result, its entries are cleared and the
// lost channel values go to left_over. The callers then store those as single channels, where a
// channel's own value wins.
bool refers(const GroupEntry &entry, int palette)
{
    const auto reference = uint16_t(PALETTE_REF | palette);
    return (entry.flags & GENTRY_SET) &&
           (uint16_t(entry.palette) == reference ||
            ((entry.flags & GENTRY_FAN) && uint16_t(entry.palette2) == reference));
}

std::vector<std::pair<GroupScene *, int>> attributes_referring(const Scene &scene, int palette,
                                                               const AttribMask &attributes)
{
    std::vector<std::pair<GroupScene *, int>> found;
    for (GroupScene *element = scene.groups; element; element = element->next)
        for (const GroupEntry &entry : element->entries)
            if (refers(entry, palette) && bit_test(entry.attribute, attributes))
                found.push_back({element, entry.attribute});
    return found;
}

// Hundreds of cues can refer to one palette. So the values reach no further than the scene's groups do: a
// table of all channels costs more than the rest.
size_t reach_of(const Scene &scene)
{
    // Counts up to the end of each head, so that its other channels, such as fine ones, have a
    // place: channel 105 at offset 4 of a head with 10 channels gives 105 - 4 + 10 = 111, enough
    // for 0 to 110.
    size_t reach = 1;
    for (const GroupScene *element = scene.groups; element; element = element->next)
        for (const HeadRecord *channel : group_channels(group_by_id(int(element->group))))
            reach = std::max(reach, size_t(channel->index) - channel->head_offset +
                                        std::max<size_t>(channel->personality->channel_count, 1));
    return std::min(reach, size_t(channel_count));
}

std::vector<ChannelValue> values_of(const Scene &scene, const AttribMask &attributes, size_t reach)
{
    // All elements write into the same table, so it shows the groups' combined result.
    std::vector<ChannelValue> values(reach);
    for (const GroupScene *element = scene.groups; element; element = element->next)
        gcue_element_values(&scene, element, attributes, values);
    return values;
}

// Gives an entry a plain level: that of the first lamp with the attribute.
void set_plain_level(GroupScene *element, GroupEntry &entry, const std::vector<ChannelValue> &values)
{
    const int attribute = entry.attribute;
    const Group *group = group_by_id(int(element->group));
    // Without the group, or when no lamp has a value, the entry still refers to the palette
    // afterwards; gcue_leave_palette clears it for that reason.
    for (const uint32_t lamp : group ? group_lamps(group) : std::vector<uint32_t>()) {
        const HeadRecord *channel = head_patched_record(head_value_channel(int(lamp), attribute));
        if (!channel || !values[channel->index].set)
            continue;
        // Coarse 0x80 and fine 0x40 make 0x8040; a channel without a fine byte gives 0x8000.
        const int fine = channel->chan_type & CHAN_16BIT ? values[channel->fine_channel].level : 0;
        // An entry holds its level without the fixture's inversion, so the inversion is taken back
        // here.
        const int level =
            mirrored_level(*channel->personality, attribute, values[channel->index].level << 8 | fine);
        // A copy is needed, because gcue_element_set writes to this very entry and clears its tick
        // and recorded bit when no times are given.
        const GroupEntry before = entry;
        gcue_element_set(element, attribute, level, 0, nullptr, nullptr);
        entry.change_tick = before.change_tick; // the entry keeps its times
        entry.state = before.state;
        return;
    }
}

AttribMask attributes_that_differ(const std::vector<ChannelValue> &a, const std::vector<ChannelValue> &b)
{
    AttribMask differing = {};
    // Both tables must have the same length. Times aren't compared, only levels and whether they
    // are set.
    for (size_t channel = 1; channel < a.size(); ++channel)
        if (a[channel].set != b[channel].set || a[channel].level != b[channel].level)
            bit_set(uint16_t(head_table[channel].attribute), differing);
    return differing;
}

void merge_into(Scene **slot, const std::vector<LampValue> &values)
{
    std::vector<std::pair<ChannelEntry, ChannelTime>> entries;
    Scene &old = **slot;
    // A scene can have fewer times than channels; the rest get a default time, so that each pair
    // stays together through the sort.
    for (uint32_t i = 0; i < old.channel_count; ++i)
        entries.push_back({old.channels[i], i < old.time_count ? old.times[i] : ChannelTime()});
    bool timed = false;
    for (const auto &[channel, value] : values) { // the cue's own channels keep their values
        // Relies on the cue's channels being sorted; the zeros only fill up the search key.
        if (std::binary_search(
                old.channels, old.channels + old.channel_count, ChannelEntry{channel, 0, 0, 0},
                [](const ChannelEntry &a, const ChannelEntry &b) { return a.channel < b.channel; }))
            continue;
        const ChannelTime time = value.timed ? value.time : ChannelTime();
        entries.push_back({{channel, value.level, 0, 0}, time});
        timed |= value.timed;
    }
    // Equal sizes mean that the cue had all the channels already.
    if (entries.size() == old.channel_count || !scene_grow(slot, uint32_t(entries.size()), timed))
        return;
    std::ranges::sort(entries, {}, [](const auto &entry) { return entry.first.channel; });
    // Fetched anew through the slot, since scene_grow can put another scene there and `old` must
    // not be used any more.
    Scene &cue = **slot;
    for (size_t i = 0; i < entries.size(); ++i) {
        cue.channels[i] = entries[i].first;
        if (cue.time_count)
            cue.times[i] = entries[i].second;
    }
    cue_update_times(&cue);
}

bool leave_palette(Scene **slot, int palette, const AttribMask &attributes)
{
    std::vector<LampValue> left_over;
    if (!gcue_leave_palette(*slot, palette, attributes, left_over))
        return false;
    // The result is true even with nothing to merge, because the group entries have changed and
    // that must be announced.
    merge_into(slot, left_over);
    return true;
}

} // namespace

bool gcue_leave_palette(Scene *scene, int palette, const AttribMask &going, std::vector<LampValue> &left_over)
{
    const std::vector<std::pair<GroupScene *, int>> changed = attributes_referring(*scene, palette, going);
    if (changed.empty())
        return false;
    AttribMask attributes = {};
    for (const auto &[element, attribute] : changed)
        bit_set(uint16_t(attribute), attributes);

    const PaletteLookups lookups;
    // One reach serves all passes, so their tables can be compared index by index.
    const size_t reach = reach_of(*scene);
    const std::vector<ChannelValue> before = values_of(*scene, attributes, reach);
    for (const auto &[element, attribute] : changed)
        set_plain_level(element, element->entries[attribute], before);
    const AttribMask differing = attributes_that_differ(before, values_of(*scene, attributes, reach));
    // One level can't stand for a palette that gave lamps different ones: with 200 for the first
    // lamp and 100 for the second, the entry becomes 200, the second lamp differs and the
    // attribute is cleared for both.
    for (const auto &[element, attribute] : changed)
        if (bit_test(uint16_t(attribute), differing) || refers(element->entries[attribute], palette))
            gcue_zero_attr(scene, element, attribute);
    if (mask64_differs(differing, {})) {
        // A third pass is needed after the clearing: another group may still give a channel the
        // same level, and such a channel isn't left over.
        const std::vector<ChannelValue> now = values_of(*scene, attributes, reach);
        for (uint32_t channel = 1; channel < reach; ++channel)
            if (before[channel].set && !(now[channel].set && now[channel].level == before[channel].level))
                left_over.push_back({channel, before[channel]});
    }
    GroupScene *last = nullptr; // `changed` lists the attributes element by element
    // Each element is checked once, at its first pair. Later pairs only compare the pointer, so an
    // element that was removed isn't read again.
    for (const auto &[element, attribute] : changed)
        if (std::exchange(last, element) != element && !gcue_count_set(element))
            gcue_remove(scene, element);
    return true;
}

void gcue_prog_leave_palette(int palette, const AttribMask &attributes)
{
    ProgrammerEdit edit;
    // No snapshot of the programmer is taken: the palette's edit has its own undo step.
    const QScopedValueRollback no_snapshot(option_undo_mode, uint16_t(0));
    std::vector<LampValue> left_over;
    if (!gcue_leave_palette(prog_scene, palette, attributes, left_over))
        return;
    // Channels already in the programmer keep their value. The others get CHANNEL_TIME_OWN only
    // with a delay or fade other than 0.
    for (const auto &[channel, value] : left_over)
        if (!(head_table[channel].state & STATE_IN_PROGRAMMER))
            prog_put_value(int(channel), value.level, 0, value.time.delay, value.time.fade,
                           value.time.delay || value.time.fade ? value.time.flags | CHANNEL_TIME_OWN : 0);
    gcue_prog_changed();
    prog_changed();
}

void gcue_cues_leave_palette(int palette, const AttribMask &attributes)
{
    if (sync_applying) // the changed cues arrive as records, too
        return;
    // A reference to the slot, as merging can replace the scene; a copied pointer would leave the
    // table with the old one.
    for (Scene *&cue : cue_table)
        if (cue && leave_palette(&cue, palette, attributes))
            cue_announce(cue);
    for (FxRecord *fx : fx_table)
        if (fx && fx->scene && leave_palette(&fx->scene, palette, attributes))
            sync_mark(SYNC_KIND_FX, fx->id);
}
