// Numbers from typed texts, and the roundings that stored values rely on.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

float text_to_float(const char *text);                // the number it begins with, else 0
int text_to_int(const char *text, int otherwise = 0); // decimal; stops at the limits of an int

// Drops the fraction. What doesn't fit becomes the nearest value that does.
template <typename Integer> Integer truncate_to(double x)
{
    static_assert(sizeof(Integer) <= 4);
    using Limits = std::numeric_limits<Integer>;
    return std::isnan(x) ? 0 : Integer(std::clamp<double>(x, Limits::min(), Limits::max()));
}

// Times of cue steps are compared and stored in hundredths of a second.
int float_nearly_equal(float a, float b);
float round_to_hundredths(float x);

// Two decimals as whole * 256 + hundredths.
float packed_hundredths_to_float(uint32_t packed);
uint32_t float_to_packed_hundredths(float x);

// A typed count as it is stored, from 0. Not written outside 0 to 10240.
void count_less_one(uint16_t &count, float typed);
