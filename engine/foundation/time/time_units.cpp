/*
 * Converts show times between milliseconds, seconds and stored units, and the place, size and
 * offset of an FX instance between counts and thousandths. Rounding down loses a little each way,
 * so several functions convert their result back and move it by one if it doesn't return to the
 * start. Such pairs must be changed together.
 */
#include "engine/foundation/time/time_units.h"

#include <algorithm>

// Where a conversion works in single precision and where in double decides which way the last unit rounds, so
// each cast below is part of the result.
namespace
{

constexpr double UNITS_PER_SECOND = 33.3333;
constexpr double SIXTEENTHS_PER_SECOND = 533.3328;

// A time that isn't 0 must not come back as 0, and a unit must read back as itself.
int64_t whole_ms(float ms)
{
    // One unit is 30.00003 ms and becomes 31, which reads back as 1; 30 would read back as 0.
    return ms == 0 ? 0 : int64_t(ms + 1.0f);
}

uint16_t low_word(float value)
{
    // Going through 64 bits makes a value beyond 16 bits wrap, where a direct cast would be
    // undefined.
    return uint16_t(int64_t(value));
}

} // namespace

uint32_t ms_to_time_units(uint32_t ms)
{
    const float units = float(double(float(ms)) * UNITS_PER_SECOND / 1000);
    return units > 65535.0f ? TIME_TOO_LONG : uint32_t(units);
}

int64_t time_units_to_ms(uint32_t units)
{
    return whole_ms(float(double(float(units & 0xFFFF) * 1000.0f) / UNITS_PER_SECOND));
}

uint32_t seconds_to_time_units(float seconds)
{
    // A short time that was typed becomes one or two units, never none.
    const double wide = seconds;
    // The upper limit is the largest float below 2 to the power of 32, so the cast stays in range.
    if (wide >= 0.09)
        return uint32_t(std::min(seconds * float(UNITS_PER_SECOND), 4294967040.0f));
    return wide >= 0.059 ? 2 : wide >= 0.029 ? 1 : 0;
}

float time_units_to_seconds(uint32_t units)
{
    units &= 0xFFFF;
    int hundredths = int(float(units * 100) / float(UNITS_PER_SECOND));
    // From three units on, the hundredths are rounded up to a multiple of five: 7 units are 21
    // hundredths and show as 0.25. One and two units stay 0.03 and 0.06.
    if (units >= 3)
        hundredths = (hundredths + 4) / 5 * 5;
    return float(hundredths) / 100;
}

float ms_to_seconds(uint32_t ms)
{
    return float(ms) / 1000;
}

int64_t ms_to_sixteenths(uint32_t ms)
{
    return int64_t(float(double(float(ms)) * UNITS_PER_SECOND * 16 / 1000));
}

int64_t scale_16_period_permille(uint32_t sixteenths)
{
    return whole_ms(float(double(float(sixteenths) * 1000.0f) / SIXTEENTHS_PER_SECOND));
}

int32_t counts_to_permille(uint16_t whole, uint16_t fine, uint16_t steps, uint16_t sub_range)
{
    if (steps == 0 || sub_range == 0)
        return 0;
    float permille = (float(fine) / sub_range + whole) * 1000 / steps;
    uint16_t back_whole, back_fine;
    // Step 1 of 3 gives 333, which converts back to the end of step 0, so the result becomes 334.
    permille_to_counts(back_whole, back_fine, steps, sub_range, low_word(permille));
    if (back_fine != fine || back_whole < whole)
        permille += 1;
    else if (back_whole > whole)
        permille -= 1;
    return permille >= 65536 ? 20000 : int32_t(permille);
}

void permille_to_counts(uint16_t &whole, uint16_t &fine, uint16_t steps, uint16_t sub_range,
                        uint16_t permille)
{
    whole = fine = 0;
    if (steps == 0 || sub_range == 0)
        return;
    const float place = float(steps) * permille;
    // The remainder wraps a full cycle: 1000 permille is step 0 again.
    whole = low_word(place / 1000) % steps;
    fine = uint16_t(int64_t(sub_range * place / 1000) % sub_range); // beyond 16 bits in a slow, long wave
}

void milli_to_int_frac256(uint16_t &whole, uint16_t &fraction, uint32_t milli)
{
    const float value = float(milli) / 1000;
    const int64_t integer = int64_t(value);
    whole = uint16_t(integer);
    fraction = uint16_t((value - float(integer)) * 256);
}

uint32_t int_frac256_to_milli(uint16_t whole, uint16_t fraction)
{
    const float milli = (float(fraction) / 256 + whole) * 1000;
    uint16_t back_whole, back_fraction;
    // A fraction of 1 is 3.9 thousandths; 3 would read back as fraction 0, so 4 is returned.
    milli_to_int_frac256(back_whole, back_fraction, uint32_t(milli));
    return back_whole == whole && back_fraction == fraction ? uint32_t(milli) : uint32_t(milli + 1);
}

uint16_t inverse_permille_of(uint16_t count, uint16_t range)
{
    if (range == 0 || count == 0)
        return 1000;
    if (range <= count)
        return 0;
    // Count 1 of 3 gives 667, which scales back to 0, so 666 is returned.
    const int permille = 1000 - count * 1000 / range;
    if (uint16_t(scale_by_inverse_permille(permille, range)) == count)
        return permille;
    return permille == 0 ? 0 : permille - 1;
}

uint32_t scale_by_inverse_permille(uint32_t permille, uint32_t value)
{
    // The limit of 1000 keeps the unsigned subtraction from wrapping.
    return (1000 - std::min(permille, 1000u)) * value / 1000;
}
