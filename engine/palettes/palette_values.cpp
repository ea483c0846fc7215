// What a palette means for a head, also for one that was never recorded into it.

#include "engine/palettes/palettes.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "engine/palettes/groups/mirrored.h"
#include "engine/personality/edit/ranges.h"
#include "engine/programmer/selection.h"

namespace
{

// Attributes that mean the same on every fixture. Gobo and wheel positions don't.
constexpr int shared_attributes[] = {
    ATTRIB_INTENSITY, ATTRIB_PAN,    ATTRIB_TILT,  ATTRIB_ZOOM,  ATTRIB_CYAN,
    ATTRIB_MAGENTA,   ATTRIB_YELLOW, ATTRIB_WHITE, ATTRIB_AMBER, ATTRIB_UVLIME,
};

// The channel of the same kind where the attribute first comes in the head, 0 = none.
uint32_t first_occurrence(const HeadRecord &record)
{
    if (record.attribute < 0 || record.attribute >= PERSON_ATTRIBUTES || (record.chan_type & CHAN_24BIT))
        return 0;
    const int row = record.attribute + (record.chan_type & CHAN_16LO ? PERSON_ATTRIBUTES : 0);
    const int offset = record.personality->attribute_channels[row];
    const int64_t channel = int64_t(record.index) - record.head_offset + offset;
    return offset != PERSON_NO_CHANNEL && chan_valid(channel) ? uint32_t(channel) : 0;
}

uint32_t head_element_attr_channel(const HeadRecord &record, int element)
{
    for (const HeadRecord &candidate : head_records(int(record.index) - record.head_offset))
        if (candidate.element == element && is_same_kind(candidate, record))
            return candidate.index;
    return record.index;
}

// The entry that serves a channel, by either way of looking one up.
template <typename Lookup>
const ChannelEntry *serving_entry(const Palette *palette, int channel, Lookup entry_of)
{
    const ChannelEntry *entry = entry_of(palette, uint32_t(channel));
    const HeadRecord *record = head_patched_record(channel);
    if (!entry && record && record->element) {
        entry = entry_of(palette, first_occurrence(*record));
        if (!entry)
            entry = entry_of(palette, head_element_attr_channel(*record, 1));
    }
    return entry;
}

int default_value(uint32_t channel)
{
    const HeadRecord *record = head_patched_record(channel);
    return record && (record->default_value & PERSON_VALUE_SET) ? uint8_t(record->default_value) : 0;
}

// The entries that can stand in for a channel that the palette doesn't hold.
struct StandIns {
    const ChannelEntry *same_type = nullptr;
    const ChannelEntry *any_type = nullptr;
};

StandIns search_stand_ins(const Palette *palette, const HeadRecord &record)
{
    const bool shared = std::ranges::find(shared_attributes, record.attribute) != std::end(shared_attributes);
    StandIns found;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        const HeadRecord *other = head_patched_record(entry.channel);
        if (!other || !is_same_kind(*other, record))
            continue;
        if (other->personality == record.personality)
            return {&entry, nullptr};
        if (shared && !found.any_type)
            found.any_type = &entry;
    }
    return found;
}

int open_lookups;
std::map<std::tuple<const Palette *, const Personality *, int>, StandIns> known_stand_ins;

StandIns stand_ins_for(const Palette *palette, const HeadRecord &record)
{
    if (!open_lookups)
        return search_stand_ins(palette, record);
    const auto [known, added] =
        known_stand_ins.try_emplace({palette, record.personality, record.head_offset});
    if (added)
        known->second = search_stand_ins(palette, record);
    return known->second;
}

// Full red is no cyan at all: between emitters and filters a colour value has to be turned round.
int borrowed_value(int value, const HeadRecord &source, const HeadRecord &target)
{
    const auto attribute = uint32_t(target.attribute);
    const bool turned =
        attribute_is_rgb(*source.personality, attribute) != attribute_is_rgb(*target.personality, attribute);
    return turned ? UINT8_MAX - value : value;
}

// For heads that take their colour as CIE x and y. -1 when the palette or the head has none.
int level_from_xy(const Palette *palette, const HeadRecord &record)
{
    const Personality &personality = *record.personality;
    if ((palette->id & PALETTE_TYPE_MASK) != PALETTE_COLOUR || !(palette->flags & PALETTE_XY) ||
        !(personality.options2 & HEAD_OPTIONS2_CIE_XY) ||
        (record.attribute != ATTRIB_CYAN && record.attribute != ATTRIB_MAGENTA))
        return -1;
    const bool is_x = record.attribute == ATTRIB_CYAN;
    const float scale = is_x ? personality.cie_max_x : personality.cie_max_y;
    const float level = 65535 * palette->coordinates[is_x ? 0 : 1] / (scale > 0 ? scale : 1);
    return level > 0 ? int(std::min(level, 65535.0f)) : 0; // also for what is no number
}

int level_from_extra(const Palette *palette, const HeadRecord &record)
{
    const PaletteExtra *extra = palette->extra;
    const int attribute = record.attribute;
    if (!pal_has_generic_value(palette, attribute))
        return -1;
    const int level = int(std::min(extra->level[attribute], 65535u));
    const uint32_t type = extra->flags[attribute] & PERSON_RANGE_TYPE_MASK;
    return type ? level_in_range(int(record.index), level, type, extra->range_position[attribute])
                : mirrored_level(*record.personality, attribute, level);
}

} // namespace

PaletteLookups::PaletteLookups()
{
    ++open_lookups;
}

PaletteLookups::~PaletteLookups()
{
    if (!--open_lookups)
        known_stand_ins.clear();
}

ChannelEntry *pal_own_entry(const Palette *palette, uint32_t channel)
{
    if (!palette || !channel)
        return nullptr;
    const auto entries = pal_entries(palette);
    // Channels are mostly asked for in their order.
    for (const size_t position : {size_t(palette->cached_position), palette->cached_position + size_t(1)})
        if (position < entries.size() && entries[position].channel == channel) {
            palette->cached_position = uint32_t(position);
            return &entries[position];
        }
    const auto found = std::ranges::lower_bound(entries, channel, {}, &ChannelEntry::channel);
    if (found == entries.end() || found->channel != channel)
        return nullptr;
    palette->cached_position = uint32_t(found - entries.begin());
    return &*found;
}

bool pal_has_generic_value(const Palette *palette, int attribute)
{
    return palette->extra && attribute_valid(attribute) &&
           (palette->extra->flags[attribute] & PALETTE_EXTRA_PRESENT);
}

int pal_generic_level(const Palette *palette, const HeadRecord &channel)
{
    const int level = level_from_xy(palette, channel);
    return level >= 0 ? level : level_from_extra(palette, channel);
}

const ChannelEntry *pal_serving_entry(const Palette *palette, int channel)
{
    return serving_entry(palette, channel, pal_ordered_entry);
}

uint32_t pal_find_head_entry(int channel, const Palette *palette)
{
    const ChannelEntry *entry = pal_serving_entry(palette, channel);
    return entry ? uint32_t(entry - palette->entries) : PALETTE_NO_ENTRY;
}

int pal_head_values(int channel, int id, int *matched)
{
    const Palette *palette = pal_by_id(id);
    if (!palette || (!palette->count && !palette->extra))
        return 0;

    auto last_tried = uint32_t(channel);
    const ChannelEntry *entry = pal_own_entry(palette, last_tried);
    const HeadRecord *record = head_patched_record(channel);
    if (!entry && matched && record) {
        if (record->element) {
            last_tried = first_occurrence(*record);
            entry = pal_own_entry(palette, last_tried);
        }
        const StandIns stand_ins = entry ? StandIns{entry} : stand_ins_for(palette, *record);
        if (const int level = stand_ins.same_type ? -1 : pal_generic_level(palette, *record); level >= 0) {
            *matched = 0;
            return level_byte(*record, level);
        }
        entry = stand_ins.same_type ? stand_ins.same_type : stand_ins.any_type;
    }
    if (matched)
        *matched = entry ? int(entry->channel) : 0;
    if (!entry)
        return default_value(last_tried);
    const HeadRecord *source = head_patched_record(entry->channel);
    return record && source ? borrowed_value(entry->value, *source, *record) : entry->value;
}

int pal_element_values(int channel, int id, int *bytes)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    if (chan_is_fine(record->chan_type))
        for (const HeadRecord &candidate : head_records(channel - record->head_offset))
            if (candidate.attribute == record->attribute && candidate.element == record->element &&
                !chan_is_fine(candidate.chan_type)) {
                record = &candidate;
                break;
            }

    int matched = 0;
    const int level = pal_head_values(int(record->index), id, &matched) << 8;
    const HeadRecord *source = head_patched_record(matched);
    const bool wide = source && (source->chan_type & CHAN_16BIT) && source->fine_channel;
    if (bytes)
        *bytes = wide ? 2 : 1;
    return wide ? level | borrowed_value(pal_head_values(int(source->fine_channel), id, nullptr), *source,
                                         *record)
                : level;
}

int pal_value_for_channel(uint8_t *value, int channel, int id)
{
    const Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    if (const ChannelEntry *entry = pal_serving_entry(palette, channel))
        *value = entry->value;
    return 1;
}

int pal_has_head(int id, int channel)
{
    const Palette *palette = pal_by_id(id);
    // Copied heads ask for a palette of each type in turn, which the head order would be set anew for.
    const ChannelEntry *entry = serving_entry(palette, channel, pal_own_entry);
    if (!entry)
        return 0;
    head_table[channel].prog_palette = palette->id;
    head_table[channel].prog_level = entry->value;
    return 1;
}

int pal_has_either_channel(int channel, int other, Palette **slot)
{
    return slot && *slot &&
           (pal_own_entry(*slot, uint32_t(channel)) || pal_own_entry(*slot, uint32_t(other)));
}

int pal_head_data_contained(const Palette *palette, const Palette *part, int channel)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!palette || !part || !record)
        return 0;
    for (const HeadRecord &own : head_records(channel - record->head_offset)) {
        const ChannelEntry *wanted = pal_own_entry(part, own.index);
        const ChannelEntry *entry = pal_own_entry(palette, own.index);
        if (wanted && (!entry || entry->value != wanted->value))
            return 0;
    }
    return 1;
}

int pal_select_heads(int id)
{
    const Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    SelectionEdit edit;
    sel_clear_all();
    for (const ChannelEntry &entry : pal_entries(palette))
        if (head_patched_record(entry.channel))
            sel_add_head(int(entry.channel));
    return 1;
}
