// Finds out which channels of a fixture drive its framing shutter, and how.

#include "engine/personality/controllers/framing_controller.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>
#include <string>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/controllers/element_colour_steps.h"
#include "engine/personality/controllers/framing_designs.h"
#include "engine/personality/controllers/person_reports.h"

namespace
{

constexpr int ROTATION_ATTRIBUTES[] = {ATTRIB_CONT1, ATTRIB_CONT2, ATTRIB_CONT3, ATTRIB_CONT4, ATTRIB_CONT5};

using ChannelMap = std::map<int, ChannelPair>; // by attribute

// Relies on the eight frame attributes having consecutive values.
bool is_frame(uint32_t attribute)
{
    return attribute >= ATTRIB_FRAME1 && attribute <= ATTRIB_FRAME8;
}

// The rotation attributes serve other purposes too, so the channel's name decides: "Blade
// Rotation" and "Frame Rot" match, "Gobo Rotation" doesn't.
bool is_rotation(const PersonChannel &channel)
{
    const auto *end = std::end(ROTATION_ATTRIBUTES);
    if (std::find(std::begin(ROTATION_ATTRIBUTES), end, int(channel.attribute)) == end)
        return false;
    std::string name = channel.name;
    for (char &c : name)
        c = char(std::tolower(uint8_t(c)));
    const auto contains = [&name](const char *part) { return name.find(part) != std::string::npos; };
    return (contains("blade") || contains("fram")) && contains("rot");
}

// Even a 24-bit channel creates the map entry. An attribute may thus be counted in the map's size
// and still have no coarse offset, which is why callers check both.
void add_channel(ChannelMap &map, const PersonChannel &channel, int offset)
{
    ChannelPair &pair = map[int(channel.attribute)];
    if (!(channel.type & CHAN_24BIT))
        (channel.type & CHAN_16LO ? pair.fine : pair.coarse) = offset;
}

// False when the frame channels don't belong together.
bool find_channels(const Personality &personality, bool with_rotation, ChannelMap &map)
{
    const PersonChannel *first = nullptr;
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        // Rotation channels skip the checks below, so they may belong to another element or
        // function than the blades. Without `with_rotation` they are left out of the map.
        if (with_rotation && is_rotation(channel)) {
            add_channel(map, channel, i);
            continue;
        }
        if (!is_frame(channel.attribute))
            continue;
        if (!first)
            first = &channel;
        if (channel.element != first->element) {
            pers_error_report(personality, "Framing attributes used in more than one element.");
            return false;
        }
        if (channel_function(channel) != channel_function(*first)) {
            pers_error_report(personality, "Framing attributes used in more than one function.");
            return false;
        }
        add_channel(map, channel, i);
    }
    // Also reached when there are no frame channels at all; the caller finds that out from the
    // map.
    return true;
}

// Removes the rotation channels from the map, so that its size afterwards counts the frame
// attributes alone. If there are several, the last in the order of ROTATION_ATTRIBUTES is used.
ChannelPair take_rotation(const Personality &personality, ChannelMap &map)
{
    ChannelPair rotation;
    for (int attribute : ROTATION_ATTRIBUTES) {
        const auto found = map.find(attribute);
        if (found == map.end())
            continue;
        if (rotation.coarse != -1)
            pers_error_report(personality, "Found more than one framing rotation channel.");
        rotation = found->second;
        map.erase(found);
    }
    return rotation;
}

// Gives the pairs in the order of the list. A missing attribute leaves a pair without channels in
// its place, so the later ones don't move up. The list may name at most as many attributes as
// FramingPairs holds.
FramingPairs pairs_in_order(const ChannelMap &map, std::initializer_list<int> attributes)
{
    FramingPairs pairs;
    auto next = pairs.begin();
    for (int attribute : attributes) {
        const auto found = map.find(attribute);
        *next++ = found == map.end() ? ChannelPair{} : found->second;
    }
    return pairs;
}

FramingPairs pairs_in_order(const ChannelMap &map)
{
    return pairs_in_order(map, {ATTRIB_FRAME1, ATTRIB_FRAME2, ATTRIB_FRAME3, ATTRIB_FRAME4, ATTRIB_FRAME5,
                                ATTRIB_FRAME6, ATTRIB_FRAME7, ATTRIB_FRAME8});
}

// `count` is for designs that fill just the first pairs.
bool has_coarse(const FramingPairs &pairs, size_t count = 8)
{
    return std::all_of(pairs.begin(), pairs.begin() + count,
                       [](const ChannelPair &pair) { return pair.coarse >= 0; });
}

// At their default values the corners of a layer lie in the corners of the picture.
FramingPairs keystone_pairs(const Personality &personality, const FramingPairs &in_order)
{
    FramingPairs pairs;
    for (size_t i = 0; i < 8; i += 2) {
        const auto is_far = [&](const ChannelPair &pair) {
            // Indexes the channel table with the coarse offset, so each pair in `in_order` must
            // have one; framing_controller_create checks that first.
            return (personality.channels[pair.coarse].default_value & 0xFF) != 0;
        };
        const bool right = is_far(in_order[i]), top = is_far(in_order[i + 1]);
        // Corners count clockwise from the top left: 0 top left, 1 top right, 2 bottom right, 3
        // bottom left. A first default of 255 and a second of 0 mean right and not top, so the two
        // channels go to pairs[4] and pairs[5].
        const size_t corner = top ? (right ? 1 : 0) : (right ? 2 : 3);
        pairs[2 * corner] = in_order[i];
        pairs[2 * corner + 1] = in_order[i + 1];
    }
    // Two layers with the same defaults land on one corner and leave another empty, which shows
    // here as a missing coarse channel. The attribute order is then used instead.
    if (has_coarse(pairs))
        return pairs;
    pers_error_report(personality, "could not find all keystone corners from default values.");
    return in_order;
}

FramingControllerPtr create_mimik120(const Personality &personality, const ChannelMap &map)
{
    if (!strstr(personality.file_stem, "Megapixel")) {
        pers_error_report(personality,
                          "frame type set as Mimik120, but personality does not contain name 'Megapixel'");
        return nullptr;
    }
    // Takes four channels, from the last attribute to the first, and leaves the other four pairs
    // empty.
    const FramingPairs pairs =
        pairs_in_order(map, {ATTRIB_FRAME4, ATTRIB_FRAME3, ATTRIB_FRAME2, ATTRIB_FRAME1});
    if (!has_coarse(pairs, 4)) {
        pers_error_report(personality, "could not find all attributes to make Mimik120Controller");
        return nullptr;
    }
    return std::make_shared<Mimik120Controller>(pairs);
}

BladeSettings blade_settings(const Personality &personality, ChannelPair rotation)
{
    // Zero and negative values count as not given, and the default of BladeSettings stays. The two
    // reverse flags have no such fallback.
    const auto or_else = [](float value, float otherwise) { return value > 0 ? value : otherwise; };
    BladeSettings settings;
    settings.rotationChannel = rotation;
    settings.rotationReverse = personality.rotation_reverse;
    settings.bladeAngleReverse = personality.blade_angle_reverse;
    settings.travel = or_else(personality.blade_travel, settings.travel);
    settings.maxAngle = or_else(personality.blade_max_angle, settings.maxAngle);
    settings.rotationRange = or_else(personality.rotation_range, settings.rotationRange);
    return settings;
}

} // namespace

// Null means that no controller could be made. The channels are searched before the type is fully
// sorted out, so types without a controller here can still produce reports.
FramingControllerPtr framing_controller_create(const Personality &personality)
{
    const int type = personality.framing_type;
    // Relies on the order of the type constants: the four types of the switch below must lie
    // between these two.
    const bool needs_all = type >= FRAMING_TYPE_KEY && type <= FRAMING_TYPE_CORNERS;
    ChannelMap map;
    if (!find_channels(personality, needs_all || type == FRAMING_TYPE_SINGLE_POS, map))
        return nullptr;
    const ChannelPair rotation = take_rotation(personality, map);
    if (type == FRAMING_TYPE_MIMIK120)
        return create_mimik120(personality, map);
    if (!needs_all)
        return nullptr;

    // Holds just frame attributes once take_rotation has run, so 8 means that each of them is
    // present. A rotation channel left in the map would hide a missing blade.
    if (map.size() != 8) {
        pers_error_report(personality, "Some framing attributes are missing.");
        return nullptr;
    }
    const FramingPairs pairs = pairs_in_order(map);
    if (!has_coarse(pairs)) {
        pers_error_report(personality, "Missing high channel for attribute.");
        return nullptr;
    }
    const BladeSettings settings = blade_settings(personality, rotation);
    switch (type) {
    case FRAMING_TYPE_KEY:
        // These fixtures have a fixed corner order, with FRAME8 before FRAME7, and their default
        // values aren't consulted.
        if (strstr(personality.file_stem, "Vendrel"))
            return std::make_shared<KeystoneController>(
                pairs_in_order(map, {ATTRIB_FRAME1, ATTRIB_FRAME2, ATTRIB_FRAME5, ATTRIB_FRAME6,
                                     ATTRIB_FRAME8, ATTRIB_FRAME7, ATTRIB_FRAME3, ATTRIB_FRAME4}));
        return std::make_shared<KeystoneController>(keystone_pairs(personality, pairs));
    case FRAMING_TYPE_DUAL_POS:
        return std::make_shared<DualPosFramingController>(pairs, settings);
    case FRAMING_TYPE_POS_ROT:
        return std::make_shared<PosRotFramingController>(pairs, settings);
    // needs_all has ruled out everything but FRAMING_TYPE_CORNERS. It takes the travel and no
    // rotation or angle settings.
    default:
        return std::make_shared<CornersFramingController>(pairs, settings.travel);
    }
}
