// Tap tempo: a period that the user taps, or types as beats per minute.
#pragma once

#include <cstdint>

constexpr int TAP_SLOTS = 16;

struct TapBuffer {
    uint16_t count;
    uint32_t times[TAP_SLOTS]; // wall clock in ms
};

extern uint32_t tap_period; // the last one found, in ms

// The period in ms, 0 while there is none. A capacity of 0 means all slots.
uint32_t tap_tempo_add(TapBuffer &taps, uint16_t capacity);
// Forgets the taps after a pause.
int tap_tempo_check_gap(TapBuffer &taps);
