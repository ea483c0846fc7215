#pragma once

#include "engine/patch/head_records.h"

// Values that don't belong to one head count colours as subtractive mixing does, and pan and tilt without the
// fixture's own inversion. For these attributes of a fixture they have to be turned round.
inline bool is_mirrored(const Personality &personality, int attribute)
{
    return attribute_is_rgb(personality, uint32_t(attribute)) ||
           (attribute == ATTRIB_PAN && (personality.options2 & HEAD_OPTIONS2_INV_PAN)) ||
           (attribute == ATTRIB_TILT && (personality.options2 & HEAD_OPTIONS2_INV_TILT));
}

inline int mirrored_level(const Personality &personality, int attribute, int level)
{
    return is_mirrored(personality, attribute) ? 0xFFFF - level : level;
}
