/*
 * Checks time codes held as one number whose last two digits are frames or hundredths, and the
 * rates that stretch a period. The frame rate comes from timecode_mode, a global that the tests
 * set and leave changed, as they do timecode_options. A received time code goes through
 * set_timecode_value and then add_timecode_offset, whereas timecode_publish_direct sets the value
 * at once.
 */
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/time/speed.h"
#include "engine/foundation/time/timecode.h"

#include <gtest/gtest.h>

TEST(Timecode, CountsFramesOrHundredths)
{
    // At 25 frames 1020 + 10 is 10 s 30 frames, hence 11 s 5 frames or 1105; as hundredths it is
    // 1030. A blank takes the second number without its sign. Results stop at 0 and INT32_MAX.
    const struct {
        int a, b;
        char operation;
        uint16_t hundredths;
        int result;
    } cases[] = {{1005, 10, '+', 0, 1015},
                 {1020, 10, '+', 0, 1105},
                 {1005, 10, '-', 0, 920},
                 {1005, -10, '+', 0, 920},
                 {1005, -10, '-', 0, 1015},
                 {5, 10, '-', 0, 0},
                 {1095, 10, '+', 1, 1105},
                 {1020, 10, '+', 1, 1030},
                 {1005, 42, ' ', 0, 42},
                 {1005, -42, ' ', 0, 42},
                 {INT32_MAX, INT32_MAX, '+', 0, INT32_MAX}};
    for (const auto &c : cases)
        EXPECT_EQ(timecode_arith(c.a, c.b, c.operation, c.hundredths), c.result) << c.a << c.operation << c.b;
    // With + a zero means nothing was given and the first number stays; with a blank the zero
    // replaces it.
    EXPECT_EQ(timecode_arith_if_given(1005, 0, '+', 0), 1005);
    EXPECT_EQ(timecode_arith_if_given(1005, 0, ' ', 0), 0);

    timecode_options = 1; // the digits are frames, whatever the caller would allow
    EXPECT_EQ(timecode_arith(1020, 10, '+', 1), 1105);
    const int rates[] = {25, 30, 30, 24, 25};
    for (timecode_mode = 0; timecode_mode < 5; ++timecode_mode)
        EXPECT_EQ(timecode_frame_rate(1), rates[timecode_mode]);

    // The loop has left the mode at 5.
    timecode_mode = 0;
    EXPECT_EQ(timecode_add(1020, 210, 0), 1305);
    // 50 hundredths are 12.5 frames, rounded down to 12.
    EXPECT_EQ(tc_hundredths_to_frames(1050), 1012u);
    EXPECT_EQ(tc_frames_to_hundredths(1013), 1052u);
    // 2 s are 66.7 units of 30 ms, rounded down; with 0 as the last argument the plain difference
    // comes back.
    EXPECT_EQ(timecode_diff_to_units(300, 100, 2), 66);
    EXPECT_EQ(timecode_diff_to_units(100, 300, 0), -200);
}

TEST(Timecode, EveryFrameComesBackFromItsHundredths)
{
    // The loop leaves the mode at 4, which again counts 25 frames.
    for (timecode_mode = 0; timecode_mode < 4; ++timecode_mode) {
        const auto rate = uint32_t(timecode_frame_rate(0));
        for (uint32_t frame = 0; frame < rate; ++frame)
            EXPECT_EQ(tc_hundredths_to_frames(tc_frames_to_hundredths(700 + frame)), 700 + frame) << rate;
        // 99 hundredths belong to the last frame and must not round up into the next second.
        EXPECT_EQ(tc_hundredths_to_frames(799), 700 + rate - 1);
    }
}

TEST(Timecode, IsWrittenWithHours)
{
    // The value is in hundredths, 360000 to the hour. INT32_MIN is included because its positive
    // counterpart does not fit an int.
    const std::pair<int, const char *> cases[] = {
        {0, "00/00/00.00"}, {360000, "01/00/00.00"}, {-150, "-00/00/01.50"}, {INT32_MIN, "-5965/13/56.48"}};
    for (const auto &[value, expected] : cases) {
        char text[TIMECODE_TEXT_SIZE];
        timecode_to_text(text, value);
        EXPECT_STREQ(text, expected);
    }
}

TEST(Timecode, IsPublishedWithTheShowsOffset)
{
    engine_tick = 7;
    timecode_offset = 110; // 1 s 10 frames
    set_timecode_value(1020);
    add_timecode_offset(1020, 0);
    EXPECT_EQ(current_timecode.raw, 1020);
    // 10 s 20 plus 1 s 10 is 11 s 30 frames, and 25 of these make a second: 12 s 5. The raw value
    // stays without the offset.
    EXPECT_EQ(current_timecode.value, 1205);
    EXPECT_EQ(current_timecode.tick, 7u);
    EXPECT_EQ(current_timecode.flags, TIMECODE_RECEIVED);
    timecode_publish_direct(50);
    EXPECT_EQ(current_timecode.value, 50);
    EXPECT_EQ(current_timecode.flags, TIMECODE_RECEIVED | TIMECODE_DIRECT);
}

TEST(Speed, RatesScaleThePeriod)
{
    // Down to 128 the period grows in a straight line, so 192, halfway, gives 1500. Below that it
    // grows faster, up to a standstill at 1.
    const uint32_t values[][2] = {{256, 1000}, {255, 1007}, {192, 1500},        {128, 2000},
                                  {100, 3188}, {64, 5000},  {32, 13750},        {16, 24765},
                                  {8, 35718},  {2, 93297},  {1, SPEED_STOPPED}, {257, 992}};
    for (const auto &[rate, period] : values)
        EXPECT_EQ(speed_scale_value(1000, rate), period) << rate;
    // The rate found has a period no longer than the target: 1999 gives 129, because 128 would
    // already take 2000.
    const uint32_t found[][2] = {{1000, 256}, {999, 257}, {2000, 128}, {2001, 128}, {1999, 129}, {13750, 32}};
    for (const auto &[target, rate] : found)
        EXPECT_EQ(speed_scale_find(target, 1000), rate) << target;
}
