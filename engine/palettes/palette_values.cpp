// What a palette means for a head, also for one that was never recorded into it.

#include "engine/palettes/palettes.h"

#include <algorithm>

#include "engine/palettes/groups/mirrored.h"
#include "engine/personality/edit/ranges.h"
#include "engine/programmer/selection.h"

namespace
{

constexpr uint32_t width_bits = CHAN_16BIT | CHAN_16LO | CHAN_24BIT;

// Attributes that mean the same on every fixture. Gobo and wheel positions don't.
constexpr int shared_attributes[] = {
    ATTRIB_INTENSITY, ATTRIB_PAN,    ATTRIB_TILT,  ATTRIB_ZOOM,  ATTRIB_CYAN,
    ATTRIB_MAGENTA,   ATTRIB_YELLOW, ATTRIB_WHITE, ATTRIB_AMBER, ATTRIB_UVLIME,
};

const ChannelEntry *own_entry(const Palette *palette, uint32_t channel)
{
    const auto entries = pal_entries(palette);
    const auto found =
        std::lower_bound(entries.begin(), entries.end(), ChannelEntry{channel, 0, 0, 0}, pal_cmp_entry);
    return channel && found != entries.end() && found->channel == channel ? &*found : nullptr;
}

bool same_kind(const HeadRecord &a, const HeadRecord &b)
{
    return a.attribute == b.attribute && (a.chan_type & width_bits) == (b.chan_type & width_bits);
}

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

uint32_t channel_in_element_1(const HeadRecord &record)
{
    for (const HeadRecord &candidate : head_records(int(record.index) - record.head_offset))
        if (candidate.element == 1 && same_kind(candidate, record))
            return candidate.index;
    return record.index;
}

int default_value(uint32_t channel)
{
    const HeadRecord *record = head_patched_record(channel);
    return record && (record->default_value & PERSON_VALUE_SET) ? uint8_t(record->default_value) : 0;
}

int byte_of(const HeadRecord &record, int level)
{
    return record.chan_type & CHAN_16LO ? level & 0xFF : level >> 8 & 0xFF;
}

const ChannelEntry *entry_of_same_type(const Palette *palette, const HeadRecord &record)
{
    for (const ChannelEntry &entry : pal_entries(palette)) {
        const HeadRecord *other = head_patched_record(entry.channel);
        if (other && other->personality == record.personality && same_kind(*other, record))
            return &entry;
    }
    return nullptr;
}

const ChannelEntry *entry_of_any_type(const Palette *palette, const HeadRecord &record)
{
    const auto end = std::end(shared_attributes);
    if (std::find(std::begin(shared_attributes), end, record.attribute) == end)
        return nullptr;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        const HeadRecord *other = head_patched_record(entry.channel);
        if (other && same_kind(*other, record))
            return &entry;
    }
    return nullptr;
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
    if (!extra || attribute < 0 || attribute >= PERSON_ATTRIBUTES || !(extra->flags[attribute] & 1))
        return -1;
    const int level = int(std::min(extra->level[attribute], 65535u));
    const uint32_t type = extra->flags[attribute] & PERSON_RANGE_TYPE_MASK;
    return type ? range_scale_level(int(record.index), level, type, extra->range_position[attribute])
                : mirrored_level(*record.personality, attribute, level);
}

} // namespace

uint32_t pal_find_head_entry(int channel, const Palette *palette)
{
    if (!palette || !chan_valid(channel))
        return PALETTE_NO_ENTRY;
    const ChannelEntry *entry = own_entry(palette, uint32_t(channel));
    const HeadRecord *record = head_patched_record(channel);
    if (!entry && record && record->element) {
        entry = own_entry(palette, first_occurrence(*record));
        if (!entry)
            entry = own_entry(palette, channel_in_element_1(*record));
    }
    return entry ? uint32_t(entry - palette->entries) : PALETTE_NO_ENTRY;
}

int pal_head_values(int channel, int id, int *matched)
{
    const Palette *palette = pal_by_id(id);
    if (!palette || (!palette->count && !palette->extra))
        return 0;

    auto last_tried = uint32_t(channel);
    const ChannelEntry *entry = own_entry(palette, last_tried);
    const HeadRecord *record = head_patched_record(channel);
    if (!entry && matched && record) {
        if (record->element) {
            last_tried = first_occurrence(*record);
            entry = own_entry(palette, last_tried);
        }
        if (!entry)
            entry = entry_of_same_type(palette, *record);
        if (!entry) {
            int level = level_from_xy(palette, *record);
            if (level < 0)
                level = level_from_extra(palette, *record);
            if (level >= 0) {
                *matched = 0;
                return byte_of(*record, level);
            }
            entry = entry_of_any_type(palette, *record);
        }
    }
    if (matched)
        *matched = entry ? int(entry->channel) : 0;
    return entry ? entry->value : default_value(last_tried);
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
    return wide ? level | (pal_head_values(int(source->fine_channel), id, nullptr) & 0xFF) : level;
}

int pal_value_for_channel(uint8_t *value, int channel, int id)
{
    const Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    const uint32_t position = pal_find_head_entry(channel, palette);
    if (position < palette->count)
        *value = palette->entries[position].value;
    return 1;
}

int pal_has_head(int id, int channel)
{
    const Palette *palette = pal_by_id(id);
    const uint32_t position = pal_find_head_entry(channel, palette);
    if (position == PALETTE_NO_ENTRY)
        return 0;
    head_table[channel].prog_palette = palette->id;
    head_table[channel].prog_level = palette->entries[position].value;
    return 1;
}

int pal_has_either_channel(int channel, int other, Palette **slot)
{
    return slot && *slot && (own_entry(*slot, uint32_t(channel)) || own_entry(*slot, uint32_t(other)));
}

int pal_head_data_contained(const Palette *palette, const Palette *part, int channel)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!palette || !part || !record)
        return 0;
    for (const HeadRecord &own : head_records(channel - record->head_offset)) {
        const ChannelEntry *wanted = own_entry(part, own.index);
        const ChannelEntry *entry = own_entry(palette, own.index);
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
