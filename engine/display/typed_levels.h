// Levels as people type them: percent, degrees, kelvin or DMX values. A level has 16 bits, the DMX value in
// the upper 8. `head` is a channel index; with 0 or a free one no fixture is asked.
#pragma once

#include <cstdint>

struct Personality;

// Values of level_entry_mode. With any other, DMX values are typed.
enum LevelEntryMode : uint16_t {
    LEVEL_ENTRY_NATIVE = 0, // in the attribute's own unit
    LEVEL_ENTRY_PERCENT = 1,
    LEVEL_ENTRY_RAW = 2,              // the level itself
    LEVEL_ENTRY_PERCENT_POSITION = 3, // native but for pan and tilt
};

// Intensities are always in percent. "-" alone turns `current` round.
int parse_attribute_value(int head, int attribute, const char *text, int current);

// A number from 1000 on is a colour temperature, a smaller one a DMX value.
int level_from_number(const Personality *personality, int head, int number);
// Finds the number in the names of the channel's ranges, such as "3200K" or "3200>5600".
int range_value_from_number(const Personality *personality, int head, int number);
