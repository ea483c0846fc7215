/*
 * Converts a channel value of one fixture type to the value that does the same on another. It
 * offers two ways in, one for a single value between patched channels and one for a table of all
 * 256 values. Both choose by the destination's attribute: pan and tilt scale by travel, colour
 * mixing is inverted or scaled, and other attributes mostly go by the ranges of the two
 * personalities. The range path starts from a map of unchanged or default values, and each source
 * range then overwrites its own part with values from the best matching destination range.
 */
#include "engine/show/cues/value_conversion.h"

#include <cstring>
#include <numeric>
#include <strings.h>

#include "engine/show/heads/head_records.h"

namespace
{

bool one_of(int value, std::initializer_list<int> values)
{
    return std::find(values.begin(), values.end(), value) != values.end();
}

// Never reaches past the personality's range table. With 10 ranges in the table, a channel that
// claims 5 from number 8 gets 2, and one that starts at 10 or later gets none.
std::span<const PersonRange> channel_ranges(const Personality &personality, int offset)
{
    const PersonChannel &channel = personality.channels[offset];
    if (channel.first_range >= personality.range_count)
        return {};
    return {personality.ranges + channel.first_range,
            std::min<size_t>(channel.range_count, personality.range_count - channel.first_range)};
}

// 0 means that the range has no class; match_ranges then goes by icon or name.
int range_class(const PersonRange &range)
{
    return range.flags & PERSON_RANGE_TYPE_MASK;
}

// Two icons decide alone, even against equal names. If either icon is missing the names decide,
// and two unnamed ranges are not alike.
bool ranges_alike(const PersonRange &a, const PersonRange &b)
{
    return a.icon && b.icon ? a.icon == b.icon : a.name[0] && !strcasecmp(a.name, b.name);
}

bool range_is_open(const PersonRange &range)
{
    constexpr uint32_t open_icons[] = {0x200006D, 0x200008B};
    return range.icon == open_icons[0] || range.icon == open_icons[1] || !strcasecmp(range.name, "Open");
}

// Whether two range classes do the same, but from opposite ends.
bool classes_mirror(int attribute, int a, int b)
{
    // Sorts both pairs before comparing, so it doesn't matter which of the two classes is the
    // source.
    const auto are = [=](int first, int second) { return std::minmax(a, b) == std::minmax(first, second); };
    if (attribute == ATTRIB_IRIS)
        return are(RANGE_TYPE_IRIS_OC, RANGE_TYPE_IRIS_CO);
    if (attribute == ATTRIB_ZOOM)
        return are(RANGE_TYPE_ZOOM_WN, RANGE_TYPE_ZOOM_NW);
    if (attribute == ATTRIB_SHUT)
        return are(RANGE_TYPE_SHUTTER_STROBE_SF, RANGE_TYPE_SHUTTER_STROBE_FS) ||
               are(RANGE_TYPE_SHUTTER_RND_STROBE_SF, RANGE_TYPE_SHUTTER_RND_STROBE_FS) ||
               are(RANGE_TYPE_SHUTTER_PULSE_SF, RANGE_TYPE_SHUTTER_PULSE_FS);
    return one_of(attribute, {ATTRIB_SPEED1, ATTRIB_SPEED2, ATTRIB_SPEED3, ATTRIB_SPEED4}) &&
           (are(RANGE_TYPE_ROT_CW_FS, RANGE_TYPE_ROT_CW_SF) ||
            are(RANGE_TYPE_ROT_CCW_SF, RANGE_TYPE_ROT_CCW_FS));
}

// STAND_IN is the weakest match: map_onto_best uses it only when no target is SAME or REVERSED.
enum class RangeMatch { NONE, SAME, REVERSED, STAND_IN };

RangeMatch match_ranges(int attribute, const PersonRange &from, const PersonRange &to)
{
    const auto same_if = [](bool same) { return same ? RangeMatch::SAME : RangeMatch::NONE; };
    const int kind = range_class(from);
    // Without a class on both sides, only the icon or name can tell.
    if (!kind || !range_class(to))
        return same_if(ranges_alike(from, to));
    // Different classes match only as mirror images, and then the values must run backwards.
    if (kind != range_class(to))
        return classes_mirror(attribute, kind, range_class(to)) ? RangeMatch::REVERSED : RangeMatch::NONE;

    if (one_of(attribute, {ATTRIB_GOBO1, ATTRIB_GOBO2, ATTRIB_GOBO3, ATTRIB_GOBO4})) {
        // Gobo ranges of other classes don't match, even when class and name agree.
        if (!one_of(kind, {RANGE_TYPE_GOBO_FIXED, RANGE_TYPE_GOBO_ROT, RANGE_TYPE_GOBO_SHAKE,
                           RANGE_TYPE_GOBO_INDEX}))
            return RangeMatch::NONE;
        if (ranges_alike(from, to))
            return RangeMatch::SAME;
        // Another gobo can stand in for a missing one, but a gobo and the open position never for each other.
        return range_is_open(from) || range_is_open(to) ? RangeMatch::NONE : RangeMatch::STAND_IN;
    }
    // For colours the class alone isn't enough, because two fixed colours may be red and blue.
    if (one_of(attribute, {ATTRIB_COL1, ATTRIB_COL2, ATTRIB_AMBER, ATTRIB_UVLIME}))
        return same_if(one_of(kind, {RANGE_TYPE_COL_FIXED, RANGE_TYPE_COL_SPLIT}) && ranges_alike(from, to));
    // For the remaining attributes, an equal class is enough and names are ignored.
    return RangeMatch::SAME;
}

// Scales linearly, so that the ends of one range land on the ends of the other. From 10-20 to
// 100-200, the value 12 becomes 120, or 180 when reversed.
void map_range(const PersonRange &from, const PersonRange &to, bool reversed, uint8_t *map)
{
    const int from_width = from.high - from.low;
    const int to_width = to.high - to.low;
    // A range of a single value has no direction to reverse, so the map keeps what it had.
    if (from_width < 0 || (reversed && !(from_width && to_width)))
        return;
    for (int value = from.low; value <= from.high; ++value) {
        // A source range of one value goes to the middle of the target, which also avoids a
        // division by zero: onto 40-60 it gives 50.
        const int part = from_width ? (value - from.low) * to_width / from_width : to_width / 2;
        map[value] = uint8_t(reversed ? to.high - part : to.low + part);
    }
}

void map_onto_best(int attribute, const PersonRange &from, std::span<const PersonRange> targets, uint8_t *map)
{
    const PersonRange *stand_in = nullptr;
    for (const PersonRange &to : targets) {
        const RangeMatch match = match_ranges(attribute, from, to);
        if (match == RangeMatch::STAND_IN)
            stand_in = &to;
        else if (match != RangeMatch::NONE)
            return map_range(from, to, match == RangeMatch::REVERSED, map);
    }
    if (stand_in)
        map_range(from, *stand_in, false, map);
}

// Converts pan or tilt so that the angle from the middle stays. The travel of both types must be known.
int convert_angle(const Personality &from, const Personality &to, int attribute, int value)
{
    constexpr int middle = 128;
    // Multiplies before dividing to keep precision. From 540 to 270 degrees, 192 is 64 above the
    // middle, becomes 32 above it and gives 160. Going from 270 to 540, 255 would give 382 and is
    // held at 255.
    return std::clamp((value - middle) * pers_travel(to, attribute) / pers_travel(from, attribute) + middle,
                      0, 255);
}

// A travel of 0 counts as unknown. convert_angle divides by the source's travel, so this check has
// to come first.
bool travels_known(const HeadRecord &source, const HeadRecord &destination)
{
    return pers_travel(*source.personality, destination.attribute) &&
           pers_travel(*destination.personality, destination.attribute);
}

int convert_mix(const Personality &from, const Personality &to, int attribute, int value)
{
    const bool both_xy = from.options2 & to.options2 & HEAD_OPTIONS2_CIE_XY;
    // The xy rule needs both types to have the option and covers only cyan, which carries x, and
    // magenta, which carries y. Everything else is inverted between additive and subtractive
    // types, so 200 becomes 55.
    if (!both_xy || !one_of(attribute, {ATTRIB_CYAN, ATTRIB_MAGENTA}))
        return pers_mix_differently(from, to) ? 255 - value : value;
    const float from_range = attribute == ATTRIB_CYAN ? from.cie_max_x : from.cie_max_y;
    const float to_range = attribute == ATTRIB_CYAN ? to.cie_max_x : to.cie_max_y;
    // A limit that isn't positive counts as unknown and leaves the value alone.
    if (!(from_range > 0 && to_range > 0) || from_range == to_range)
        return value;
    // Keeps the absolute coordinate. With a maximum of 0.75 on the source and 0.5 on the
    // destination, 100 becomes 150, and 200 would be 300 and stops at 255.
    return int(std::min(255.0f, float(value) * from_range / to_range));
}

ValueMap range_map(const HeadRecord &source, const HeadRecord &destination)
{
    // Left unset here because attrib_map_between_types fills all 256 entries before it maps any
    // range. Note that it takes the destination first.
    ValueMap map;
    attrib_map_between_types(destination.personality, destination.head_offset, source.personality,
                             source.head_offset, map.data());
    return map;
}

template <typename Convert> ValueMap tabulate(Convert convert)
{
    ValueMap map;
    for (size_t value = 0; value < map.size(); ++value)
        map[value] = uint8_t(convert(int(value)));
    return map;
}

} // namespace

// Relies on the numeric order of the attribute constants: whatever is numbered between the two
// ends of a span counts as control.
bool attribute_is_control(int attribute)
{
    return (attribute >= ATTRIB_CONT1 && attribute <= ATTRIB_MACRO2) ||
           (attribute >= ATTRIB_CONT3 && attribute <= ATTRIB_POS6);
}

bool pers_lacks_emitter(const Personality &personality, int attribute)
{
    return (attribute == ATTRIB_WHITE && !(personality.options & HEAD_OPTIONS_WHITE)) ||
           (attribute == ATTRIB_AMBER && !(personality.options & HEAD_OPTIONS_AMBER)) ||
           (attribute == ATTRIB_UVLIME && !(personality.options2 & HEAD_OPTIONS2_UVLIME));
}

bool pers_mix_differently(const Personality &a, const Personality &b)
{
    // The XOR leaves only the bits in which the types differ, so two additive or two subtractive
    // types give false.
    return (a.options ^ b.options) & HEAD_OPTIONS_RGB;
}

// Anything other than pan gets the tilt travel, so only pan and tilt make sense here.
int pers_travel(const Personality &personality, int attribute)
{
    return attribute == ATTRIB_PAN ? personality.max_pan : personality.max_tilt;
}

void attrib_map_between_types(const Personality *destination, int destination_channel,
                              const Personality *source, int source_channel, uint8_t *map)
{
    const int attribute = int(source->channels[source_channel].attribute);
    // Values that no matched range covers stay as they are.
    std::iota(map, map + 256, uint8_t(0));
    // strcasecmp is nonzero for different manufacturers. Control values then mean nothing on the
    // other type, so the destination's default replaces them all, though the ranges matched below
    // still overwrite their part.
    if (strcasecmp(source->manufacturer, destination->manufacturer) &&
        (attribute_is_control(attribute) || pers_lacks_emitter(*source, attribute)))
        memset(map, uint8_t(destination->channels[destination_channel].default_value), 256);
    for (const PersonRange &range : channel_ranges(*source, source_channel))
        map_onto_best(attribute, range, channel_ranges(*destination, destination_channel), map);
}

// The value comes back unchanged when either channel isn't patched or both heads have the same
// type.
int head_convert_attribute_value(int source, int destination, int value)
{
    const HeadRecord *from = head_patched_record(source);
    const HeadRecord *to = head_patched_record(destination);
    if (!from || !to || from->personality == to->personality)
        return value;
    const int attribute = to->attribute;
    if (one_of(attribute, {ATTRIB_PAN, ATTRIB_TILT}))
        return chan_is_fine(to->chan_type) || !travels_known(*from, *to)
                   ? value
                   : convert_angle(*from->personality, *to->personality, attribute, value);
    // Returns before the range map, which could replace such a value with the destination's
    // default.
    if (attribute_is_control(attribute) || pers_lacks_emitter(*from->personality, attribute))
        return value;
    if (one_of(attribute,
               {ATTRIB_CYAN, ATTRIB_MAGENTA, ATTRIB_YELLOW, ATTRIB_WHITE, ATTRIB_AMBER, ATTRIB_UVLIME}))
        return convert_mix(*from->personality, *to->personality, attribute, value);
    // With no ranges on one side there is nothing to match.
    const bool ranges = head_person_channel(*from).range_count && head_person_channel(*to).range_count;
    return ranges ? range_map(*from, *to)[uint8_t(value)] : value;
}

ValueMap head_value_map(const HeadRecord &source, const HeadRecord &destination)
{
    const Personality &from = *source.personality;
    const Personality &to = *destination.personality;
    const int attribute = destination.attribute;
    if (one_of(attribute, {ATTRIB_CYAN, ATTRIB_MAGENTA, ATTRIB_YELLOW}))
        return tabulate([&](int value) { return convert_mix(from, to, attribute, value); });
    if (one_of(attribute, {ATTRIB_PAN, ATTRIB_TILT}) && !chan_is_fine(destination.chan_type)) {
        // When both travels are known, the angle decides and the ranges aren't consulted.
        if (travels_known(source, destination))
            return tabulate([&](int value) { return convert_angle(from, to, attribute, value); });
        if (attribute == ATTRIB_TILT)
            return tabulate([](int value) { return value; });
    }
    // Fine pan and tilt channels also end up here, since the angle formula only suits a coarse
    // value.
    return range_map(source, destination);
}
