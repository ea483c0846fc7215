// FX instances: copies, and where in its cycle each head stands.

#include <algorithm>
#include <iterator>
#include <span>
#include <vector>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/show/cues/fx.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/groups.h"

namespace
{

constexpr uint32_t cycle = 1000;
constexpr uint16_t segments_are_chunks = 0x8000;

// The position of a head in the cycle. The instance's segments make heads share positions.
uint32_t segment_position(uint16_t segments, uint32_t position, uint32_t count)
{
    // With segments 2 the size is 3: heads 0 to 2 share position 0, heads 3 to 5 position 1. With
    // 0x8002 and 12 heads there are 3 chunks, and head 4 gets 4 * 3 / 12 = 1. With 0 each head has
    // its own position.
    const uint32_t size = (segments & ~segments_are_chunks) + 1u;
    return segments & segments_are_chunks ? position * size / std::max(count, 1u) : position / size;
}

// Spreads the heads over the cycle.
void lay_out_offsets(WaveInst &instance)
{
    const std::span<WavePart> parts(instance.parts, instance.part_count);
    const auto starts_head = [](const WavePart &part) { return (part.flags & WAVE_PART_FIRST) != 0; };
    const auto heads = uint32_t(std::count_if(parts.begin(), parts.end(), starts_head));
    // The last head has the highest position, so one more than that is the number of positions. An
    // instance without marked heads counts as one position, which also keeps the division below
    // from dividing by zero.
    const uint32_t positions = heads ? segment_position(instance.segments, heads - 1, heads) + 1 : 1;
    // Four heads without segments and with fx_spread 0 are 1000 / 4 = 250 apart and get offsets 0,
    // 250, 500 and 750, plus the instance's own offset.
    const uint32_t distance = instance.fx_spread ? instance.fx_spread : cycle / positions;

    uint32_t started = 0;
    for (WavePart &part : parts) {
        started += starts_head(part);
        // Parts that stand before the first marked one count as head 0; without this the
        // subtraction would wrap.
        const uint32_t head = started ? started - 1 : 0;
        const uint32_t position = segment_position(instance.segments, head, heads);
        // The remainder wraps positions past the end of the cycle to its start: 900 + 250 becomes
        // 150.
        part.offset = uint16_t((instance.offset + uint64_t(position) * distance) % cycle);
    }
    instance.run_flags &= uint16_t(~WAVE_RUN_LAY_OUT);
}

// Adds the parts of one group for all its heads. `entries` holds one for each attribute of the wave.
void append_heads(std::vector<WavePart> &parts, const WavePart *entries, const Wave &wave)
{
    // The entries of one element share the group id, so the first one is enough. A group that
    // doesn't exist adds no parts.
    const uint32_t id = entries[0].channel;
    const Group *group = group_by_id(int(id));
    for (uint32_t head : group ? group_lamps(group) : std::vector<uint32_t>()) {
        uint16_t first = WAVE_PART_FIRST;
        for (int attribute = 0; attribute < wave.attribute_count; ++attribute) {
            // Channel 0 means that there is nothing to run for this attribute. `first` stays set
            // until a part is really added, so the mark lands on the head's first existing channel
            // even if its first attribute is skipped.
            const auto channel = uint32_t(head_value_channel(int(head), int(wave.attributes[attribute])));
            if (!channel)
                continue;
            WavePart part = entries[attribute];
            part.channel = channel;
            part.flags = uint16_t((part.flags & ~WAVE_PART_FIRST) | first);
            parts.push_back(part);
            first = 0;
        }
    }
}

// Makes a new instance with the settings of `instance` and its own copy of `parts`. The wave is
// shared, not copied. Returns null if the allocation fails.
WaveInst *with_parts(const WaveInst &instance, const WavePart *parts, uint32_t count)
{
    WaveInst *copy = alloc_wave_inst(count);
    if (!copy)
        return nullptr;
    // The assignment of the whole struct overwrites the pointer to the new part array, so it is
    // kept here and put back afterwards.
    WavePart *own_parts = copy->parts;
    *copy = instance;
    copy->next = nullptr;
    copy->parts = own_parts;
    copy->part_count = count;
    std::copy_n(parts, count, own_parts);
    return copy;
}

} // namespace

void fxi_free_list(Scene *scene)
{
    while (WaveInst *instance = scene->fx) {
        // The link is read before the instance that holds it is freed.
        scene->fx = instance->next;
        free_wave_inst(instance);
    }
    scene->fx_count = 0;
}

namespace
{

// Removes a part. If it was the first of its head, the next part is marked as the first.
void remove_part(WaveInst &instance, uint32_t position)
{
    // The mark has to survive, because lay_out_offsets counts heads by it. If the removed part was
    // its head's only one, the next part has the mark already and nothing changes.
    WavePart *part = instance.parts + position;
    WavePart *end = instance.parts + instance.part_count;
    if (part + 1 != end)
        part[1].flags |= part->flags & WAVE_PART_FIRST;
    std::copy(part + 1, end, part);
    --instance.part_count;
}

int remove_channel(WaveInst &instance, uint32_t channel)
{
    int removed = 0;
    // Goes backwards, so that a removal moves down only parts that have been looked at already.
    for (uint32_t i = instance.part_count; i-- > 0;) {
        if (instance.parts[i].channel == channel) {
            remove_part(instance, i);
            ++removed;
        }
    }
    return removed;
}

} // namespace

static int remove_from_fx(Scene *scene, uint32_t channel, bool on_groups)
{
    int removed = 0;
    // `link` points at the pointer that leads to the current instance, so the first instance is
    // unlinked in the same way as a later one.
    for (WaveInst **link = &scene->fx; *link;) {
        WaveInst *instance = *link;
        const bool of_groups = instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS;
        const int parts = of_groups == on_groups ? remove_channel(*instance, channel) : 0;
        removed += parts;
        // An instance is freed only if it lost parts in this call and has none left; after a
        // removal `link` stays, as it leads to the next instance already.
        if (!parts || instance->part_count) {
            link = &instance->next;
            continue;
        }
        *link = instance->next;
        --scene->fx_count;
        free_wave_inst(instance);
    }
    return removed;
}

int fxi_remove_channel(Scene *scene, int channel)
{
    return remove_from_fx(scene, uint32_t(channel), false);
}

int fxi_remove_group(Scene *scene, int group)
{
    return remove_from_fx(scene, uint32_t(group), true);
}

WaveInst *fxi_copy(const WaveInst *instance)
{
    return with_parts(*instance, instance->parts, instance->part_count);
}

void fxi_copy_list(const Scene *source, Scene *destination)
{
    WaveInst **link = &destination->fx;
    // Copies go behind the FX that the destination has, in the order of the source.
    while (*link)
        link = &(*link)->next;
    for (const WaveInst *instance = source->fx; instance; instance = instance->next) {
        *link = fxi_copy(instance);
        // Without memory the copying stops. The list is still ended by null and fx_count covers
        // just the copies made.
        if (!*link)
            return;
        link = &(*link)->next;
        ++destination->fx_count;
    }
}

// Overwrites period, proportion and size of each part with those of the instance, so values set on
// single parts are lost, and then lays out the offsets again.
void fxi_prepare_checked(WaveInst *instance, int)
{
    constexpr uint16_t all_marked = 0x2;
    if (!instance)
        return;
    for (uint32_t i = 0; i < instance->part_count; ++i) {
        WavePart &part = instance->parts[i];
        part.period = instance->period;
        part.proportion = instance->proportion;
        part.size = instance->size;
        part.flags =
            uint16_t((part.flags & ~WAVE_PART_MARK) | (instance->settings & all_marked ? WAVE_PART_MARK : 0));
    }
    lay_out_offsets(*instance);
}

// Gives a new instance whose parts are head channels, which the caller must free. One that runs on
// groups has each group replaced by its heads; another is copied as it is. The result is null if
// the groups yield no channel, the attribute count is out of range or memory runs out.
WaveInst *fxi_build_parts(const WaveInst *instance)
{
    constexpr uint32_t group_settings =
        WAVE_INST_SETTINGS2_USE_GROUPS | WAVE_INST_SETTINGS2_GROUP_SPREAD_WITHIN_GROUPS |
        WAVE_INST_SETTINGS2_GROUP_SPREAD_ALL_CHANS | WAVE_INST_SETTINGS2_GROUP_SPREAD_H |
        WAVE_INST_SETTINGS2_GROUP_SPREAD_V;
    if (!(instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS))
        return fxi_copy(instance);
    const uint32_t attributes = instance->wave->attribute_count;
    if (!attributes || attributes > EFFECT_ATTRIBUTES)
        return nullptr;

    std::vector<WavePart> parts;
    // Each group takes one part for each attribute. With 3 attributes and 7 parts, two groups are
    // used and the incomplete rest is left out.
    for (uint32_t i = 0; i + attributes <= instance->part_count; i += attributes)
        append_heads(parts, instance->parts + i, *instance->wave);
    WaveInst *built = parts.empty() ? nullptr : with_parts(*instance, parts.data(), uint32_t(parts.size()));
    if (!built)
        return nullptr;
    // The parts hold channels now. With the group bit still set they would be read as group ids.
    built->settings2 &= ~group_settings;
    lay_out_offsets(*built);
    return built;
}

// ---- Directions and palettes ----

constexpr int has_mode = 0x4;
constexpr int mode_shift = 8;
constexpr int mode_mask = 0x3 << mode_shift;

// Flags 0x204 give mode 1 + 2 = 3. Without the 0x4 bit the mode is 0, whatever the two mode bits
// hold.
int fx_flag_mode(int flags)
{
    return flags & has_mode ? 1 + ((flags & mode_mask) >> mode_shift) : 0;
}

int fx_set_flag_mode(int flags, int mode)
{
    // The old mode goes first, so a mode outside 1 to 4 leaves none set. Mode 3 sets 0x204; the
    // other flags stay.
    flags &= ~(has_mode | mode_mask);
    return mode >= 1 && mode <= 4 ? flags | has_mode | (mode - 1) << mode_shift : flags;
}

int fxi_kind_code(const WaveInst *instance)
{
    constexpr int bounces = 16;
    // The upper half of `type` holds the wave's second flags: 0x02040000 has mode 3 and gives code
    // 19.
    const int mode = fx_flag_mode(int(instance->type >> 16));
    return mode ? bounces + mode : 0;
}

int wave_palette_ref_count(const WaveInst *instance)
{
    // Counts up to the last entry that isn't 0, so gaps are included: 5, 0, 7 and then zeros give
    // 3. The result is at least 1, even if all entries are 0.
    int count = int(std::size(instance->palettes));
    while (count > 1 && !instance->palettes[count - 1])
        --count;
    return count;
}
