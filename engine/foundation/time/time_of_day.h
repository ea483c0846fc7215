// When an automation runs. Its time word holds hundredths of a second in the low 24 bits: the time of day, or
// the distance from sunrise or sunset. parse_trigger_time reads what is written here.
#pragma once

#include "engine/foundation/text/value_text.h"

#include <cstdint>
#include <ctime>

enum TriggerTime : uint32_t {
    TRIGGER_HUNDREDTHS = 0xFFFFFF,
    TRIGGER_AFTER_SUN = 0x4000000,
    TRIGGER_SUNSET = 0x8000000,
    TRIGGER_BY_SUN = 0x10000000,
    TRIGGER_ANY_SECOND = 0x20000000,
    TRIGGER_ANY_MINUTE = 0x40000000,
    TRIGGER_ANY_HOUR = 0x80000000,
};

// Today's times of sunrise and sunset. A host that knows where it stands sets them; 0 = not known.
extern time_t sunrise_time;
extern time_t sunset_time;

int scheduled_time_of_day(uint32_t word); // in seconds
int scheduled_time_text(char *buffer,
                        uint32_t word); // "19/30/*", "Sunset (20/41/07)", "R+00/30/00 (06/12/40)"
