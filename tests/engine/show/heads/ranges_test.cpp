/*
 * Builds small fixture profiles in memory, patches one head and checks which range of a channel a
 * value falls into, along with the names, steps, positions and image codes that follow from it.
 * Every test fills in its profile first and then calls patch(), which writes one head_table record
 * per profile channel, so `head + i` is channel i of the profile. Some ranges depend on the level
 * of another channel, so tests change that channel's prog_level or channel_output and ask again.
 * The last test counts heap allocations during such lookups.
 */
#include "engine/show/heads/ranges.h"

#include "engine/show/heads/heads.h"
#include "engine/show/programmer/programmer.h"
#include "tests/support/data_directory.h"
#include "tests/support/fixture.h"

#include <gtest/gtest.h>

// Every sanitizer offers it; its header doesn't come with the compiler.
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void *, size_t),
                                                         void (*)(const volatile void *));

namespace
{

constexpr int head = 101;
constexpr uint32_t none = 0;

// One head, patched at `head`.
class RangesTest : public testing::Test
{
protected:
    // Call it once the profile has all its channels, since the loop runs to the channel_count of
    // that moment. The records point to the profile, so the Fixture must outlive the lookups.
    void patch(const Fixture &fixture)
    {
        engine_set_universes(1);
        prog_memory_init();
        for (int i = 0; i < fixture->channel_count; ++i) {
            HeadRecord &record = head_table[head + i];
            record.personality = fixture;
            record.head_offset = uint16_t(i);
            record.attribute = int32_t(fixture->channels[i].attribute);
            record.element = fixture->channels[i].element;
            record.chan_type = fixture->channels[i].type;
        }
    }

    // No range and a range with an empty name both come back as "".
    static std::string active(int row, int value)
    {
        const PersonRange *range = head_active_range_fresh(row, value, 0);
        return range ? range->name : "";
    }

    DataDirectory data;
};

// The gobos of its wheel shake while the mode channel stands in its upper half.
void add_wheel_with_mode(Fixture &spot)
{
    spot.channel("Gobo", ATTRIB_GOBO1).range("Open", 0, 9);
    // Both ranges cover 10 to 19. The last two numbers name the channel they depend on, here 1,
    // and a level in it: 0 lies in Normal, 128 in Shake.
    spot.linked("Gobo 1", 10, 19, 1, 0).linked("Gobo 1 shake", 10, 19, 1, 128);
    spot.channel("Mode", ATTRIB_MACRO1).range("Normal", 0, 63).range("Shake", 128, 255);
}

} // namespace

TEST_F(RangesTest, LinkedRangesFollowTheOtherChannel)
{
    Fixture spot;
    add_wheel_with_mode(spot);
    patch(spot);

    // Level 100 falls in the gap between Normal and Shake. Then only Open counts as visible, yet
    // value 15 still gets the name of the first linked range.
    static const struct {
        int mode;
        const char *name;
        int visible;
    } cases[] = {{0, "Gobo 1", 2}, {150, "Gobo 1 shake", 2}, {100, "Gobo 1", 1}};
    for (const auto &c : cases) {
        head_table[head + 1].prog_level = uint8_t(c.mode);
        EXPECT_EQ(active(head, 15), c.name) << c.mode;
        EXPECT_EQ(head_range_count(head), c.visible) << c.mode;
        EXPECT_EQ(active(head, 5), "Open") << c.mode;
    }

    // A playback moves the mode channel.
    head_table[head + 1].prog_level = 0;
    // The level sits in the high byte of the output. With prog_level at 0 the answer would be
    // "Gobo 1", so the output must have been used.
    channel_output[head + 1] = 150 << 8;
    EXPECT_EQ(active(head, 15), "Gobo 1 shake");

    // One level per profile channel: 200 for channel 1 lies in Shake. `linked` tells whether the
    // name hung on another channel.
    const uint8_t values[] = {15, 200};
    uint32_t icon;
    int linked;
    EXPECT_STREQ(head_range_name_with_values(head, 15, &icon, values, &linked), "Gobo 1 shake");
    EXPECT_EQ(linked, 1);
    EXPECT_STREQ(head_range_name_with_values(head, 5, &icon, values, &linked), "Open");
    EXPECT_EQ(linked, 0);
    // Asked of the profile alone there is no level for channel 1, so the two ranges at 15 can't be
    // told apart.
    EXPECT_STREQ(pers_range_name_for_value(spot, 0, 15, &icon), "Dep");
}

TEST_F(RangesTest, LinksInACircleEnd)
{
    Fixture spot;
    // A's range depends on channel 1 and B's on channel 0. Following the links must end without a
    // range instead of running on, and C beside them still works.
    spot.channel("A", ATTRIB_GOBO1).linked("A", 0, 255, 1, 1);
    spot.channel("B", ATTRIB_GOBO2).linked("B", 0, 255, 0, 1);
    spot.channel("C", ATTRIB_GOBO3).range("C", 0, 255);
    patch(spot);
    EXPECT_EQ(active(head, 1), "");
    EXPECT_EQ(active(head + 2, 1), "C");
}

TEST_F(RangesTest, CellsShareTheRangesOfTheFirst)
{
    Fixture bar;
    bar.channel("Strobe", ATTRIB_SHUT, CHAN_LTP, 1).range("Open", 0, 10).range("Fast", 11, 255);
    // The second cell has no ranges of its own and takes those of the same attribute in cell 1.
    // Iris has another attribute, so it gets none although it belongs to cell 1.
    bar.channel("Strobe", ATTRIB_SHUT, CHAN_LTP, 2);
    bar.channel("Iris", ATTRIB_IRIS, CHAN_LTP, 1);
    patch(bar);
    EXPECT_EQ(active(head + 1, 20), "Fast");
    EXPECT_EQ(head_range_index_of_value(head + 1, 20), 1);
    EXPECT_EQ(active(head + 2, 20), "");
}

TEST_F(RangesTest, KeysStepThroughRangesAndLevels)
{
    Fixture spot;
    spot.channel("Wheel", ATTRIB_COL1).range("Open", 0, 9).range("Red", 10, 20).range("Blue", 21, 31);
    spot.channel("Macro", ATTRIB_MACRO1);
    spot.channel("Fine", ATTRIB_MACRO2, CHAN_LTP | CHAN_SLOW_ENC);
    patch(spot);
    // With ranges, a step lands in the middle of the neighbour and wraps: Open gives (0 + 9) / 2 =
    // 4, Red 15, Blue 26. From 200, which is in no range, the steps lead to the first or last one.
    // Channel 1 has no ranges and cycles 0, 255, 128; channel 2 has CHAN_SLOW_ENC and moves by
    // one.
    static const struct {
        int channel, value, next, previous;
    } cases[] = {{0, 5, 15, 26},   {0, 25, 4, 15}, {0, 200, 4, 26},  {1, 0, 255, 128}, {1, 255, 128, 0},
                 {1, 128, 0, 255}, {2, 7, 8, 6},   {2, 255, 0, 254}, {2, 0, 1, 255}};
    for (const auto &c : cases) {
        EXPECT_EQ(head_next_range_value(head + c.channel, c.value), c.next) << c.channel << " " << c.value;
        EXPECT_EQ(head_prev_range_value(head + c.channel, c.value), c.previous)
            << c.channel << " " << c.value;
    }
    EXPECT_EQ(pers_next_range_value(spot, 0, 25), 26); // stays in the last one

    // A channel without ranges is divided into percent steps, from index 0 for 0% to 20 for 100%.
    // An index beyond them gives a range with an empty name, not null.
    EXPECT_STREQ(head_channel_range(head + 1, 0, nullptr)->name, "0%");
    EXPECT_EQ(head_channel_range(head + 1, 1, nullptr)->high, 19);
    EXPECT_EQ(head_channel_range(head + 1, 13, nullptr)->low, 166);
    EXPECT_STREQ(head_channel_range(head + 1, 20, nullptr)->name, "100%");
    EXPECT_STREQ(head_channel_range(head + 1, 21, nullptr)->name, "");
    // Starts at 1 so that the 0 must have been written by the call. The wheel's ranges have
    // indexes 0 to 2.
    int visible = 1;
    EXPECT_STREQ(head_channel_range(head, 3, &visible)->name, "");
    EXPECT_EQ(visible, 0);
}

TEST_F(RangesTest, LevelsScaleIntoTypedRanges)
{
    Fixture spot;
    spot.channel("Rotate", ATTRIB_SPEED1).range("Stop", 0, 9, 0x1000).range("CW", 10, 20, 0x2000);
    patch(spot);
    // 32768 is half of 65536, so the result is halfway from 10 to 20 in 16 bits: 15 * 256 = 3840.
    // Larger fractions stop at the upper end, and a type the channel lacks returns the 77 passed
    // in.
    EXPECT_EQ(range_scale_level(head, 77, 0x2000, 32768), 3840);
    EXPECT_EQ(range_scale_level(head, 77, 0x2000, 0xFFFFFFFF), 20 * 256);
    EXPECT_EQ(range_scale_level(head, 77, 0x3000, 32768), 77);
    uint32_t fraction;
    // The way back: (15 - 10) / (20 - 10) is one half, 32768. The last value of the range counts
    // as the full 65536.
    EXPECT_EQ(head_range_position(head, 15, &fraction), 0x2000u);
    EXPECT_EQ(fraction, 32768u);
    EXPECT_EQ(head_range_position(head, 20, &fraction), 0x2000u);
    EXPECT_EQ(fraction, 65536u);
    EXPECT_EQ(head_range_position(head, 99, &fraction), 0u);
}

TEST_F(RangesTest, BitmapHeadsNameTheirImageByCode)
{
    Fixture bitmap("Generic", "Bitmap");
    bitmap.channel("Image", ATTRIB_GOBO1).channel("Bank", ATTRIB_GOBO2).range("Bank", 0, 255);
    patch(bitmap);
    static const struct {
        int bank, value;
        uint32_t code;
    } cases[] = {{0, 5, uint32_t(-49147)},
                 {1, 5, uint32_t(-32763)},
                 {64, 5, uint32_t(-31739)},
                 {1, 0, none},
                 {9, 5, none},
                 {8, 5, uint32_t(-30971)},
                 {130, 5, 0x2000005}};
    for (const auto &c : cases) {
        head_table[head + 1].prog_level = uint8_t(c.bank);
        // Starts at a value that no case expects, so a call that leaves it alone fails.
        uint32_t icon = 99;
        EXPECT_STREQ(head_channel_value_text(head, c.value, &icon, 0), "");
        EXPECT_EQ(icon, c.code) << c.bank;
    }
}

// Global because the hook is a plain function pointer, whose lambda can't capture anything.
static int allocations;

TEST_F(RangesTest, FindingARangeAllocatesNothing)
{
    Fixture spot;
    add_wheel_with_mode(spot);
    patch(spot);
    uint32_t icon;
    // Run once before counting, so that anything set up on the first call is left out.
    head_channel_value_text(head, 15, &icon, 0);
    __sanitizer_install_malloc_and_free_hooks([](const volatile void *, size_t) { ++allocations; },
                                              [](const volatile void *) {});
    const int before = allocations;
    const PersonRange *range = pers_range_for_value(spot, 0, 15);
    const PersonRange *active = head_active_range_fresh(head, 15, 0);
    const char *name = head_channel_value_text(head, 15, &icon, 0);
    // Read before the checks, whose own allocations would otherwise be counted.
    const int after = allocations;
    EXPECT_EQ(after, before);
    EXPECT_TRUE(range && active && *name);
    delete new int; // the hook does count
    EXPECT_GT(allocations, after);
}
