// The palettes that a newly patched head brings along.

#include <algorithm>
#include <span>
#include <vector>

#include "engine/palettes/generated_palettes.h"
#include "engine/palettes/palette_editing.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/palettes/palettes.h"

namespace
{

struct ChannelSetting {
    int channel; // 0: the head has no such channel
    int value;
};

// Compares by fixture type, not by head: an entry for another head counts if it has the same
// personality, the same offset within the head and the same value. So a second head of a type
// finds the palette made for the first.
bool holds_for_type(const Palette &palette, const ChannelSetting &setting)
{
    const HeadRecord &channel = head_table[setting.channel];
    return std::ranges::any_of(pal_entries(&palette), [&](const ChannelEntry &entry) {
        const HeadRecord *other = head_patched_record(entry.channel);
        return other && other->personality == channel.personality &&
               other->head_offset == channel.head_offset && entry.value == uint8_t(setting.value);
    });
}

// A palette without a name is found by its values: it holds the same ones for the same fixture types.
Palette **find_nameless(int type, std::span<const ChannelSetting> settings)
{
    // Settings for channels that aren't patched don't stand in the way. With no settings at all
    // the first nameless palette fits, but put_into_named then has nothing to put into it.
    for (Palette *&palette : palette_tables[pal_type_row(type)])
        if (palette && !palette->name[0] && std::ranges::all_of(settings, [&](const ChannelSetting &setting) {
                return !head_patched_record(setting.channel) || holds_for_type(*palette, setting);
            }))
            return &palette;
    return nullptr;
}

// Puts values into the palette of a name, which is made when it is missing. Gives their number.
int put_into_named(int type, const char *name, uint32_t match_icon, uint32_t icon,
                   std::span<const ChannelSetting> settings)
{
    auto id = uint16_t(type);
    Palette **slot = *name ? pal_find_by_name(name, match_icon, type) : find_nameless(type, settings);
    // A free slot is sought only when no palette matched. Without one nothing is made.
    if (!slot && !(slot = pal_free_slot(&id)))
        return 0;
    int made = 0;
    for (const auto &[channel, value] : settings) {
        // In a free slot the first setting that succeeds creates the palette, and those after it
        // are added to that one. Settings without a patched channel are passed over, so callers
        // may leave in a channel of 0.
        if (!head_patched_record(channel) ||
            !(*slot ? pal_set_entry(channel, value, 0, slot, 1)
                    : pal_create_single(channel, value, name, id, slot, icon)))
            continue;
        pal_cues_follow_entry(**slot, channel);
        // An icon of 0 leaves the palette's present one alone.
        if (icon)
            (*slot)->icon = icon;
        bit_set(uint16_t(head_table[channel].attribute), (*slot)->attributes);
        ++made;
    }
    // One sync covers all the entries. With none made the slot may still be empty, so there is
    // nothing to pass on.
    if (made)
        sync_palette_changed(*slot);
    return made;
}

// ---- From the presets of the type ----

int make_preset_palettes(const HeadRecord &head, int type)
{
    // Counts settings, not palettes. The callers that look at it just need to know whether it is
    // 0, which sends them to the wheels or fixed positions instead.
    int made = 0;
    for (const Preset *preset = head.personality->presets; preset; preset = preset->next) {
        if ((preset->options & PRESET_OPTIONS_COL_MIX) ||
            (preset->options & PRESET_OPTIONS_CLASS) != PALETTE_PRESET_CLASSES[pal_type_row(type)])
            continue;
        std::vector<ChannelSetting> settings;
        // An entry beyond the type's channels would land in the next head: for a head of 16
        // channels at 101, entry 16 would be channel 117.
        for (const PresetEntry &entry : std::span(preset->entries, preset->count))
            if (entry.channel < head.personality->channel_count)
                settings.push_back({int(head.index + entry.channel), entry.value});
        made += put_into_named(type, preset->name, 0, preset->icon, settings);
    }
    return made;
}

// ---- From the slots of wheels ----

uint32_t type_of_range(const PersonRange &range)
{
    return range.flags & PERSON_RANGE_TYPE_MASK;
}

bool has_slot_number(const PersonRange &range)
{
    // The low 8 bits of the flags hold the number, and 0 there means none.
    return uint8_t(range.flags) != 0;
}

// A pair of wheels. A palette picks a slot of one and opens the other.
class WheelPair
{
public:
    // Finds the channel of each wheel, then collects the ranges of both in the order of the
    // personality. Fine channels are left out, since ranges are matched with the main channel of a
    // wheel.
    WheelPair(const HeadRecord &head, int first_attribute, int second_attribute) : head(head)
    {
        for (const HeadRecord &channel : head_records(int(head.index)))
            if (!chan_is_fine(channel.chan_type) &&
                (channel.attribute == first_attribute || channel.attribute == second_attribute))
                wheels[channel.attribute == second_attribute] = int(channel.index);
        for (const PersonRange &range : std::span(head.personality->ranges, head.personality->range_count))
            if (channel_of(range) == wheels[0] || channel_of(range) == wheels[1])
                ranges.push_back(range);
    }

    void make_palette(int type, const PersonRange &range, uint32_t match_icon) const
    {
        // A palette of this name that already holds one of these wheels is left as it is, so later
        // ranges with the same name don't overwrite the first. A palette that holds just other
        // heads gets this one added.
        if (pal_has_either_channel(wheels[0], wheels[1], pal_find_by_name(range.name, match_icon, type)))
            return;
        const int own = channel_of(range);
        // The middle of the slot is taken: 10 to 21 gives 10 + 11 / 2 = 15. The other wheel goes
        // to 0. If the head has one wheel, the other channel is 0 and put_into_named skips it.
        const ChannelSetting settings[] = {{own, range.low + (range.high - range.low) / 2},
                                           {wheels[own == wheels[0]], 0}};
        put_into_named(type, range.name, match_icon, range.icon, settings);
    }

    std::vector<PersonRange> ranges;

private:
    int channel_of(const PersonRange &range) const { return int(head.index) + range.channel; }

    // A reference, so the pair must not outlive the head's record.
    const HeadRecord &head;
    // In the order of the attributes given to the constructor; 0 while the head has no such wheel.
    int wheels[2] = {};
};

void make_colour_wheel_palettes(const HeadRecord &head)
{
    const WheelPair wheels(head, ATTRIB_COL1, ATTRIB_COL2);
    // Ranges without a slot number make no colour palette.
    for (const PersonRange &range : wheels.ranges)
        if (has_slot_number(range))
            wheels.make_palette(PALETTE_COLOUR, range, 0);
}

// A wheel that offers its gobos in several ways gives each of them once: turning, where it can.
void make_gobo_palettes(const HeadRecord &head)
{
    const WheelPair wheels(head, ATTRIB_GOBO1, ATTRIB_GOBO2);
    // The type of a range decides here only when neither wheel has a numbered range. A single
    // number on either lets the ranges of both through, apart from those dropped below.
    const bool numbered = std::ranges::any_of(wheels.ranges, has_slot_number);
    for (const PersonRange &range : wheels.ranges) {
        const uint32_t type = type_of_range(range);
        // Asked for each wheel by itself, so a turning wheel doesn't cost the other one its
        // shaking or indexed gobos.
        const bool wheel_turns_gobos = std::ranges::any_of(wheels.ranges, [&](const PersonRange &other) {
            return other.channel == range.channel && type_of_range(other) == RANGE_TYPE_GOBO_ROT;
        });
        if (wheel_turns_gobos && (type == RANGE_TYPE_GOBO_SHAKE || type == RANGE_TYPE_GOBO_INDEX))
            continue;
        if (numbered || type == RANGE_TYPE_GOBO_FIXED || type == RANGE_TYPE_GOBO_ROT ||
            type == RANGE_TYPE_GOBO_INDEX)
            wheels.make_palette(PALETTE_BEAM, range, range.icon);
    }
}

// ---- From kinds of ranges ----

struct RangeRule {
    uint32_t flag;
    int attribute;
    const char *name;
    // A type of 0 ends the list early, as the choices that a rule leaves out are zero.
    struct {
        uint32_t type;
        // In 256ths of the range, from its low end. Types that run the opposite way get the
        // mirrored position, such as 20 and 236, to reach the same speed.
        int position;
    } choices[4]; // the first that the head has
};

// clang-format off
constexpr RangeRule range_rules[] = {
    {DEFAULT_PALETTES_ROTATION, ATTRIB_SPEED1, "No rot", {{RANGE_TYPE_ROT_STOP, 128}}},
    {DEFAULT_PALETTES_ROTATION, ATTRIB_SPEED1, "Slow rot", {{RANGE_TYPE_ROT_CW_SF, 20}, {RANGE_TYPE_ROT_CW_FS, 236}}},
    {DEFAULT_PALETTES_ROTATION, ATTRIB_SPEED1, "Med rot", {{RANGE_TYPE_ROT_CW_SF, 128}, {RANGE_TYPE_ROT_CW_FS, 128}}},
    {DEFAULT_PALETTES_ROTATION, ATTRIB_SPEED1, "Fast rot", {{RANGE_TYPE_ROT_CW_SF, 236}, {RANGE_TYPE_ROT_CW_FS, 20}}},
    {DEFAULT_PALETTES_SHUTTER, ATTRIB_SHUT, "Shut open", {{RANGE_TYPE_SHUTTER_OPEN, 128}}},
    {DEFAULT_PALETTES_SHUTTER, ATTRIB_SHUT, "Shut slow",
     {{RANGE_TYPE_SHUTTER_RND_STROBE_SF, 64}, {RANGE_TYPE_SHUTTER_RND_STROBE_FS, 192},
      {RANGE_TYPE_SHUTTER_STROBE_SF, 64}, {RANGE_TYPE_SHUTTER_STROBE_FS, 192}}},
    {DEFAULT_PALETTES_SHUTTER, ATTRIB_SHUT, "Shut med",
     {{RANGE_TYPE_SHUTTER_RND_STROBE_SF, 128}, {RANGE_TYPE_SHUTTER_RND_STROBE_FS, 128},
      {RANGE_TYPE_SHUTTER_STROBE_SF, 128}, {RANGE_TYPE_SHUTTER_STROBE_FS, 128}}},
    {DEFAULT_PALETTES_SHUTTER, ATTRIB_SHUT, "Shut fast",
     {{RANGE_TYPE_SHUTTER_RND_STROBE_SF, 192}, {RANGE_TYPE_SHUTTER_RND_STROBE_FS, 64},
      {RANGE_TYPE_SHUTTER_STROBE_SF, 192}, {RANGE_TYPE_SHUTTER_STROBE_FS, 64}}},
    {DEFAULT_PALETTES_IRIS, ATTRIB_IRIS, "Iris narrow", {{RANGE_TYPE_IRIS_CO, 1}, {RANGE_TYPE_IRIS_OC, 255}}},
    {DEFAULT_PALETTES_IRIS, ATTRIB_IRIS, "Iris wide", {{RANGE_TYPE_IRIS_CO, 255}, {RANGE_TYPE_IRIS_OC, 1}}},
    {DEFAULT_PALETTES_ZOOM, ATTRIB_ZOOM, "Zoom narrow", {{RANGE_TYPE_ZOOM_NW, 1}, {RANGE_TYPE_ZOOM_WN, 255}}},
    {DEFAULT_PALETTES_ZOOM, ATTRIB_ZOOM, "Zoom med", {{RANGE_TYPE_ZOOM_NW, 128}, {RANGE_TYPE_ZOOM_WN, 128}}},
    {DEFAULT_PALETTES_ZOOM, ATTRIB_ZOOM, "Zoom wide", {{RANGE_TYPE_ZOOM_NW, 255}, {RANGE_TYPE_ZOOM_WN, 1}}},
};
// clang-format on

void follow_range_rule(int head, int attribute, const RangeRule &rule)
{
    // Stops at the first choice that could be added, so a head with both directions gets one entry
    // from the rule.
    for (const auto &choice : rule.choices)
        if (!choice.type ||
            pal_add_range_entry(head, attribute, choice.type, choice.position, PALETTE_BEAM, rule.name))
            return;
}

// ---- Fixed positions ----

struct PanTilt {
    int pan;
    int tilt;
};

// Positions are coarse values with 0x80 in the middle. A yoke at "far left" goes to 0x40, a
// quarter of the pan range from the centre, while a mirror goes right to the end at 0x00.
constexpr struct {
    const char *name;
    uint32_t icon;
    PanTilt yoke;
    PanTilt mirror;
} fixed_positions[] = {
    {"centre", 0x05000001, {0x80, 0x80}, {0x80, 0x80}},
    {"far left", 0x05000008, {0x40, 0xA0}, {0x00, 0x80}},
    {"far right", 0x05000009, {0xC0, 0xA0}, {0xFF, 0x80}},
    {"far up", 0x0500000A, {0x80, 0xFF}, {0x80, 0xFF}},
    {"far down", 0x05000005, {0x80, 0x00}, {0x80, 0x00}},
    {"left", 0x0500000D, {0x60, 0xA0}, {0x40, 0x80}},
    {"right", 0x0500000E, {0xA0, 0xA0}, {0xC0, 0x80}},
    {"up", 0x0500000F, {0x80, 0xC0}, {0x80, 0xC0}},
    {"down", 0x05000002, {0x80, 0x40}, {0x80, 0x40}},
};

void make_fixed_positions(const HeadRecord &head)
{
    const int pan = head_attribute_channel(int(head.index), ATTRIB_PAN);
    const int tilt = head_attribute_channel(int(head.index), ATTRIB_TILT);
    // A position needs both axes, so heads with just one of them get none.
    if (!pan || !tilt)
        return;
    for (const auto &position : fixed_positions) {
        const PanTilt values =
            head.personality->options & HEAD_OPTIONS_YOKE ? position.yoke : position.mirror;
        // The fine channels are set to 0, so that a coarse 0x80 means 0x8000 and nothing is left
        // over from before. A head without a fine channel has 0 there, which is passed over.
        ChannelSetting settings[] = {{pan, values.pan},
                                     {int(head_table[pan].fine_channel), 0},
                                     {tilt, values.tilt},
                                     {int(head_table[tilt].fine_channel), 0}};
        // Entries in the order of channels are appended, which is cheap.
        std::ranges::sort(settings, {}, &ChannelSetting::channel);
        put_into_named(PALETTE_POSITION, position.name, 0, position.icon, settings);
    }
}

} // namespace

int pal_add_range_entry(int head, int attribute, uint32_t range_type, int position, int palette_type,
                        const char *name)
{
    const int channel = head_attribute_channel(head, attribute);
    const PersonRange *range = channel ? head_range_of_type(channel, range_type) : nullptr;
    // Zero means that the head has no such range, or that the named palette already holds its
    // channel.
    if (!range || pal_has_either_channel(channel, 0, pal_find_by_name(name, 0, palette_type)))
        return 0;
    // Position 128 in a range from 100 to 200 gives 100 + 128 * 100 / 256 = 150. The limit is 256,
    // not 255, so that the high end can be reached exactly.
    const ChannelSetting setting[] = {
        {channel, range->low + std::clamp(position, 0, 256) * (range->high - range->low) / 256}};
    put_into_named(palette_type, name, 0, range->icon, setting);
    return 1;
}

int pal_create_defaults(int channel, uint32_t flags)
{
    const HeadRecord *head = head_patched_record(channel);
    // Palettes are made for a whole head, so channels other than its first are refused.
    if (!head || head->head_offset || !flags)
        return 0;
    // The flag for all answers yes to each kind.
    const auto wanted = [flags](uint32_t flag) { return (flags & (flag | DEFAULT_PALETTES_ALL)) != 0; };
    if (wanted(DEFAULT_PALETTES_INTENSITY))
        make_preset_palettes(*head, PALETTE_INTENSITY);
    // The presets of the type come first; the wheels are looked at only when the presets put
    // nothing into a palette. Beam and position below work the same way.
    if (wanted(DEFAULT_PALETTES_COLOUR) && !make_preset_palettes(*head, PALETTE_COLOUR))
        make_colour_wheel_palettes(*head);
    if (wanted(DEFAULT_PALETTES_BEAM) && !make_preset_palettes(*head, PALETTE_BEAM))
        make_gobo_palettes(*head);
    for (const RangeRule &rule : range_rules) {
        if (!wanted(rule.flag))
            continue;
        follow_range_rule(channel, rule.attribute, rule);
        // The second speed channel joins the palette of the same name. The entry of the first
        // doesn't block it, as pal_add_range_entry asks only about the channel that it is adding.
        if (rule.attribute == ATTRIB_SPEED1)
            follow_range_rule(channel, ATTRIB_SPEED2, rule);
    }
    if (wanted(DEFAULT_PALETTES_POSITION) && !make_preset_palettes(*head, PALETTE_POSITION))
        make_fixed_positions(*head);
    // Tells that the head was handled, even if no palette came of it.
    return 1;
}

int pal_create_defaults_for_head(int channel, uint32_t flags)
{
    int made = 0;
    // Records inside a head give 0 and change nothing, so the result is 1 once one first channel
    // was handled.
    for (const HeadRecord &record : head_all_records(channel))
        made |= pal_create_defaults(int(record.index), flags);
    return made;
}
