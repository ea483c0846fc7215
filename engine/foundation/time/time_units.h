// Show times are stored in units of 30 ms (33.3333 a second), in 16 bits. A show written by one console must
// read back to the same values on another, so the rounding of each conversion is part of the format.
#pragma once

#include <cstdint>

constexpr uint32_t TIME_TOO_LONG = 0xFFFFFFFF;

uint32_t ms_to_time_units(uint32_t ms); // TIME_TOO_LONG above 65535 units
int64_t time_units_to_ms(uint32_t units);
uint32_t seconds_to_time_units(float seconds); // as typed
float time_units_to_seconds(uint32_t units);   // as shown, in steps of 0.05
float ms_to_seconds(uint32_t ms);

// Older files keep some times in sixteenths of a unit.
int64_t ms_to_sixteenths(uint32_t ms);
int64_t scale_16_period_permille(uint32_t sixteenths); // in ms

// An FX instance's place in its cycle: a permille, or a step of the wave and a fine count within it.
int32_t counts_to_permille(uint16_t whole, uint16_t fine, uint16_t steps, uint16_t sub_range);
void permille_to_counts(uint16_t &whole, uint16_t &fine, uint16_t steps, uint16_t sub_range,
                        uint16_t permille);
// An FX instance's size: thousandths, or a number with 1/256ths.
void milli_to_int_frac256(uint16_t &whole, uint16_t &fraction, uint32_t milli);
uint32_t int_frac256_to_milli(uint16_t whole, uint16_t fraction);
// An FX instance's offset: a count below a range, or a permille counted from the range's end.
uint16_t inverse_permille_of(uint16_t count, uint16_t range);
uint32_t scale_by_inverse_permille(uint32_t permille, uint32_t value);
