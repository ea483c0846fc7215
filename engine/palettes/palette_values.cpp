// What a palette means for a head, also for one that was never recorded into it.

#include "engine/show/palettes/palettes.h"

#include <algorithm>
#include <map>
#include <span>
#include <tuple>
#include <vector>

#include "engine/palettes/palette_expansion.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/programmer/selection.h"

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
    // Attributes without a row in attribute_channels, and channels marked CHAN_24BIT, have no
    // first occurrence. The check has to precede the indexing below.
    if (record.attribute < 0 || record.attribute >= PERSON_ATTRIBUTES || (record.chan_type & CHAN_24BIT))
        return 0;
    // The table has a second block of PERSON_ATTRIBUTES rows for CHAN_16LO channels. Its offsets
    // count from the start of the head, which is index minus head_offset: channel 105 with
    // head_offset 4 starts at 101, so an offset of 2 gives channel 103.
    const int row = record.attribute + (record.chan_type & CHAN_16LO ? PERSON_ATTRIBUTES : 0);
    const int offset = record.personality->attribute_channels[row];
    const int64_t channel = int64_t(record.index) - record.head_offset + offset;
    return offset != PERSON_NO_CHANNEL && chan_valid(channel) ? uint32_t(channel) : 0;
}

// Looks through the whole head for a channel of the same kind in the given element. Without one it
// gives back the channel itself, so that the look-up in serving_entry just misses once more.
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
    // Channels of element 0 stop at their own entry. Those of other elements fall back, first to
    // the place where the attribute first comes in the head, then to element 1, so one recorded
    // value can serve elements that have none.
    if (!entry && record && record->element) {
        entry = entry_of(palette, first_occurrence(*record));
        if (!entry)
            entry = entry_of(palette, head_element_attr_channel(*record, 1));
    }
    return entry;
}

// A default counts only with PERSON_VALUE_SET, as the flag lies beside the value in the same
// field. The cast keeps the low eight bits. Unpatched channels and unset defaults give 0.
int default_value(uint32_t channel)
{
    const HeadRecord *record = head_patched_record(channel);
    return record && (record->default_value & PERSON_VALUE_SET) ? uint8_t(record->default_value) : 0;
}

// ---- Heads that aren't in the palette ----

// Full red is no cyan at all, and some fixtures pan the other way: such a value has to be turned round.
int borrowed_value(int value, const HeadRecord &source, const HeadRecord &target)
{
    // Two mirrored fixtures agree with each other, so only a difference turns the value: 200
    // becomes 55. A level of 16 bits comes out right when both its bytes are turned this way.
    const bool turned = is_mirrored(*source.personality, target.attribute) !=
                        is_mirrored(*target.personality, target.attribute);
    return turned ? UINT8_MAX - value : value;
}

// Hue and saturation, or CIE x and y, lie on the channels of cyan and magenta, too.
bool means_the_same(const HeadRecord &a, const HeadRecord &b)
{
    // A coarse byte must not stand in for a fine one, nor the other way round.
    if (a.attribute != b.attribute || chan_is_fine(a.chan_type) != chan_is_fine(b.chan_type))
        return false;
    // Relies on cyan, magenta and yellow being neighbours in the numbering of attributes. Outside
    // that span the attribute alone decides.
    if (a.attribute < ATTRIB_CYAN || a.attribute > ATTRIB_YELLOW)
        return true;
    const Personality &one = *a.personality, &other = *b.personality;
    return (one.options & HEAD_OPTIONS_HSI) == (other.options & HEAD_OPTIONS_HSI) &&
           (one.options2 & HEAD_OPTIONS2_CIE_XY) == (other.options2 & HEAD_OPTIONS2_CIE_XY);
}

// The level for heads that take their colour as CIE x and y. -1 when the palette or the head has none.
int level_from_xy(const Palette *palette, const HeadRecord &record)
{
    const Personality &personality = *record.personality;
    if ((palette->id & PALETTE_TYPE_MASK) != PALETTE_COLOUR || !(palette->flags & PALETTE_XY) ||
        !(personality.options2 & HEAD_OPTIONS2_CIE_XY) ||
        (record.attribute != ATTRIB_CYAN && record.attribute != ATTRIB_MAGENTA))
        return -1;
    const bool is_x = record.attribute == ATTRIB_CYAN;
    const float scale = is_x ? personality.cie_max_x : personality.cie_max_y;
    // The head reaches its largest coordinate at full level. A scale of 0 or less would divide by
    // zero or turn the sign, so 1 takes its place: a coordinate of 0.5 then gives 32767.
    const float level = 65535 * palette->coordinates[is_x ? 0 : 1] / (scale > 0 ? scale : 1);
    return level > 0 ? int(std::min(level, 65535.0f)) : 0; // NaN gives 0, too
}

int level_from_extra(const Palette *palette, const HeadRecord &record)
{
    const PaletteExtra *extra = palette->extra;
    const int attribute = record.attribute;
    if (!pal_has_generic_value(palette, attribute) || is_place_of_colour(record))
        return -1;
    // The limit is applied while the level is still unsigned, so a large stored number can't
    // become a negative int and pass for the -1 that means none.
    const int level = int(std::min(extra->level[attribute], 65535u));
    const uint32_t type = extra->flags[attribute] & PERSON_RANGE_TYPE_MASK;
    // With a range type, the level is placed by the channel's own ranges and the stored position.
    // Without one it is a plain level, which needs turning only for mirrored attributes.
    return type ? level_in_range(int(record.index), level, type, extra->range_position[attribute])
                : mirrored_level(*record.personality, attribute, level);
}

// A level of 16 bits from the values that belong to no head, -1 = none.
int generic_level(const Palette *palette, const HeadRecord &record)
{
    const int level = level_from_xy(palette, record);
    return level >= 0 ? level : level_from_extra(palette, record);
}

// What serves a channel that the palette doesn't hold: an entry of another head, or else a value.
struct StandIn {
    const ChannelEntry *entry = nullptr;
    int value = -1;

    // 0 is a real level, so a missing value has to be -1.
    bool exists() const { return entry || value >= 0; }
};

// What several look-ups can share while no palette changes.
struct KnownValues {
    // The int is the head_offset. Together with the personality it names the same channel on every
    // head of a type, so many heads of one type share a single search.
    std::map<std::tuple<const Palette *, const Personality *, int>, StandIn> stand_ins;
    std::map<const Palette *, XyYColour> colours;
    ColourWriteCache writes;
};

// The palette's colour, made in the head's own way. -1 when that leaves the channel alone.
int value_from_colour(const XyYColour &colour, const HeadRecord &record, KnownValues &known)
{
    const ControllersEntry &controllers = head_controllers_for(record.personality);
    int value = -1;
    // The controllers may write several channels of the element. Only the level for the channel
    // asked about is kept, and value stays -1 if that channel is never written.
    const auto take = [&](int channel, uint8_t level, int) {
        if (channel == int(record.index))
            value = level;
    };
    controllers_element_write_colour(controllers, pal_colour_element(record), colour, take,
                                     int(record.index) - record.head_offset, known.writes,
                                     PALETTE_BRIGHTEST_MIX);
    return value;
}

// Tries the sources from the closest to the loosest: an entry of the same kind on the same fixture
// type, the palette's colour, a value that belongs to no head, and last an entry of another type.
// Putting the last one earlier would let a foreign fixture override what the palette says in
// general.
StandIn search_stand_in(const Palette *palette, const HeadRecord &record, KnownValues &known)
{
    const bool shared = std::ranges::find(shared_attributes, record.attribute) != std::end(shared_attributes);
    const ChannelEntry *of_other_type = nullptr;
    bool holds_colour_of_type = false;
    bool wheel_colours_type = false;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        const HeadRecord *other = head_patched_record(entry.channel);
        if (!other)
            continue;
        const bool same_type = other->personality == record.personality;
        // Both flags are complete only after the loop, so they are used below it.
        if (same_type && pal_type_of_attribute(other->attribute) == PALETTE_COLOUR) {
            holds_colour_of_type = true;
            wheel_colours_type |= pal_colours_by_wheel(palette, *other);
        }
        if (same_type && is_same_kind(*other, record))
            return {&entry};
        // An entry of another fixture type will do, even if that type has the attribute in more or fewer
        // bits.
        if (shared && !same_type && !of_other_type && means_the_same(*other, record))
            of_other_type = &entry;
    }
    if (pal_type(palette->id) == PALETTE_COLOUR) {
        // Working out the palette's colour is done once per KnownValues, then reused for the other
        // channels and fixture types.
        const auto [colour, added] = known.colours.try_emplace(palette);
        if (added)
            colour->second = pal_colour(palette);
        const bool has_colour = colour_xy_known(colour->second.x, colour->second.y);
        // Returns even when the value is -1. The colour is known, so a channel that the mix leaves
        // alone must not pick up a generic level or another type's entry further down. A type with
        // colour entries of its own skips this step.
        if (has_colour && !holds_colour_of_type && pal_colour_element(record) >= 0)
            return {nullptr, value_from_colour(colour->second, record, known)};
        // An empty result is an answer here: the caller falls back to the channel's default and
        // doesn't go on searching.
        if (pal_wheel_stays(record, has_colour) || (wheel_colours_type && is_colour_mix(record)))
            return {};
    }
    if (const int level = generic_level(palette, record); level >= 0)
        return {nullptr, level_byte(record, level)};
    return {of_other_type};
}

int open_lookups;
KnownValues known_values;

StandIn stand_in_for(const Palette *palette, const HeadRecord &record)
{
    // With no PaletteLookups alive nothing tells when a palette changes, so the caches last for
    // this one search.
    if (!open_lookups) {
        KnownValues known;
        return search_stand_in(palette, record, known);
    }
    const auto [known, added] =
        known_values.stand_ins.try_emplace({palette, record.personality, record.head_offset});
    if (added)
        known->second = search_stand_in(palette, record, known_values);
    return known->second;
}

} // namespace

PaletteLookups::PaletteLookups()
{
    ++open_lookups;
}

PaletteLookups::~PaletteLookups()
{
    // Objects can be nested. The inner ones leave the caches alone, and the last to go drops them
    // together with their pointers into palettes.
    if (!--open_lookups)
        known_values = {};
}

ChannelEntry *pal_own_entry(const Palette *palette, uint32_t channel)
{
    // Channel 0 means none, which is what first_occurrence gives when it finds nothing.
    if (!palette || !channel)
        return nullptr;
    const auto entries = pal_entries(palette);
    // Channels are mostly asked for in their order.
    for (const size_t position : {size_t(palette->cached_position), palette->cached_position + size_t(1)})
        if (position < entries.size() && entries[position].channel == channel) {
            // The position is a mere hint. It is checked against the size and the channel on each
            // use, so a stale one costs a search but gives no wrong entry.
            palette->cached_position = uint32_t(position);
            return &entries[position];
        }
    // Needs the entries in ascending order of channel.
    const auto found = std::ranges::lower_bound(entries, channel, {}, &ChannelEntry::channel);
    if (found == entries.end() || found->channel != channel)
        return nullptr;
    palette->cached_position = uint32_t(found - entries.begin());
    return &*found;
}

bool pal_has_generic_value(const Palette *palette, int attribute)
{
    // The attribute has to be checked before it indexes flags.
    return palette->extra && attribute_valid(attribute) &&
           (palette->extra->flags[attribute] & PALETTE_EXTRA_PRESENT);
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

    // Remembers which channel's default applies if all look-ups fail. For a channel of a further
    // element that is the first occurrence, not the channel itself.
    auto last_tried = uint32_t(channel);
    const ChannelEntry *entry = pal_own_entry(palette, last_tried);
    const HeadRecord *record = head_patched_record(channel);
    if (!entry && matched && record) {
        if (record->element) {
            last_tried = first_occurrence(*record);
            entry = pal_own_entry(palette, last_tried);
        }
        const StandIn stand_in = entry ? StandIn{entry} : stand_in_for(palette, *record);
        // Such a value was already made for this head, so it is returned without being turned.
        if (stand_in.value >= 0) {
            *matched = 0;
            return stand_in.value;
        }
        entry = stand_in.entry;
    }
    if (matched)
        *matched = entry ? int(entry->channel) : 0;
    if (!entry)
        return default_value(last_tried);
    const HeadRecord *source = head_patched_record(entry->channel);
    // For the channel's own entry source and record are the same, so nothing is turned.
    return record && source ? borrowed_value(entry->value, *source, *record) : entry->value;
}

// Gives -1 when nothing stands in. The source is read from head_table directly because
// search_stand_in passes over entries whose channel isn't patched.
int pal_stand_in_level(const Palette *palette, const HeadRecord &channel)
{
    const StandIn stand_in = stand_in_for(palette, channel);
    return stand_in.entry
               ? borrowed_value(stand_in.entry->value, head_table[stand_in.entry->channel], channel)
               : stand_in.value;
}

bool pal_serves(const Palette *palette, const HeadRecord &channel)
{
    return serving_entry(palette, int(channel.index), pal_own_entry) ||
           stand_in_for(palette, channel).exists();
}

// Adds the attributes of all `wanted` channels, looking at one head of each fixture type.
template <typename Wanted> static AttribMask attributes_of_types(Wanted wanted, AttribMask attributes = {})
{
    // One head is enough for each type: if another head of that type holds the entry,
    // search_stand_in finds it by its personality.
    std::vector<bool> seen(PERSON_MAX_ID + 1);
    for (const uint32_t head : std::span(head_start_order, size_t(head_start_count))) {
        const Personality *type = head_table[head].personality;
        if (!type || type->id > PERSON_MAX_ID || seen[type->id])
            continue;
        seen[type->id] = true;
        for (const HeadRecord &channel : head_all_records(int(head)))
            if (!bit_test(uint16_t(channel.attribute), attributes) && wanted(channel))
                bit_set(uint16_t(channel.attribute), attributes);
    }
    return attributes;
}

// Starts from the palette's own attributes, so these stay in the mask even when no patched head
// has them.
AttribMask pal_served_attributes(const Palette *palette)
{
    return attributes_of_types([=](const HeadRecord &channel) { return pal_serves(palette, channel); },
                               palette->attributes);
}

// An attribute counts as lost as soon as one channel looked at loses its source, even if other
// channels with that attribute are still served.
AttribMask pal_attributes_lost(const Palette *before, const Palette *now)
{
    return attributes_of_types(
        [=](const HeadRecord &channel) { return pal_serves(before, channel) && !pal_serves(now, channel); });
}

int pal_element_values(int channel, int id, int *bytes)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    // A fine channel is exchanged for its coarse partner in the same element, so both give the
    // same level.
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
    // The width follows the head that supplied the value, not the one asked about.
    const bool wide = source && (source->chan_type & CHAN_16BIT) && source->fine_channel;
    if (bytes)
        *bytes = wide ? 2 : 1;
    // The fine byte is read from the source's own entry or default and then turned like the coarse
    // one. Coarse 18 and fine 52 give 4660; on a head that is mirrored against the source, 237 and
    // 203 give 60875, which is 65535 - 4660.
    return wide ? level | borrowed_value(pal_head_values(int(source->fine_channel), id, nullptr), *source,
                                         *record)
                : level;
}

int pal_value_for_channel(uint8_t *value, int channel, int id)
{
    const Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    // Without an entry the caller's value stays as it was and the result is still 1, so 1 means
    // that the palette exists and not that it holds the channel.
    if (const ChannelEntry *entry = pal_serving_entry(palette, channel))
        *value = entry->value;
    return 1;
}

int pal_has_head(int id, int channel)
{
    const Palette *palette = pal_by_id(id);
    // Copied heads ask for a palette of each type in turn, which the head order would be set anew for.
    const ChannelEntry *entry = serving_entry(palette, channel, pal_own_entry);
    // This also covers a missing palette, for which pal_own_entry finds nothing, so palette->id is
    // safe to read below.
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
    // Only channels that `part` holds are compared. A part with nothing for this head therefore
    // counts as contained.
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
    // Entries can outlast the patch of their head; those are passed over.
    for (const ChannelEntry &entry : pal_entries(palette))
        if (head_patched_record(entry.channel))
            sel_add_head(int(entry.channel));
    return 1;
}
