/*
 * Checks the conversion between channel levels and colours for several kinds of fixtures:
 * emitters, filters, hue and saturation, CIE x and y, colour temperature and wheels. Most tests
 * describe a Fixture by letters, build makes solvers and from them the controllers, indexed by
 * element, and Levels holds the output that colourFromLevels reads and levelsFromColour writes.
 * Colours are x, y and a level Y from 0 to 1. Ranges belong to the channel added last, so tests
 * that add more channels first set the channel of a range by hand.
 */
#include "engine/personality/controllers/colour_controller.h"

#include <atomic>
#include <cmath>

#include <gmock/gmock.h>

#include "engine/personality/controllers/direct_controllers.h"
#include "engine/personality/controllers/emitter_controllers.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/show/heads/queries.h"
#include "tests/engine/personality/controllers/levels.h"
#include "tests/support/fixture.h"
#include "tests/support/log_capture.h"
#include "tests/support/solvers.h"

using testing::ElementsAre;

namespace
{

// A base other than 0 shows when a controller forgets to add the first channel of the head.
constexpr int BASE = 10;

// The cache outlives the calls, so controllers from separate calls can share a colour space. count
// is the least number of controllers: a higher element in the channel list makes the result
// longer, and controller 0 is for the channels without an element.
std::vector<ColourControllerPtr> build(const Personality &personality, unsigned count = 1)
{
    static RgbSpaceCache spaces;
    return colour_controller_create(personality, count, build_solvers(personality), spaces);
}

// "R", "G", "B", "A", "W" and "U" are emitters; "C", "M", "Y" filters; "T" and "t" temperature and tint; "1"
// and "2" wheels; "H", "S" and "x", "y" say what they are. A "+" makes the last one a 16-bit channel.
void add_channels(Fixture &fixture, const char *letters)
{
    static const std::map<char, std::pair<const char *, uint32_t>> kinds = {
        {'R', {"Red", 16}},    {'G', {"Green", 17}}, {'B', {"Blue", 18}},       {'A', {"Amber", 27}},
        {'W', {"White", 19}},  {'U', {"UV", 60}},    {'C', {"Cyan", 16}},       {'M', {"Magenta", 17}},
        {'Y', {"Yellow", 18}}, {'T', {"CTC", 24}},   {'t', {"Tint", 25}},       {'1', {"Wheel 1", 6}},
        {'2', {"Wheel 2", 7}}, {'H', {"Hue", 16}},   {'S', {"Saturation", 17}}, {'x', {"CIE x", 16}},
        {'y', {"CIE y", 17}},
    };
    // "R+" adds Red and then Fine with the same attribute, 16. The positions are noted here so
    // that the type can be changed when the list is complete.
    std::vector<int> fine;
    uint32_t attribute = 0;
    for (; *letters; ++letters) {
        if (*letters == '+') {
            fine.push_back(fixture->channel_count);
            fixture.channel("Fine", attribute);
        } else {
            const auto &[name, number] = kinds.at(*letters);
            attribute = number;
            fixture.channel(name, attribute);
        }
    }
    for (int channel : fine)
        fixture->channels[channel].type |= CHAN_16LO;
}

// The values named HEAD_OPTIONS2 go into the field options2 and the others into options; the
// tables below have a column for each.
constexpr uint32_t RGB = HEAD_OPTIONS_RGB, AMBER = HEAD_OPTIONS_AMBER, WHITE = HEAD_OPTIONS_WHITE,
                   HSI = HEAD_OPTIONS_HSI, LIME = HEAD_OPTIONS2_UVLIME, XY = HEAD_OPTIONS2_CIE_XY,
                   CTC = HEAD_OPTIONS2_CTC;

// Swaps red and blue, as builtin_colour_id takes blue in the high byte: 0xFF0000 is passed on as
// 0x0000FF.
uint32_t icon(uint32_t rgb)
{
    return builtin_colour_id((rgb & 0xFF) << 16 | (rgb & 0xFF00) | rgb >> 16);
}

} // namespace

TEST(ColourControllers, KnownLevelsMakeKnownColours)
{
    const XyPair k2700 = colour_planck_xy(2700), k6500 = colour_planck_xy(6500);
    // Without light there is no chromaticity to compute, so the controllers are expected to give
    // this fixed point with Y 0.
    const float dark = 5.0f / 14;
    // For emitters Y is the strongest level, not the brightness: blue at 51 gives 51 / 255 = 0.2,
    // and red with green at full gives 1. In the 16-bit case 128 stands in the fine byte of green,
    // hence 128 / 65535. Hue 85 is a third of 255, or 120 degrees, which is green. CIE levels span
    // 0 to 0.8, so 128 / 255 * 0.8 is 0.4016 and 102 gives 0.32. A tint of 128 is neutral.
    const struct {
        const char *channels;
        uint32_t options, options2;
        std::vector<uint8_t> levels;
        XyYColour colour;
    } cases[] = {
        {"RGB", RGB, 0, {255, 0, 0}, {0.64f, 0.33f, 1}},
        {"RGB", RGB, 0, {255, 255, 0}, {0.41890f, 0.50558f, 1}},
        {"RGB", RGB, 0, {0, 0, 51}, {0.15f, 0.06f, 0.2f}},
        {"RGB", RGB, 0, {0, 0, 0}, {dark, dark, 0}},
        {"R+G+B+", RGB, 0, {0, 0, 0, 128, 0, 0}, {0.30f, 0.60f, 128 / 65535.0f}},
        {"RGBW", RGB | WHITE, 0, {0, 0, 0, 255}, {0.3127f, 0.3290f, 1}},
        {"RGBAW", RGB | WHITE | AMBER, 0, {0, 0, 0, 255, 0}, {0.48f, 0.4597f, 1}},
        {"RGBAWU", RGB | WHITE | AMBER, LIME, {0, 0, 0, 0, 0, 255}, {0.2534f, 0.117f, 1}},
        {"CMY", 0, 0, {0, 0, 0}, {0.31385f, 0.33151f, 1}},
        {"CMY", 0, 0, {0, 255, 255}, {0.64f, 0.33f, 1}},
        {"CMY", 0, 0, {255, 255, 255}, {dark, dark, 0}},
        {"HS", HSI, 0, {0, 255}, {0.64f, 0.33f, 1}},
        {"HS", HSI, 0, {85, 255}, {0.30f, 0.60f, 1}},
        {"HS", HSI, 0, {85, 0}, {0.31385f, 0.33151f, 1}},
        {"xy", 0, XY, {128, 102}, {0.4016f, 0.32f, 1}},
        {"T", 0, CTC, {0}, {k2700.x, k2700.y, 1}},
        {"Tt", 0, CTC, {255, 128}, {k6500.x, k6500.y, 1}},
    };
    for (const auto &c : cases) {
        Fixture fixture;
        fixture->options = c.options;
        fixture->options2 = c.options2;
        add_channels(fixture, c.channels);
        if (c.channels[0] == 'T')
            fixture.range("2700 - 6500K", 0, 255);
        // In "Tt" the range was added behind the tint channel and would belong to it, so it is
        // moved to the temperature.
        for (PersonRange *r = fixture->ranges; r < fixture->ranges + fixture->range_count; ++r)
            r->channel = 0;
        Levels levels;
        std::copy(c.levels.begin(), c.levels.end(), levels.value.begin() + BASE);
        const ColourControllerPtr controller = build(*fixture)[0];
        ASSERT_TRUE(controller);
        const XyYColour colour = controller->colourFromLevels(levels, BASE);
        SCOPED_TRACE(std::string(c.channels) + testing::PrintToString(c.levels));
        EXPECT_NEAR(colour.x, c.colour.x, 5e-4);
        EXPECT_NEAR(colour.y, c.colour.y, 5e-4);
        EXPECT_FLOAT_EQ(colour.Y, c.colour.Y);
    }
}

TEST(ColourControllers, AColourComesBackFromItsLevels)
{
    // The tolerance follows the size of a step: 1 / 255 is about 0.0039 for 8 bits, and CIE
    // channels of 16 bits have steps of 0.8 / 65535, about 0.000012.
    const struct {
        const char *channels;
        uint32_t options, options2;
        double tolerance;
    } cases[] = {
        {"R+G+B+", RGB, 0, 2e-4},
        {"RGB", RGB, 0, 4e-3},
        {"R+G+B+W+", RGB | WHITE, 0, 2e-4},
        {"RGBAW", RGB | WHITE | AMBER, 0, 4e-3},
        {"R+G+B+A+W+U+", RGB | WHITE | AMBER, LIME, 2e-4},
        {"CMY", 0, 0, 4e-3},
        {"C+M+Y+", 0, 0, 2e-4},
        {"H+S+", HSI, 0, 2e-4},
        {"x+y+", 0, XY, 2e-5},
    };
    const XyPair colours[] = {
        {0.3127f, 0.3290f}, {0.55f, 0.35f}, {0.30f, 0.55f}, {0.18f, 0.12f}, {0.43f, 0.41f}};
    for (const auto &c : cases) {
        Fixture fixture;
        fixture->options = c.options;
        fixture->options2 = c.options2;
        add_channels(fixture, c.channels);
        const ColourControllerPtr controller = build(*fixture)[0];
        ASSERT_TRUE(controller);
        for (XyPair xy : colours)
            for (float mix : {0.0f, 0.5f, 1.0f}) {
                Levels levels;
                controller->levelsFromColour({xy.x, xy.y, 1}, levels, BASE, mix);
                // A controller has to write its whole channel list, fine bytes and unused emitters
                // included, or old levels would mix into the colour.
                EXPECT_EQ(levels.written.size(), fixture->channel_count);
                const XyYColour back = controller->colourFromLevels(levels, BASE);
                const double steps = mix == 0.5f ? 1 : 3; // dimmer emitters have fewer steps
                EXPECT_NEAR(back.x, xy.x, c.tolerance * steps) << c.channels << " " << xy.x << " " << mix;
                EXPECT_NEAR(back.y, xy.y, c.tolerance * steps) << c.channels << " " << xy.x << " " << mix;
            }
    }
}

TEST(ColourControllers, TheLevelDimsAndColoursOutsideMoveToTheEdge)
{
    Fixture fixture;
    fixture->options = RGB;
    add_channels(fixture, "RGB+");
    const ColourControllerPtr controller = build(*fixture)[0];
    Levels levels;
    controller->levelsFromColour({0.15f, 0.06f, 0.5f}, levels, BASE, 0.5f);
    // Half of 65535 rounds to 32768, which is 128 in the coarse byte and 0 in the fine one.
    EXPECT_THAT(std::vector(&levels.value[BASE], &levels.value[BASE + 4]), ElementsAre(0, 0, 128, 0));
    controller->levelsFromColour({0.75f, 0.25f, 1}, levels, BASE, 0.5f);
    EXPECT_THAT(std::vector(&levels.value[BASE], &levels.value[BASE + 4]), ElementsAre(255, 0, 0, 0));
}

TEST(ColourControllers, ChannelsThatAreNotAvailable)
{
    // One missing channel is enough to give up. In "x+y" it is the fine byte of x.
    const struct {
        const char *channels;
        uint32_t options, options2;
        int missing;
    } cases[] = {{"RGB", RGB, 0, 1}, {"CMY", 0, 0, 2}, {"HS", HSI, 0, 1}, {"x+y", 0, XY, 1}};
    for (const auto &c : cases) {
        Fixture fixture;
        fixture->options = c.options;
        fixture->options2 = c.options2;
        add_channels(fixture, c.channels);
        Levels levels;
        levels.value.fill(100);
        levels.missing = {BASE + c.missing};
        const XyYColour colour = build(*fixture)[0]->colourFromLevels(levels, BASE);
        EXPECT_THAT(std::vector({colour.x, colour.y, colour.Y}), ElementsAre(0, 0, 1)) << c.channels;
    }
}

// The sanitizers have it, but GCC brings no header along.
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*onMalloc)(const volatile void *, size_t),
                                                         void (*onFree)(const volatile void *));

// Hooks are called from whichever thread allocates, so the counter is atomic. They are plain
// functions that cannot capture, so it lives outside the test.
static std::atomic<int> allocations;

// It happens for every head in every frame.
TEST(ColourControllers, ReadingAllocatesNothing)
{
    const struct {
        const char *channels;
        uint32_t options, options2;
    } cases[] = {{"RGBW", RGB | WHITE, 0}, {"CMY", 0, 0}, {"HS", HSI, 0}, {"xy", 0, XY},
                 {"Tt", 0, CTC},           {"1", 0, 0}};
    __sanitizer_install_malloc_and_free_hooks([](const volatile void *, size_t) { ++allocations; },
                                              [](const volatile void *) {});
    for (const auto &c : cases) {
        Fixture fixture;
        fixture->options = c.options;
        fixture->options2 = c.options2;
        add_channels(fixture, c.channels);
        fixture.range("Red", 0, 255, 0, icon(0xFF0000));
        const ColourControllerPtr controller = build(*fixture)[0];
        ASSERT_TRUE(controller);
        Levels levels;
        controller->colourFromLevels(levels, BASE); // makes what is made only once
        const int before = allocations;
        // Proves that the hook counts at all; if it did not, the comparison below would hold for
        // any controller.
        EXPECT_GT(before, 0);
        controller->colourFromLevels(levels, BASE);
        EXPECT_EQ(allocations, before) << c.channels;
    }
}

// The solver leaves out the second of two emitters of one colour.
TEST(ColourControllers, AnEmitterThatRepeatsAnotherStaysOff)
{
    LogCapture log;
    Fixture fixture;
    fixture->options = RGB | WHITE | AMBER;
    add_channels(fixture, "RGBWA");
    ASSERT_TRUE(pers_emitter_resize(fixture, 2));
    // The attributes are crossed: 17 is green, the second channel, and 16 is red, the first. Green
    // is the one that stays off although its emitter is listed first, so the order of the channels
    // decides. Two emitters for five colour channels also cause the message checked at the end.
    fixture->emitters[0] = {"", 17, 0.64f, 0.33f, 30};
    fixture->emitters[1] = {"", 16, 0.64f, 0.33f, 30};
    const ColourControllerPtr controller = build(*fixture)[0];
    Levels levels;
    levels.value.fill(77);
    controller->levelsFromColour({0.3127f, 0.3290f, 1}, levels, BASE, 0.5f);
    EXPECT_EQ(levels.value[BASE + 1], 0);
    EXPECT_NEAR(controller->colourFromLevels(levels, BASE).x, 0.3127f, 4e-3);
    EXPECT_EQ(log.lines(),
              QStringList("Personality Error: The number of colour mixing attributes does not match "
                          "the emitter count."));
}

// Emitters that differ in the last bit have one key, so the second fixture gets the solver of the first.
TEST(ColourControllers, ASolverServesEmittersThatAgreeToSixDigits)
{
    Fixture fixture;
    fixture->options = RGB;
    add_channels(fixture, "RGB");
    ASSERT_TRUE(pers_emitter_resize(fixture, 1));
    fixture->emitters[0] = {"", 16, 0.64f, 0.33f, 21};
    const SolverMap solvers = build_solvers(*fixture);
    // The solvers are built by now, so x differs from the value they were made for by the smallest
    // step a float can take. A lookup that compared exact values would find nothing.
    fixture->emitters[0].x = std::nextafter(0.64f, 1.0f);
    RgbSpaceCache spaces;
    const ColourControllerPtr controller = colour_controller_create(*fixture, 1, solvers, spaces)[0];
    Levels levels;
    controller->levelsFromColour({0.64f, 0.33f, 1}, levels, BASE, 0.5f);
    EXPECT_THAT(std::vector(&levels.value[BASE], &levels.value[BASE + 3]), ElementsAre(255, 0, 0));
}

TEST(ColourControllers, WhatAPickerNeeds)
{
    Fixture fixture;
    fixture->options = RGB | WHITE | HEAD_OPTIONS_DUP;
    // Element 1 has channels 0 to 2, element 2 has 3 to 5 and element 256 has 6 to 8. The highest
    // element sets the size: 0 to 256 makes 257 places, and element 0, which has no channels,
    // stays null.
    for (uint16_t element : {1, 2, 256})
        for (uint32_t attribute : {16, 17, 18})
            fixture.channel("Colour", attribute, CHAN_LTP, element);
    fixture.channel("White", 19, CHAN_LTP, 3);
    const std::vector<ColourControllerPtr> controllers = build(*fixture, 0);
    ASSERT_EQ(controllers.size(), 257u);
    EXPECT_FALSE(controllers[0]);
    const ColourController &one = *controllers[1], &two = *controllers[2], &white = *controllers[3];
    EXPECT_THAT(two.channels, ElementsAre(3, 4, 5));
    EXPECT_EQ(one.gamut.outline.size(), 31u);
    EXPECT_EQ(one.gamut.corners.size(), 3u);
    EXPECT_EQ(one.gamut.hash, two.gamut.hash);
    EXPECT_NE(one.gamut.hash, white.gamut.hash);
    EXPECT_EQ(GamutOutline().hash, UINT64_MAX);
    EXPECT_EQ(one.rgbSpace, two.rgbSpace) << "shared";
    EXPECT_EQ(white.rgbSpace, rgbspace_default()) << "one emitter has no primaries";
    // The hash of a controller covers more than its gamut, as elements 1 and 2 agree in the gamut
    // hash and differ here. It must come out the same for a second build and for a clone.
    EXPECT_NE(one.hash, two.hash);
    EXPECT_NE(one.hash, controllers[256]->hash);
    EXPECT_EQ(two.hash, build(*fixture)[2]->hash);
    EXPECT_EQ(two.clone()->hash, two.hash);
    EXPECT_FALSE(one.isAccurate());
}

TEST(ColourControllers, ElementsThatLackSomethingAreReported)
{
    LogCapture log;
    Fixture fixture;
    fixture->options = RGB;
    add_channels(fixture, "RGB");
    RgbSpaceCache spaces;
    // The solver map is empty, so element 0 has channels but no solver and is reported. Element 1
    // has no channels and stays null without a message.
    EXPECT_THAT(colour_controller_create(*fixture, 2, {}, spaces), ElementsAre(nullptr, nullptr));
    EXPECT_EQ(log.lines(), QStringList("Personality Error in Acme_Spot, element 0: Failed to create Colour "
                                       "Controller for element."));
}

// ---- Channels that name the colour -----------------------------------------------------------------------

TEST(CtcController, TemperaturesFromTheNamesOfRanges)
{
    // Levels between the ends are interpolated: 51 / 255 of the way from 2700 to 6500 is 3460, and
    // 15 lies halfway from 10000 to 2800, at 6400. When no name has a number, 2700 to 6500 is
    // assumed. In the last case the levels without a temperature, 0, 25 and 255, get the lowest
    // one named, 2800. The range of the single level 30 has no width to divide by and gives its
    // first value.
    const struct {
        std::vector<std::tuple<const char *, int, int>> ranges;
        std::map<int, float> kelvin;
    } cases[] = {
        {{{"2700 - 6500K", 0, 255}}, {{0, 2700}, {51, 3460}, {255, 6500}}},
        {{{"2700K-6500K", 0, 255}}, {{0, 2700}, {51, 3460}, {255, 6500}}},
        {{{"Warm to cold", 0, 255}}, {{0, 2700}, {255, 6500}}},
        {{{"3200K", 0, 127}, {"5600K", 128, 255}}, {{0, 3200}, {127, 3200}, {128, 5600}}},
        {{{"Off", 0, 9}, {"10000>2800", 10, 20}, {"5600-3200", 30, 30}},
         {{0, 2800}, {10, 10000}, {15, 6400}, {25, 2800}, {30, 5600}, {255, 2800}}},
    };
    for (const auto &c : cases) {
        Fixture fixture;
        fixture->options2 = CTC;
        add_channels(fixture, "T");
        for (const auto &[name, low, high] : c.ranges)
            fixture.range(name, low, high);
        const auto controller = std::dynamic_pointer_cast<const CtcController>(build(*fixture)[0]);
        ASSERT_TRUE(controller);
        for (const auto &[dmx, kelvin] : c.kelvin)
            EXPECT_FLOAT_EQ(controller->kelvin[size_t(dmx)], kelvin) << dmx;
    }
}

TEST(CtcController, WritesTheNearestTemperatureAndTheTint)
{
    for (const char *channels : {"T+", "Tt"}) {
        Fixture fixture;
        fixture->options2 = CTC;
        add_channels(fixture, channels);
        fixture.range("2700K", 0, 9).range("4000K", 10, 20).range("6500K", 21, 255);
        for (int i = 0; i < fixture->range_count; ++i)
            fixture->ranges[i].channel = 0;
        const ColourControllerPtr controller = build(*fixture)[0];
        ASSERT_TRUE(controller);
        Levels levels;
        // The first value is 1 - mired / 600, and 4100 K is 1000000 / 4100, about 244 mired, which
        // gives 0.59. The nearest range is 4000K.
        controller->levelsFromColour(colour_cct_to_xyY({float(1 - 1e6 / 4100 / 600), 0.7f, 1}), levels, BASE,
                                     0.5f);
        EXPECT_EQ(levels.value[BASE], 20) << "the last of equal ones";
        // The fine byte repeats the coarse level 20, while the tint is 0.7 * 255, about 179.
        EXPECT_NEAR(levels.value[BASE + 1], channels[1] == '+' ? 20 : 179, 1);

        const GamutOutline &gamut = controller->gamut;
        ASSERT_EQ(gamut.outline.size(), 126u);
        ASSERT_EQ(gamut.corners.size(), 2u);
        const XyPair cold = colour_planck_xy(2700), warm = colour_planck_xy(6500);
        EXPECT_NEAR(gamut.corners[0].x, cold.x, 1e-4);
        EXPECT_NEAR(gamut.corners[1].x, warm.x, 1e-4);
        const double height = gamut.outline[20].y - gamut.outline[0].y;
        // A tint channel widens the gamut to an area; without one it stays a narrow band along the
        // temperatures.
        EXPECT_EQ(height > 0.05, channels[1] == 't') << height;
    }
}

TEST(CtcController, AColourFarFromWhiteGetsTheNearestWhite)
{
    // A temperature of -1 is not checked. Red ends at the warm end, level 0, and blue at the cold
    // end, 255, both with a tint near the neutral 128; green and magenta are approached by the
    // tint, at its opposite ends.
    const struct {
        const char *name;
        XyPair colour;
        int temperature, low_tint, high_tint;
    } cases[] = {{"red", {0.64f, 0.33f}, 0, 120, 135},
                 {"green", {0.30f, 0.60f}, -1, 255, 255},
                 {"blue", {0.15f, 0.06f}, 255, 120, 135},
                 {"magenta", {0.32f, 0.154f}, -1, 0, 10}};
    for (const char *channels : {"T", "Tt"})
        for (const auto &c : cases) {
            Fixture fixture;
            fixture->options2 = CTC;
            add_channels(fixture, channels);
            fixture.range("2700-6500K", 0, 255);
            fixture->ranges[0].channel = 0;
            const ColourControllerPtr controller = build(*fixture)[0];
            Levels levels;
            controller->levelsFromColour({c.colour.x, c.colour.y, 1}, levels, BASE, 0.5f);
            SCOPED_TRACE(std::string(channels) + " " + c.name);
            if (c.temperature >= 0) {
                EXPECT_EQ(levels.value[BASE], c.temperature);
            }
            if (channels[1]) {
                EXPECT_GE(levels.value[BASE + 1], c.low_tint);
                EXPECT_LE(levels.value[BASE + 1], c.high_tint);
            }
        }
}

TEST(ColourWheelController, AColourOnOneWheelOpensTheOther)
{
    Fixture fixture;
    for (const char *wheel : {"1", "2"}) {
        add_channels(fixture, wheel);
        fixture.range("Open", 0, 9, 0, icon(0xFFFFFF))
            .range(wheel[0] == '1' ? "Red" : "Cyan", 10, 19, 0, icon(wheel[0] == '1' ? 0xFF0000 : 0x00FFFF))
            .range("Spin", 190, 255, RANGE_TYPE_COL_CW_FS);
    }
    const ColourControllerPtr controller = build(*fixture)[0];
    // Levels are the low ends of slots: 10 is the colour and 0 is open. White needs both wheels
    // open, and the 77 left from before must be gone from both.
    for (const auto &[colour, first, second] : {std::tuple(XyPair{0.2247f, 0.3287f}, 0, 10),
                                                {XyPair{0.64f, 0.33f}, 10, 0},
                                                {XyPair{0.3127f, 0.3290f}, 0, 0}}) {
        Levels levels;
        levels.value.fill(77);
        controller->levelsFromColour({colour.x, colour.y, 1}, levels, BASE, 0.5f);
        EXPECT_THAT(std::vector(&levels.value[BASE], &levels.value[BASE + 2]), ElementsAre(first, second));
    }
}

TEST(ColourWheelController, SlotsOfTwoWheels)
{
    Fixture fixture;
    add_channels(fixture, "1");
    fixture.range("Open", 0, 9)
        .range("Red", 10, 19, 0, icon(0xFF0000))
        .range("Blue", 20, 29, 0, icon(0x0000FF));
    add_channels(fixture, "2+");
    fixture.range("Fine", 0, 255);
    // The range was added behind the fine channel and is moved to the coarse one. Wheel 2 is then
    // green from 100 up and has nothing below, so it has no open slot.
    fixture->ranges[3].channel = 1;
    fixture->ranges[3].low = 100;
    fixture->ranges[3].icon = icon(0x00FF00);
    const ColourControllerPtr controller = build(*fixture)[0];
    ASSERT_TRUE(controller);

    Levels levels;
    const auto read = [&](int first, int second) {
        levels.value[BASE] = uint8_t(first);
        levels.value[BASE + 1] = levels.value[BASE + 2] = uint8_t(second);
        return controller->colourFromLevels(levels, BASE);
    };
    const XyYColour open = read(9, 0);
    EXPECT_NEAR(open.x, 0.3127, 1e-3);
    EXPECT_NEAR(read(10, 0).x, 0.64, 1e-3);
    EXPECT_NEAR(read(19, 99).x, 0.64, 1e-3);
    EXPECT_NEAR(read(29, 0).y, 0.06, 1e-3);
    // Level 30 is behind the last slot and reads as open, like the range without an icon.
    EXPECT_NEAR(read(30, 0).x, open.x, 1e-6);
    EXPECT_NEAR(read(0, 100).y, 0.60, 1e-3);

    // The other wheel opens, unless it has no open slot.
    read(29, 200);
    controller->levelsFromColour({0.6f, 0.3f, 1}, levels, BASE, 0.5f);
    EXPECT_THAT(std::vector(&levels.value[BASE], &levels.value[BASE + 3]), ElementsAre(10, 200, 200));
    // Green is found on wheel 2, so wheel 1 opens at 0 and both bytes of wheel 2 take the low end,
    // 100.
    controller->levelsFromColour({0.3f, 0.5f, 1}, levels, BASE, 0.5f);
    EXPECT_THAT(std::vector(&levels.value[BASE], &levels.value[BASE + 3]), ElementsAre(0, 100, 100));
}

TEST(ColourWheelController, APlaceWithoutColourIsNotTakenForBlue)
{
    Fixture fixture;
    add_channels(fixture, "1");
    fixture.range("Red", 0, 9, 0, icon(0xFF0000))
        .range("Cyan", 10, 19, 0, icon(0x00FFFF))
        .range("Spin", 20, 255);
    Levels levels;
    // Spin has no colour. If it counted as x 0, y 0, it would lie 0.16 from blue and win over
    // cyan, which is 0.28 away.
    build(*fixture)[0]->levelsFromColour({0.15f, 0.06f, 1}, levels, BASE, 0.5f);
    EXPECT_EQ(levels.value[BASE], 10);
}
