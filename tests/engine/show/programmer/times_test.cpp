/*
 * Checks how typed text becomes cue times, hundredths of a second or trigger words, and how the
 * flags of cue times are stored. Fade texts also take the current fan settings with them, but only
 * when the text spreads its times.
 */
#include <gmock/gmock.h>

#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/cue_times.h"
#include "engine/show/programmer/selection.h"

using testing::ElementsAre;

namespace
{

uint32_t order(uint32_t n)
{
    return n << 6;
}

} // namespace

TEST(CueTimes, ReadsWhatPeopleType)
{
    fan_repeat = 1;
    fan_group_size = 2;
    fan_shape = 1;
    fan_blocks = 1;
    constexpr uint32_t fan = CTF_SPREAD | 1 << 10 | CTF_STEPS;
    struct Case {
        const char *text;
        uint32_t delay_start, delay, fade_start, fade; // ms
        uint32_t flags;
    };
    // A spread keeps its smaller time in the start field whichever way it was typed, so 4>0 gives
    // 0 and 4000 with the backwards flag. A single time fills both fields, and a number that is
    // too large stops at 4000000000, which still fits 32 bits.
    const Case cases[] = {
        {"", 0, 0, 0, 0, 0},
        {"Red", 0, 0, 0, 0, 0},
        {"2.5", 0, 0, 2500, 2500, CTF_FADE},
        {"1.00/4.00s", 1000, 1000, 4000, 4000, CTF_FADE | CTF_DELAY},
        {"1/0>4", 1000, 1000, 0, 4000, CTF_FADE | CTF_DELAY | fan},
        {"4>0", 0, 0, 0, 4000, CTF_FADE | CTF_FADE_BACKWARDS | fan},
        {"3.00s>0.50s/2", 500, 3000, 2000, 2000, CTF_FADE | CTF_DELAY | CTF_DELAY_BACKWARDS | fan},
        {"0>4>0", 0, 0, 0, 4000, CTF_FADE | fan | order(2)},
        {"4>0>4", 0, 0, 0, 4000, CTF_FADE | fan | order(3)},
        {"10*", 0, 10000, 0, 0, CTF_FADE | CTF_DELAY | CTF_TOTAL | fan},
        {"10/2*+s", 0, 10000, 2000, 2000, CTF_FADE | CTF_DELAY | CTF_TOTAL | CTF_KEEP_FADE | fan | order(2)},
        {"0>4...", 0, 0, 0, 4000, CTF_FADE | fan | order(11)},
        {"0>4.", 0, 0, 0, 4000, CTF_FADE | fan | order(4)},
        {"99999999999999", 0, 0, 4000000000, 4000000000, CTF_FADE},
    };
    for (const Case &c : cases) {
        CueTimes times;
        cmd_parse_fade_times_into(c.text, &times);
        EXPECT_THAT((std::vector{times.delay_start, times.delay, times.fade_start, times.fade}),
                    ElementsAre(c.delay_start, c.delay, c.fade_start, c.fade))
            << c.text;
        EXPECT_EQ(times.flags, c.flags) << c.text;
        EXPECT_EQ(times.fan_repeat, c.flags & CTF_SPREAD ? 1 : 0) << c.text;
        EXPECT_EQ(times.fan_grouping, c.flags & CTF_SPREAD ? 2 : 0) << c.text;
    }
}

TEST(CueTimes, StoredFlagsKeepTheStepsAtTheTop)
{
    CueTimes times = {};
    times.flags = 0x80340001 | CTF_STEPS;
    const uint32_t stored = cue_times_pack_flags(&times);
    // The steps flag goes to bit 30 and the gap closes: bits 20 and 21 move down to 19 and 20,
    // while 0, 18 and 31 stay. Bit 31 tells the layouts apart.
    EXPECT_EQ(stored, 0xC01C0001u);
    CueTimes read = {};
    cue_times_unpack_flags(&read, stored);
    EXPECT_EQ(read.flags, times.flags);
    cue_times_unpack_flags(&read, 0x401C0001); // of an older program: its own stays
    EXPECT_EQ(read.flags, times.flags);
}

TEST(TypedTimes, FillFromTheRight)
{
    struct Case {
        const char *text;
        int decimal;
        int32_t expected;
    };
    // Fields count from the right as seconds, minutes and hours, so the 9 in the four-part text is
    // dropped. Without the decimal switch the digits after the point are plain hundredths: 0.5
    // gives 5 and not 50.
    const Case cases[] = {
        {"7", 0, 700},
        {"1:02", 0, 6200},
        {"1/00/01.25", 0, 360125},
        {"0.5", 0, 5},
        {"0.5", 1, 50},
        {"0.125", 1, 12},
        {"", 0, 0},
        {"text", 0, 0},
        {"9:1:2:3", 0, 372300},
        {"7200", 0, 720000},
        {"99999999999:0:0", 0, INT32_MAX},
    };
    for (const Case &c : cases)
        EXPECT_EQ(parse_time_hundredths(c.text, c.decimal), c.expected) << c.text;
}

TEST(TypedTimes, TriggerWords)
{
    constexpr uint32_t hour = 360000;
    constexpr uint32_t minute = 6000;
    // The low bits hold the time in hundredths, at most 8639900, well below the flags at the top.
    // Times in brackets are ignored, and fields that are too large are cut to 23, 59 and 59.
    const std::pair<const char *, uint32_t> cases[] = {
        {"18/30/05", 18 * hour + 30 * minute + 500},
        {"*/15/00", 0x80000000 + 15 * minute},
        {"*/*/10", 0xC0000000 + 1000},
        {"S-01/00/00 (17/04/00)", 0x18000000 + hour},
        {"R+00/20/*", 0x34000000 + 20 * minute},
        {"Sunrise (05/12/00)", 0x10000000},
        {"Sunset", 0x18000000},
        {"99/99/99", 23 * hour + 59 * minute + 5900},
    };
    for (const auto &[text, word] : cases)
        EXPECT_EQ(parse_trigger_time(text), word) << text;
}
