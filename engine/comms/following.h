#pragma once
// Which console a visualiser follows.

#include <cstdint>

// The addresses of the consoles to choose from; 0 = none.
struct ConsolesNow {
    uint32_t home; // followed when it is heard and answers calls
    bool home_is_heard;
    bool home_is_mute; // the home is heard, but doesn't answer calls
    uint32_t followed; // the console followed until now: the home or a stand-in
    uint32_t found;
};

uint32_t console_to_follow(const ConsolesNow &now);
