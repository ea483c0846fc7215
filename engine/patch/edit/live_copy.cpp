/*
 * Works out, for each channel of a cue, which channel of a group's heads takes its value and how
 * the value is converted. live_copy_build finds the group and expands a cue that has groups;
 * live_copy_of_channels then feeds the channels in cue order to one LiveCopyPlan. The plan
 * remembers heads and value maps from call to call, so it must serve the whole cue, and the order
 * of the channels decides which head gets which turn. The finished entries and maps are copied
 * into a single LiveCopy.
 */
#include "engine/patch/live_copy.h"

#include <map>
#include <vector>

#include "engine/foundation/tables/block.h"
#include "engine/patch/part_intensities.h"
#include "engine/show/cues/value_conversion.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/group_programming.h"

LiveCopy *alloc_live_copy(uint32_t entry_count, uint32_t map_count, uint32_t map_size)
{
    // Multiplied in 64 bits, since 65536 maps of 65536 bytes would wrap to 0 in 32.
    const uint64_t map_bytes = uint64_t(map_count) * map_size;
    auto *copy = new_record<LiveCopy>("live copy", array_bytes<LiveCopyEntry>(entry_count) +
                                                       array_bytes<uint8_t>(map_bytes));
    if (!copy)
        return nullptr;
    // Entries and maps lie in the same block as the record, so the sizes taken here must match
    // those asked for above.
    BlockArrays arrays(copy);
    copy->entry_count = entry_count;
    copy->entries = arrays.take<LiveCopyEntry>(entry_count);
    copy->map_count = map_count;
    copy->map_size = map_size;
    copy->maps = arrays.take<uint8_t>(map_bytes);
    return copy;
}

namespace
{

// Pairs the cue's heads with the group's heads. A type found in the group is matched with its own
// kind; any other type goes to heads of first_type.
class LiveCopyPlan
{
public:
    explicit LiveCopyPlan(const Group &group)
    {
        for (uint32_t index : group_heads(&group)) {
            if (const HeadRecord *head = head_patched_record(index)) {
                // The type of the group's first patched head stays the fallback for all types that
                // the group lacks.
                first_type = first_type ? first_type : head->personality;
                targets[head->personality].push_back(int(index));
            }
        }
    }

    LiveCopyEntry entry_for(uint32_t channel)
    {
        const HeadRecord *from = head_patched_record(channel);
        // The entry for a channel without a target carries its default value in 16 bits: 128
        // becomes 32768. An unpatched channel carries 0.
        const LiveCopyEntry none = {0, LIVE_COPY_NO_TARGET, from ? uint8_t(from->default_value) * 256u : 0};
        // Fine channels leave before turn_of, so they never open a turn for their head. An empty
        // group has no first_type and gets no targets.
        if (!from || !first_type || chan_is_fine(from->chan_type))
            return none;
        const bool own_type = targets.count(from->personality);
        const std::vector<int> &heads = targets[own_type ? from->personality : first_type];
        // When the cue has more heads than the group, the turns wrap: with three heads in the
        // group, the cue's fourth head has turn 3 and goes to 3 % 3 = 0, the first one.
        const int head = heads[turn_of(*from) % heads.size()];
        // Heads of one type have the same channel layout, so the offset alone finds the target.
        if (own_type)
            return {uint32_t(head + from->head_offset), LIVE_COPY_DIRECT, 0};
        const HeadRecord *to = counterpart(*from, head);
        return to && !attribute_is_control(from->attribute) ? converted(*from, *to) : none;
    }

    // A LIVE_COPY_MAPPED entry holds an index into this list.
    std::vector<ValueMap> maps;

private:
    // The place of the channel's head among the cue's heads of its type.
    size_t turn_of(const HeadRecord &record)
    {
        auto &heads = turns[record.personality];
        // A new head gets the number of heads seen so far, and a known one keeps its number, so
        // all channels of a head land on the same target head.
        return heads.try_emplace(record.head_start, heads.size()).first->second;
    }

    static const HeadRecord *counterpart(const HeadRecord &from, int head)
    {
        const HeadRecord *found = nullptr;
        for (const HeadRecord &record : head_records(head)) {
            if (record.attribute != from.attribute || chan_is_fine(record.chan_type))
                continue;
            // The same element wins at once; otherwise the first channel with the attribute is
            // used, and null tells that the head has none.
            if (record.element == from.element)
                return &record;
            found = found ? found : &record;
        }
        return found;
    }

    LiveCopyEntry converted(const HeadRecord &from, const HeadRecord &to)
    {
        const Personality &source = *from.personality, &target = *to.personality;
        const int attribute = from.attribute;
        const LiveCopyEntry direct = {to.index, LIVE_COPY_DIRECT, 0};
        if (attribute == ATTRIB_INTENSITY || pers_lacks_emitter(target, attribute))
            return direct;
        if (attribute == ATTRIB_PAN || attribute == ATTRIB_TILT) {
            const auto travel = uint32_t(pers_travel(source, attribute));
            const uint32_t factor = travel ? uint32_t(pers_travel(target, attribute)) * 65536 / travel : 0;
            // The factor is 0 when a type has no travel for this attribute, and the value then
            // goes over unchanged.
            return factor ? LiveCopyEntry{to.index, LIVE_COPY_SCALED, factor} : direct;
        }
        if (attribute_mixes_colour(attribute))
            return pers_mix_differently(source, target) ? LiveCopyEntry{to.index, LIVE_COPY_INVERTED, 0}
                                                        : direct;
        // A map needs ranges on both sides.
        if (!head_person_channel(from).range_count || !head_person_channel(to).range_count)
            return direct;
        // One map serves all channels with the same source type and attribute, built from the
        // first pair met. The key can leave out the target type, because conversions only go to
        // heads of first_type.
        const auto [number, is_new] = map_numbers.try_emplace({&source, attribute}, uint32_t(maps.size()));
        if (is_new)
            attrib_map_between_types(&target, to.head_offset, &source, from.head_offset,
                                     maps.emplace_back().data());
        return {to.index, LIVE_COPY_MAPPED, number->second};
    }

    const Personality *first_type = nullptr;
    std::map<const Personality *, std::vector<int>> targets;
    std::map<const Personality *, std::map<uint32_t, size_t>> turns;
    std::map<std::pair<const Personality *, int>, uint32_t> map_numbers;
};

LiveCopy *live_copy_of_channels(const Group &group, const Scene &cue)
{
    LiveCopyPlan plan(group);
    std::vector<LiveCopyEntry> entries;
    for (const ChannelEntry &entry : std::span(cue.channels, cue.channel_count))
        entries.push_back(plan.entry_for(entry.channel));
    // Allocated only now, because the number of maps is known once all entries are made. Entry i
    // belongs to channel i of the cue.
    LiveCopy *copy = alloc_live_copy(cue.channel_count, uint32_t(plan.maps.size()), sizeof(ValueMap));
    if (!copy)
        return nullptr;
    std::ranges::copy(entries, copy->entries);
    for (size_t i = 0; i < plan.maps.size(); ++i)
        std::ranges::copy(plan.maps[i], copy->maps + i * sizeof(ValueMap));
    return copy;
}

} // namespace

LiveCopy *live_copy_build(const LiveCopyRequest *request, const Scene *cue)
{
    const Group *group = request && cue ? group_by_id(request->group) : nullptr;
    if (!group)
        return nullptr;
    // Only a cue with groups needs expanding; its entries then follow the channels of the expanded
    // scene.
    if (!cue->groups)
        return live_copy_of_channels(*group, *cue);
    Scene *expanded = gcue_expand(cue, 1, 0);
    LiveCopy *copy = expanded ? live_copy_of_channels(*group, *expanded) : nullptr;
    // The copy holds numbers and its own maps, nothing that points into the scene, so the scene
    // can go.
    free_scene(expanded);
    return copy;
}
