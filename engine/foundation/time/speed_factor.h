// A speed as the factor by which times are stretched: 256 is the normal speed, less is faster, 0 is the
// fastest, and all bits set is stopped.
#pragma once

#include "engine/foundation/text/value_text.h"
#include "engine/foundation/time/speed.h"

// A fader: stopped at the bottom, normal in the middle.
uint32_t dmx_to_speed_factor(uint32_t dmx);
int speed_factor_to_dmx(uint32_t factor);

uint32_t speed_factor_text(char *buffer, uint32_t factor); // "200%" for 128; returns the factor
uint32_t speed_factor_from_text(const char *text);

// Moves a period by the clicks of a wheel: by one, or faster by up to 2 %. It never becomes 0.
uint32_t value_nudge(uint32_t &value, int steps, bool fine);
