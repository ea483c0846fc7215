// The options that have to go along when the channels of a cell move from one personality to another.
#pragma once

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/personality.h"

// Without these options, channels for red, green and blue would count as cyan, magenta and yellow.
inline void take_colour_options(Personality &to, const Personality &from)
{
    to.options |=
        from.options & (HEAD_OPTIONS_RGB | HEAD_OPTIONS_HSI | HEAD_OPTIONS_AMBER | HEAD_OPTIONS_WHITE);
    to.options2 |= from.options2 & (HEAD_OPTIONS2_UVLIME | HEAD_OPTIONS2_CIE_XY | HEAD_OPTIONS2_CTC);
}
