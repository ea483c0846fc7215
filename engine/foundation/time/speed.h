// Speed masters and tap tempo.
#pragma once

#include <cstdint>

constexpr uint32_t SPEED_STOPPED = 0xFFFFFFFF;

// A rate of 256 leaves the period as it is, 128 doubles it, 0 and 1 stop.
uint32_t speed_scale_value(uint32_t period, uint16_t rate);
uint16_t speed_scale_find(uint32_t target, uint32_t period); // the rate that gives `target`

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
