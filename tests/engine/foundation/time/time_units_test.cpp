/*
 * Checks the conversions between milliseconds or seconds and time units of about 30 ms, and those
 * between counts and permilles. Both directions round to whole numbers, so the tests loop over
 * whole ranges to show that a value that has been converted once does not drift when it goes there
 * and back again.
 */
#include "engine/foundation/time/time_units.h"

#include <gtest/gtest.h>

TEST(TimeUnits, MillisecondsRoundDownAndComeBackAbove)
{
    const uint32_t to_units[][2] = {{0, 0},     {29, 0},          {30, 0},
                                    {31, 1},    {61, 2},          {100, 3},
                                    {1000, 33}, {1966052, 65535}, {1966053, TIME_TOO_LONG}};
    for (const auto &[ms, units] : to_units)
        EXPECT_EQ(ms_to_time_units(ms), units) << ms;
    // Since 30 ms still counts as 0 units and 31 ms as 1, a unit is written as 31. The largest,
    // 65535, gives 1966053 ms, which reads back as TIME_TOO_LONG; the loop below therefore stops
    // before it.
    const uint32_t to_ms[][2] = {{0, 0},    {1, 31},     {2, 61},          {3, 91},
                                 {33, 991}, {100, 3001}, {65535, 1966053}, {65536, 0}};
    for (const auto &[units, ms] : to_ms)
        EXPECT_EQ(time_units_to_ms(units), ms) << units;
    // What a show stores reads back to the same unit.
    for (uint32_t units = 0; units < 65535; ++units)
        ASSERT_EQ(ms_to_time_units(time_units_to_ms(units)), units);
    EXPECT_EQ(scale_16_period_permille(16), 31);
    // 1000 ms x 16 / 30 is 533.3, rounded down.
    EXPECT_EQ(ms_to_sixteenths(1000), 533);
}

TEST(TimeUnits, TypedAndShownSeconds)
{
    // Negative times become 0. Huge ones stop at 4294967040, the largest float below 2^32, since a
    // larger one cannot be converted to uint32_t.
    const struct {
        float seconds;
        uint32_t units;
    } typed[] = {{0.028f, 0}, {0.029f, 0}, {0.03f, 1}, {0.058f, 1}, {0.059f, 2}, {0.089f, 2},
                 {0.09f, 2},  {0.1f, 3},   {1.0f, 33}, {2.5f, 83},  {-1, 0},     {1e20f, 4294967040u}};
    for (const auto &c : typed)
        EXPECT_EQ(seconds_to_time_units(c.seconds), c.units) << c.seconds;
    // 33 units are 0.99 s but show as the 1 that was typed for them.
    const struct {
        uint32_t units;
        float seconds;
    } shown[] = {{1, 0.03f}, {2, 0.06f}, {3, 0.1f}, {30, 0.9f}, {33, 1}, {34, 1.05f}, {65535, 1966.05f}};
    for (const auto &c : shown)
        EXPECT_FLOAT_EQ(time_units_to_seconds(c.units), c.seconds) << c.units;
}

// An FX instance's fields are stored in one form and kept in the other.
TEST(TimeUnits, CountsComeBackFromPermilles)
{
    for (uint16_t permille = 0; permille < 1000; ++permille) {
        uint16_t whole, fine;
        permille_to_counts(whole, fine, 7, 900, permille);
        ASSERT_NEAR(counts_to_permille(whole, fine, 7, 900), permille, 1);
    }
    uint16_t whole, fine;
    // 60 x 1360 is 81600 units, of which 822 permille are 67075: 49 x 1360 = 66640, and 435 are
    // left.
    permille_to_counts(whole, fine, 60, 1360, 822); // more units than 16 bits hold
    EXPECT_EQ(whole, 49);
    EXPECT_EQ(fine, 435);
    // A zero in either size gives 0 instead of a division by zero.
    EXPECT_EQ(counts_to_permille(1, 1, 0, 5), 0);
    EXPECT_EQ(counts_to_permille(1, 1, 5, 0), 0);
    EXPECT_EQ(counts_to_permille(65535, 0, 1, 1), 20000);

    // 256 steps cannot tell 1000 values apart, so the first conversion may lose something; the
    // second must not.
    for (uint32_t milli = 0; milli < 4000; ++milli) {
        uint16_t whole, fraction, again_whole, again_fraction;
        milli_to_int_frac256(whole, fraction, milli);
        milli_to_int_frac256(again_whole, again_fraction, int_frac256_to_milli(whole, fraction));
        ASSERT_EQ(std::pair(again_whole, again_fraction), std::pair(whole, fraction)) << milli;
    }

    EXPECT_EQ(inverse_permille_of(0, 100), 1000);
    EXPECT_EQ(inverse_permille_of(100, 100), 0);
    for (uint16_t count = 1; count < 360; ++count)
        ASSERT_EQ(scale_by_inverse_permille(inverse_permille_of(count, 360), 360), count);
    // More than 1000 permille gives 0 and does not wrap below zero.
    EXPECT_EQ(scale_by_inverse_permille(65535, 100), 0u);
}
