// Converting a cue to groups. A channel only leaves the cue after the groups were seen to give it the same
// level, palette and times.

#include "engine/palettes/groups/group_conversion.h"

#include <algorithm>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/foundation/host/host_busy.h"
#include "engine/foundation/time/time_units.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/personality/library/attributes.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/programming.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"

namespace
{

// Checked for each attribute on its own, before any group is written, so a refused cue is
// unchanged.
constexpr size_t most_values = 5000; // different values of one attribute

// The place is worked out from the address, so the entry must be an element of scene.channels and
// not a copy. The times can be fewer than the channels; an entry beyond them, or one without a
// time of its own, gives an all-zero time. Other flags are masked out so that they can't spoil a
// comparison.
ChannelTime own_time(const Scene &scene, const ChannelEntry &entry)
{
    const auto place = uint32_t(&entry - scene.channels);
    if (place >= scene.time_count || !(scene.times[place].flags & CHANNEL_TIME_OWN))
        return {};
    const ChannelTime &time = scene.times[place];
    return {time.delay, time.fade, time.flags & (CHANNEL_TIME_OWN | CHANNEL_TIME_SPREAD)};
}

bool same_time(const ChannelTime &a, const ChannelTime &b)
{
    return a.delay == b.delay && a.fade == b.fade && a.flags == b.flags;
}

const ChannelEntry *entry_in(const Scene &scene, uint32_t channel)
{
    return channel_entry_find(scene.channels, scene.channel_count, channel);
}

// Lets each head through once, by its first record, and leaves out the records of virtual dimmers.
bool is_real_head(const HeadRecord &record)
{
    return record.head_offset == 0 && !(record.state & STATE_VDIM_RECORD);
}

// ---- What the heads hold ----

struct HeadValue {
    int level; // the level that a group would hold; 0 with a palette
    int palette;
    ChannelTime time;
};
using HeadValues = std::map<uint32_t, HeadValue>;  // by head
using AttributeValues = std::map<int, HeadValues>; // by attribute

// Coarse and fine make one 16-bit level: 128 with fine 64 is 128 * 256 + 64 = 32832, and a missing
// fine entry counts as 0. With a palette the level is set to 0, so that heads on the same palette
// compare as equal whatever levels they store.
HeadValue value_of_head(const Scene &cue, const HeadRecord &channel, const ChannelEntry &entry)
{
    const ChannelEntry *fine = channel.fine_channel ? entry_in(cue, channel.fine_channel) : nullptr;
    const int level =
        mirrored_level(*channel.personality, channel.attribute, entry.value << 8 | (fine ? fine->value : 0));
    return {entry.palette ? 0 : level, entry.palette, own_time(cue, entry)};
}

// A group's value would reach further channels of a head that has only some of the attribute's in the cue.
void collect_head(const Scene &cue, uint32_t head, AttributeValues &values)
{
    // Attributes with at least one channel that the cue lacks. They can only be sorted out after
    // the walk, since the missing channel may come after one that was found.
    AttribMask incomplete = {};
    std::map<int, HeadValue> found;
    // head_next_record takes no argument and goes on from where the walk stands, so the body must
    // not start another walk.
    for (const HeadRecord *channel = head_first_record(int(head)); channel; channel = head_next_record()) {
        if (!attribute_valid(channel->attribute) || !takes_group_value(*channel))
            continue;
        const ChannelEntry *entry = entry_in(cue, channel->index);
        // A fine channel counts towards completeness but gives no value of its own; value_of_head
        // reads it together with the coarse one. If an attribute has several coarse channels, the
        // first one's value is kept.
        if (!entry)
            bit_set(uint16_t(channel->attribute), incomplete);
        else if (!chan_is_fine(channel->chan_type))
            found.try_emplace(channel->attribute, value_of_head(cue, *channel, *entry));
    }
    for (const auto &[attribute, value] : found)
        if (!bit_test(uint16_t(attribute), incomplete))
            values[attribute].emplace(head, value);
}

AttributeValues collect_values(const Scene &cue, uint32_t mode)
{
    AttributeValues values;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (is_real_head(*record) && (!(mode & COVER_SELECTED_ONLY) || (record->state & STATE_SELECTED)))
            collect_head(cue, record->index, values);
    return values;
}

// Slots are numbered in the order in which new values turn up: levels 500, 0, 500 without palettes
// get the slots 0, 1, 0. Times aren't part of the key, so heads with different times can share a
// slot; set_group_value deals with that.
GroupCover slots_by_value(const HeadValues &values)
{
    GroupCover cover;
    std::map<std::pair<int, int>, int> slot_of_value;
    for (const auto &[head, value] : values) {
        const int next = int(slot_of_value.size());
        cover.add_head(head, slot_of_value.try_emplace({value.palette, value.level}, next).first->second);
    }
    return cover;
}

// ---- The values of the groups ----

void give_common_time(GroupEntry &entry, const ChannelTime &time)
{
    entry.flags |= GENTRY_TIMED | (time.flags & GENTRY_TIME_FLAGS);
    entry.times.fade = uint32_t(time_units_to_ms(time.fade));
    entry.times.delay = uint32_t(time_units_to_ms(time.delay));
    entry.times.flags = CTF_FADE | CTF_DELAY;
}

// Every head of the group must have an entry in the values, or at() throws. The cover sees to
// this: its candidates have at least one head and lie within one slot, which is also why the first
// head's level and palette can speak for all.
void set_group_value(Scene &cue, const Group &group, int attribute, const HeadValues &values)
{
    // gcue_set isn't used here: it would take the attribute from other groups, and so from other heads.
    GroupScene *element = gcue_find(&cue, group.id);
    if (!element && !(element = gcue_add(&cue, group.id)))
        return;
    const std::vector<uint32_t> heads = group_lamps(&group);
    const HeadValue &value = values.at(heads[0]);
    gcue_zero_attr(&cue, element, attribute);
    gcue_element_set(element, attribute, value.level, value.palette, nullptr, nullptr);

    const auto all_heads = [&](auto holds) { return std::all_of(heads.begin(), heads.end(), holds); };
    const Personality *type = head_table[heads[0]].personality;
    GroupEntry &entry = element->entries[attribute];
    // A value that is marked as part of a range moves to wherever each fixture type has that range. The mark
    // is removed where this would change a head's level.
    if (!all_heads([&](uint32_t head) { return head_table[head].personality == type; }) ||
        is_mirrored(*type, attribute) || uint8_t(value.level))
        entry.flags &= ~GENTRY_RANGE_TYPE;
    // The group takes a time only if all its heads have the same one. Otherwise it goes without,
    // and the channels whose times don't match what the group plays stay in the cue.
    if (value.time.flags &&
        all_heads([&](uint32_t head) { return same_time(values.at(head).time, value.time); }))
        give_common_time(entry, value.time);
}

// Gives the channels that the new values of groups are meant to replace.
std::optional<std::vector<bool>> set_group_values(Scene &cue, uint32_t mode)
{
    const AttributeValues values = collect_values(cue, mode);
    std::map<int, GroupCover> covers;
    // The slots are counted for all attributes before the first group is set. 5000 different
    // values still pass; 5001 end the conversion.
    for (const auto &[attribute, heads] : values)
        if ((covers[attribute] = slots_by_value(heads)).value_slots.size() > most_values) {
            cmd_messagef2(1, "Q%i Too many different head values for attrib %s", cue.id,
                          attr_short_name(attribute));
            return {};
        }

    // Only a mark that a channel may go. Whether it does is decided in drop_replaced_channels, by
    // what the groups really play.
    std::vector<bool> replaced(size_t(channel_count), false);
    // Each attribute has a cover of its own, so a head can get its intensity from one group and
    // its colour from another.
    for (auto &[attribute, cover] : covers) {
        host_log_debug("Conv Q%i %s %s", cue.id, cue.name, attr_short_name(attribute));
        group_cover_candidates(cover, mode);
        // The result isn't needed: slots without a group are skipped below and their heads keep
        // their channels. Without COVER_PARTLY the search stops at the first slot that fails, but
        // the slots before it keep their groups.
        group_cover_slots(cover, mode);
        for (const GroupCover::Slot &slot : cover.value_slots) {
            const Group *group = group_by_id(slot.group);
            if (!group)
                continue;
            set_group_value(cue, *group, attribute, values.at(attribute));
            for (const HeadRecord *channel : group_channels(group))
                if (channel->attribute == attribute)
                    replaced[channel->index] = true;
        }
    }
    return replaced;
}

void drop_replaced_channels(Scene &cue, const std::vector<bool> &replaced)
{
    // The cue as its groups would play it, for comparison. If it can't be made, no channel is
    // dropped.
    Scene *played = gcue_expand_groups(&cue);
    if (!played)
        return;
    // The channel test comes first because it guards the index into the marks. Any difference in
    // value, palette or time keeps the entry.
    const auto is_redundant = [&](const ChannelEntry &entry) {
        const ChannelEntry *same =
            chan_valid(entry.channel) && replaced[entry.channel] ? entry_in(*played, entry.channel) : nullptr;
        return same && same->value == entry.value && same->palette == entry.palette &&
               same_time(own_time(*played, *same), own_time(cue, entry));
    };
    // Entries move down within the same arrays. The write places never pass i, so the entry and
    // time being tested are still the old ones. Times belong to the first time_count channels: of
    // 5 channels with 3 times, dropping the second leaves 4 channels with 2 times, still in step.
    uint32_t kept = 0;
    uint32_t kept_times = 0;
    for (uint32_t i = 0; i < cue.channel_count; ++i) {
        if (is_redundant(cue.channels[i]))
            continue;
        if (i < cue.time_count)
            cue.times[kept_times++] = cue.times[i];
        cue.channels[kept++] = cue.channels[i];
    }
    // The counts change only after the loop, since own_time checks each place against the old
    // time_count.
    cue.channel_count = kept;
    cue.time_count = kept_times;
    free_scene(played);
}

// ---- FX ----

// The first part of each head of an FX. A virtual dimmer stands for the head that it dims.
std::unordered_map<uint32_t, uint32_t> first_parts_by_head(const WaveInst &instance)
{
    std::unordered_map<uint32_t, uint32_t> dimmed_heads;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->vdim_channel)
            dimmed_heads.emplace(record->vdim_channel, record->head_start);
    std::unordered_map<uint32_t, uint32_t> parts;
    for (uint32_t i = 0; i < instance.part_count; ++i)
        if (const HeadRecord *record = head_patched_record(instance.parts[i].channel)) {
            const auto dimmed = dimmed_heads.find(record->index);
            // emplace keeps the entry that is already there, so a head with the parts 4, 5 and 6
            // is noted with 4.
            parts.emplace(dimmed == dimmed_heads.end() ? record->head_start : dimmed->second, i);
        }
    return parts;
}

// The groups that hold exactly the heads of an FX, by the first part of each one's first head.
std::map<uint32_t, uint16_t> groups_of_fx(const WaveInst &instance, uint32_t mode)
{
    const auto first_parts = first_parts_by_head(instance);
    GroupCover cover;
    for (const auto &[head, part] : first_parts) {
        // One head outside the selection rules out the whole FX, as it can't be converted in part.
        if ((mode & COVER_SELECTED_ONLY) && !(head_table[head].state & STATE_SELECTED))
            return {};
        // All heads go into one slot, since only membership counts here and not a value.
        cover.add_head(head, 0);
    }
    group_cover_candidates(cover, mode);
    // Heads beyond the groups would lose the FX.
    if (!group_cover_slots(cover, mode & ~COVER_PARTLY))
        return {};
    std::map<uint32_t, uint16_t> groups;
    // Ordered by first part, the groups follow one another as their first heads did in the FX.
    for (const GroupCover::Slot &slot : cover.value_slots)
        groups[first_parts.at(group_lamps(group_table[slot.group])[0])] = slot.group;
    return groups;
}

} // namespace

// Replaces the instance in its list by a copy with one set of parts for each group. When it
// returns 0, the old instance is still in place and unchanged.
int gcue_convert_fx(WaveInst **link, uint32_t mode)
{
    WaveInst *instance = *link;
    if (instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS)
        return 1;
    const auto groups = groups_of_fx(*instance, mode);
    const uint32_t attributes = instance->wave->attribute_count;
    // The last group has the highest first part, so if its parts lie within the FX, so do those of
    // the others. The second test keeps the new parts within the copied number. With 8 parts, 2
    // attributes and groups starting at 0 and 4, 4 + 2 and 2 * 2 both fit, and 4 parts result.
    if (groups.empty() || !attributes || groups.rbegin()->first + attributes > instance->part_count ||
        groups.size() * attributes > instance->part_count)
        return 0;
    WaveInst *converted = fxi_copy(instance);
    if (!converted)
        return 0;
    converted->part_count = 0;
    for (const auto &[first_part, group] : groups)
        for (uint32_t i = 0; i < attributes; ++i) {
            // Read from the old instance, because the copy's own parts are being overwritten from
            // the start. Everything but the channel is kept; that field now holds a group number.
            WavePart &part = converted->parts[converted->part_count++] = instance->parts[first_part + i];
            part.channel = group;
        }
    converted->settings2 |= WAVE_INST_SETTINGS2_USE_GROUPS | WAVE_INST_SETTINGS2_GROUP_SPREAD_ALL_CHANS;
    // The copy must take over the rest of the list before the old instance is freed.
    converted->next = instance->next;
    *link = converted;
    free_wave_inst(instance);
    return 1;
}

// Channels first, then FX. When an attribute has too many values, it returns 0 before either is
// touched. Otherwise it returns 1 only if no channel is left and each FX runs on groups; a 0 can
// therefore also mean that part of the cue was converted.
int gcue_convert_cue(Scene **slot, uint32_t mode)
{
    if (!slot || !*slot)
        return 0;
    Scene &cue = **slot;
    const HostBusy busy;
    const auto replaced = set_group_values(cue, mode);
    if (!replaced)
        return 0;
    drop_replaced_channels(cue, *replaced);
    bool all = cue.channel_count == 0;
    // Walks by the address of the link, because gcue_convert_fx can put another instance there and
    // free the old one. The step to the next then reads from the new instance.
    for (WaveInst **link = &cue.fx; *link; link = &(*link)->next) {
        host_log_debug("Conv Q%i %s FX %s", cue.id, cue.name, (*link)->wave->name);
        if (gcue_convert_fx(link, mode))
            continue;
        host_log_debug("No group match");
        all = false;
    }
    cue_announce(&cue);
    host_show_changed();
    return all;
}
