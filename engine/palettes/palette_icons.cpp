// The icon that a new palette takes from what is recorded into it.

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/colour/rgb_space.h"
#include "engine/palettes/palette_recording.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/ranges.h"

namespace
{

bool is_recorded(const HeadRecord *record, const AttribMask &attributes)
{
    // Passes 0 for `all`, so the selection rules shape the icon even when the recording itself
    // takes all heads.
    return bit_test(uint16_t(record->attribute), attributes) && prog_chan_recordable(record, 0);
}

uint32_t packed_colour(uint32_t red, uint32_t green, uint32_t blue)
{
    // Red is in the lowest byte: red 255, green 128 and blue 0 give 33023.
    return red | green << 8 | blue << 16;
}

uint32_t packed_light(const RgbColour &rgb)
{
    const auto byte = [](float part) {
        // Parts above 1 are cut to 255, and negative ones become 0 before the conversion to
        // unsigned. A part of 0.5 gives 128.
        return part > 0 ? uint32_t(std::lround(std::min(part, 1.0f) * UINT8_MAX)) : 0;
    };
    return packed_colour(byte(rgb.r), byte(rgb.g), byte(rgb.b));
}

uint32_t colour_of_xy(const Personality &personality, int x_level, int y_level)
{
    // A full level stands for the largest x or y of the fixture type. With a maximum of 0.8, level
    // 128 gives about 0.40. The brightness is fixed at 1, so a dimmed head gets the same icon
    // colour as a bright one.
    const XyYColour colour = {float(x_level) / UINT8_MAX * personality.cie_max_x,
                              float(y_level) / UINT8_MAX * personality.cie_max_y, 1};
    return packed_light(colour_rgb_into_gamut(colour_xyY_to_rgb(colour, rgbspace_default())));
}

uint32_t colour_of_hue(int hue_level, int saturation_level)
{
    constexpr float full_turn = 360;
    // Level 85 is a hue of 120 degrees. Level 255 is the full 360 and so the same hue as level 0.
    // Intensity is left at its full value.
    return packed_light(colour_hsi_to_rgb(
        {full_turn * float(hue_level) / UINT8_MAX, float(saturation_level) / UINT8_MAX, 1}));
}

std::optional<uint32_t> mixed_colour_of(int head)
{
    const Personality &personality = *head_table[head].personality;
    // Without a cyan channel there is no mix to show, which differs from a mix that comes out
    // black.
    if (!head_attribute_channel(head, ATTRIB_CYAN))
        return {};
    const auto level = [head](int attribute) {
        return head_table[head_attribute_channel(head, attribute)].prog_level;
    };
    // In these two modes the cyan and magenta attributes carry x and y, or hue and saturation, so
    // they must not be read as amounts of colour.
    if (pers_colour_mix_type(&personality) == COLOUR_MIX_CIE_XY)
        return colour_of_xy(personality, level(ATTRIB_CYAN), level(ATTRIB_MAGENTA));
    if (pers_colour_mix_type(&personality) == COLOUR_MIX_HSI)
        return colour_of_hue(level(ATTRIB_CYAN), level(ATTRIB_MAGENTA));
    // A missing channel counts as no light of that colour. Turning its level round like the others
    // would give full light instead.
    const auto light = [&](int attribute) -> uint32_t {
        if (!head_attribute_channel(head, attribute))
            return 0;
        // For a subtractive mix the filter takes light away: cyan at 200 leaves red at 55.
        // Additive heads use the level as it is.
        return personality.options & HEAD_OPTIONS_RGB ? level(attribute) : UINT8_MAX - level(attribute);
    };
    return packed_colour(light(ATTRIB_CYAN), light(ATTRIB_MAGENTA), light(ATTRIB_YELLOW));
}

uint32_t gobo_image_of(int head)
{
    // The wheels are tried in this order, and the first one in the programmer that stands on a
    // gobo with an image wins. A wheel in an open or untyped range is passed over, so the next
    // wheel can still give the image.
    for (int attribute : {ATTRIB_GOBO1, ATTRIB_GOBO2, ATTRIB_GOBO3}) {
        const HeadRecord *wheel = head_patched_record(head_attribute_channel(head, attribute));
        if (!wheel || !(wheel->state & STATE_IN_PROGRAMMER))
            continue;
        const PersonRange *range =
            pers_range_for_value(wheel->personality, wheel->head_offset, wheel->prog_level);
        const uint32_t type = range ? range->flags & PERSON_RANGE_TYPE_MASK : 0;
        if ((type == RANGE_TYPE_GOBO_ROT || type == RANGE_TYPE_GOBO_SHAKE || type == RANGE_TYPE_GOBO_INDEX) &&
            range->icon)
            return range->icon;
    }
    return 0;
}

} // namespace

uint32_t pal_colour_icon_of_programmer(const AttribMask &attributes)
{
    std::vector<uint32_t> colours;
    uint32_t head = 0;
    // Ends at the third different colour, because no icon is made for more than two.
    for (const HeadRecord *record = patched_channels; record && colours.size() < 3;
         record = record->next_patched) {
        // The first recordable channel of a head stands for the whole head, so its other channels
        // are skipped. This relies on the channels of a head being next to each other in the list.
        if (record->head_start == head || !is_recorded(record, attributes))
            continue;
        head = record->head_start;
        const auto colour = mixed_colour_of(int(head));
        // Heads without a colour mix and repeated colours don't count: ten red heads and one blue
        // head give a pair.
        if (colour && std::find(colours.begin(), colours.end(), *colour) == colours.end())
            colours.push_back(*colour);
    }
    if (colours.size() == 1)
        return builtin_colour_id(colours[0]);
    return colours.size() == 2 ? builtin_colour_pair_id(colours[0], colours[1]) : 0;
}

uint32_t pal_gobo_image_of_programmer(const AttribMask &attributes)
{
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (is_recorded(record, attributes))
            return gobo_image_of(int(record->head_start));
    return 0;
}
