// How the names of a colour wheel's ranges are read.
#pragma once

#include "engine/foundation/vocabulary/attributes.h"

// Amber and UV also stand for a third and a fourth wheel.
inline bool attribute_has_colour_ranges(uint32_t attribute)
{
    return attribute == ATTRIB_COL1 || attribute == ATTRIB_COL2 || attribute == ATTRIB_AMBER ||
           attribute == ATTRIB_UVLIME;
}

// "1/2 CTO" is one colour, "Red/Blue" two. The slash isn't the name's first character.
inline bool slash_is_fraction(const char *slash)
{
    return slash[-1] >= '1' && slash[-1] <= '9' && slash[1] >= '1' && slash[1] <= '9';
}
