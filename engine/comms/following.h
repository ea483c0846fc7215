#pragma once
// Which console a visualiser follows.

#include <cstdint>

extern uint32_t comms_show_ip; // whose show was taken last, 0 = not known

// Addresses; 0 = none.
struct ConsolesNow {
    uint32_t chosen; // by the user: it is always followed
    uint32_t home;   // else this one is ...
    bool home_is_heard;
    uint32_t followed; // ... and while it isn't heard, another one stands in
    uint32_t found;
};

uint32_t console_to_follow(const ConsolesNow &now);
