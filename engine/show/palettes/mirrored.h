#pragma once
// Converts a 16-bit level that belongs to no head into the value of one channel.

#include "engine/show/heads/head_records.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/palettes/group_programming.h"

// Levels without a head count colours subtractively, and pan and tilt without the fixture's inversion. For
// these attributes of a fixture the level must be inverted.
inline bool is_mirrored(const Personality &personality, int attribute)
{
    return attribute_is_rgb(personality, uint32_t(attribute)) ||
           (attribute == ATTRIB_PAN && (personality.options2 & HEAD_OPTIONS2_INV_PAN)) ||
           (attribute == ATTRIB_TILT && (personality.options2 & HEAD_OPTIONS2_INV_TILT));
}

inline bool is_colour_mix(const HeadRecord &channel)
{
    return channel.attribute >= ATTRIB_CYAN && channel.attribute <= ATTRIB_YELLOW;
}

// Hue and saturation, or CIE x and y, lie on the channels of cyan and magenta, too. They are no levels that
// a head with a mix could take, nor the other way round.
inline bool is_place_of_colour(const HeadRecord &channel)
{
    return is_colour_mix(channel) && ((channel.personality->options & HEAD_OPTIONS_HSI) ||
                                      (channel.personality->options2 & HEAD_OPTIONS2_CIE_XY));
}

inline int mirrored_level(const Personality &personality, int attribute, int level)
{
    return is_mirrored(personality, attribute) ? FULL_LEVEL - level : level;
}

inline uint8_t level_byte(const HeadRecord &channel, int level)
{
    return uint8_t(channel.chan_type & CHAN_16LO ? level : level >> 8);
}

// Gives the value at a position in a range. The position was rounded down when it was taken from a value;
// without the step up, a head of the same type would get the value below.
inline int level_in_range(int channel, int level, uint32_t type, uint32_t position)
{
    return range_scale_level(channel, level, type, std::min<uint32_t>(position, FULL_LEVEL) + 1);
}

// Whether two channels control the same byte of the same attribute.
inline bool is_same_kind(const HeadRecord &a, const HeadRecord &b)
{
    constexpr uint32_t width_bits = CHAN_16BIT | CHAN_16LO | CHAN_24BIT;
    return a.attribute == b.attribute && (a.chan_type & width_bits) == (b.chan_type & width_bits);
}

// The further elements of a head repeat the first one, unless they are independent.
inline bool takes_group_value(const HeadRecord &channel)
{
    return channel.element < 2 || (channel.chan_type & CHAN_INDEPENDENT);
}
