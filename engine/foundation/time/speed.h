// Speed masters.
#pragma once

#include <cstdint>

constexpr uint32_t SPEED_STOPPED = 0xFFFFFFFF;

// A rate of 256 leaves the period as it is, 128 doubles it, 0 and 1 stop.
uint32_t speed_scale_value(uint32_t period, uint16_t rate);
uint16_t speed_scale_find(uint32_t target, uint32_t period); // the rate that gives `target`
