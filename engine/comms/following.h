#pragma once
// Which console a visualiser follows.

#include <cstdint>

// Addresses; 0 = none.
struct ConsolesNow {
    uint32_t home; // it is followed ...
    bool home_is_heard;
    bool home_is_mute; // ... unless it doesn't answer calls, or isn't heard:
    uint32_t followed; // then another one stands in
    uint32_t found;
};

uint32_t console_to_follow(const ConsolesNow &now);
