// The colours with which windows tag heads, as 0xRRGGBB.
#pragma once

#include <cstdint>

// Values of head_colour_mode. The others give no colours here.
enum HeadColourMode : uint16_t {
    HEAD_COLOUR_BY_KIND = 1,
    HEAD_COLOUR_BY_OBJECT = 2, // the object that the head hangs on
    HEAD_COLOUR_BY_CONSOLE = 4,
    HEAD_COLOUR_PARKED = 5,
    HEAD_COLOUR_OWN = 6,
    HEAD_COLOUR_BY_PROTOCOL = 7,
    HEAD_COLOUR_BY_UNIVERSE = 9,
    HEAD_COLOUR_BY_USER = 10,
};

uint32_t colour_from_index(int index);               // 0 outside 0 to 9
int head_display_colour(int head, uint32_t *colour); // 0 and black when the head has no tag
