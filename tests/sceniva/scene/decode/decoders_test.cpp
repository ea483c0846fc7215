/*
 * Turns small fixtures, described channel by channel, into decoder sets and compares the light
 * that given bytes produce. All tests but the one that moves channels go through decode(), which
 * builds the sets, runs the first element's and returns the ElementState, beginning with the state
 * it was given. A field that no decoder touches therefore shows its starting value, and several
 * tests rely on that to see that something was left alone. The test that moves channels takes the
 * body's set and runs its decoders one by one.
 */
#include "sceniva/scene/decode/decoder_set.h"

#include <gtest/gtest.h>

#include "sceniva/scene/decode/attribute_decoder.h"
#include "sceniva/scene/fixture/fixture_template_spec.h"
#include "tests/support/fixture.h"
#include "tests/support/patch.h"

namespace
{

constexpr uint32_t THREE_FACETS = 0x32000003, STARS = 0x11000002;

// Adds a 16-bit channel. The marks come last: a coarse channel alone would lose them.
void wide_channel(Fixture &f, uint32_t attribute)
{
    f.channel("Coarse", attribute).channel("Fine", attribute);
    // Only the last two channels, those just added, are marked, so f may have others already.
    f->channels[f->channel_count - 2].type |= CHAN_16BIT;
    f->channels[f->channel_count - 1].type |= CHAN_16LO;
}

// What the fixture's bytes make of its light.
ElementState decode(const Personality *person, const std::vector<uint8_t> &dmx, ElementState state = {})
{
    FixtureTemplateSpec spec;
    std::vector<DecoderSet> sets;
    buildDecoderSets(*person, spec, sets);
    // The decoder gets a bare pointer, so a test must give at least as many bytes as the set
    // reads.
    EXPECT_LE(sets[1].byteCount, dmx.size());
    sets[1].decode(dmx.data(), state);
    return state;
}

} // namespace

TEST(Decoders, ReadWholeChannels)
{
    EmptyPatch patch;
    Fixture f;
    wide_channel(f, ATTRIB_INTENSITY);
    f.channel("Iris", ATTRIB_IRIS, CHAN_INV).channel("Frost", ATTRIB_FROST1).channel("Zoom", ATTRIB_ZOOM);
    f.channel("Second dimmer", ATTRIB_INTENSITY);
    f->zoom_min = 10;
    f->zoom_max = 50;
    // 0x80 and 0 join to 32768; the inverted iris gives (255 - 51) / 255 = 0.8; zoom at 255 ends
    // at zoom_max. The second dimmer's 0 doesn't undo the first, and without a shutter channel the
    // light stays open.
    const ElementState state = decode(f, {0x80, 0, 51, 255, 255, 0});
    EXPECT_FLOAT_EQ(state.intensity, 32768 / 65535.0f);
    EXPECT_FLOAT_EQ(state.iris, 0.8f);
    EXPECT_EQ(state.frost, 1);
    EXPECT_EQ(state.beamAngle, 50);
    EXPECT_TRUE(state.shutterOpen);
}

TEST(Decoders, ReadHalfOfAWideChannel)
{
    EmptyPatch patch;
    // The bytes are 128 for the focus and 51 for the half. A coarse half stands alone as 51 / 255
    // = 0.2. A fine half takes the byte before it as the coarse one, though that is the focus: 128
    // * 256 + 51 = 32819 of 65535, about 0.5. A lone fine half of an iris is left out, so the iris
    // stays at 1.
    const struct {
        uint32_t attribute, half;
        float ElementState::*field;
        float value;
    } cases[] = {
        {ATTRIB_FROST1, CHAN_16BIT, &ElementState::frost, 0.2f},
        {ATTRIB_FROST1, CHAN_16LO, &ElementState::frost, (128 * 256 + 51) / 65535.0f},
        {ATTRIB_ZOOM, CHAN_16LO, &ElementState::beamAngle, 20 + 20 * (128 * 256 + 51) / 65535.0f},
        {ATTRIB_IRIS, CHAN_16BIT, &ElementState::iris, 0.2f},
        {ATTRIB_IRIS, CHAN_16LO, &ElementState::iris, 1},
    };
    for (const auto &c : cases) {
        Fixture f;
        f.channel("Focus", ATTRIB_FOCUS).channel("Half", c.attribute);
        f->channels[1].type |= c.half;
        EXPECT_FLOAT_EQ(decode(f, {128, 51}).*c.field, c.value) << &c - cases;
    }

    Fixture f; // only one half was given an element
    f.channel("Focus", ATTRIB_FOCUS);
    wide_channel(f, ATTRIB_FROST1);
    f->channels[1].element = 1;
    EXPECT_FLOAT_EQ(decode(f, {0, 128, 51}).frost, (128 * 256 + 51) / 65535.0f);
}

TEST(Decoders, OverlappingShutterRangesCloseAndStrobe)
{
    EmptyPatch patch;
    Fixture f;
    f.channel("Shutter", ATTRIB_SHUT)
        .range("Closed", 0, 10, RANGE_TYPE_SHUTTER_CLOSED)
        .range("Pulse", 10, 200, RANGE_TYPE_SHUTTER_PULSE_SF)
        .range("Closed", 200, 255, RANGE_TYPE_SHUTTER_CLOSED);
    // Levels 10 and 200 lie in two ranges each, and both count: the closed range shuts the light,
    // while the pulse range still sets kind and rate, 0.2 at its slow start and 20 at its end.
    for (const auto &[level, rate] : {std::pair<uint8_t, float>{10, 0.2f}, {200, 20}}) {
        const ElementState state = decode(f, {level});
        EXPECT_FALSE(state.shutterOpen) << int(level);
        EXPECT_EQ(state.strobeKind, STROBE_PULSE) << int(level);
        EXPECT_FLOAT_EQ(state.strobeRate, rate);
    }
}

TEST(Decoders, MoveToOtherChannels)
{
    EmptyPatch patch;
    Fixture f;
    wide_channel(f, ATTRIB_INTENSITY);
    f.channel("Iris", ATTRIB_IRIS).range("Opens", 0, 255, RANGE_TYPE_IRIS_CO);
    f.channel("Shutter", ATTRIB_SHUT).range("Strobe", 1, 255, RANGE_TYPE_SHUTTER_STROBE_SF);
    f.channel("Gobo", ATTRIB_GOBO1).range("Stars", 1, 255, RANGE_TYPE_GOBO_INDEX, STARS);
    f.channel("Gobo angle", ATTRIB_SPEED1);
    f.channel("Prism", ATTRIB_FX1).range("Three", 1, 255, RANGE_TYPE_PRISM_INDEX, THREE_FACETS);
    f.channel("Prism angle", ATTRIB_SPEED4).range("Angle", 0, 255, 0);
    f.channel("Hue", ATTRIB_CYAN).channel("Saturation", ATTRIB_MAGENTA).channel("Value", ATTRIB_YELLOW);
    f->options |= HEAD_OPTIONS_HSI;
    const std::vector<uint8_t> dmx = {10, 20, 30, 40, 50, 60, 70, 80, 90, 100, 110};

    ChannelMap map;
    // Byte i goes to 21 - i: the eleven bytes fill places 21 down to 11, and 0 to 10 stay zero. A
    // clone that still read an old place would get 0. The dimmer's coarse byte is now at 21 and
    // its fine one at 20, so their order can't be taken for granted.
    std::vector<uint8_t> moved(2 * dmx.size()); // backwards, and with zeros where they were
    for (size_t i = 0; i < dmx.size(); ++i) {
        map[int(i)] = int(moved.size() - 1 - i);
        moved[moved.size() - 1 - i] = dmx[i];
    }
    FixtureTemplateSpec spec;
    std::vector<DecoderSet> sets;
    buildDecoderSets(*static_cast<const Personality *>(f), spec, sets);
    ElementState expected, state;
    sets[0].decode(dmx.data(), expected); // the body's set reads every channel
    for (const auto &decoder : sets[0].decoders) {
        decoder->cloneRemapped(map)->decode(moved.data(), state);
        // A channel that the map doesn't have must throw, not keep its old number.
        EXPECT_THROW(decoder->cloneRemapped({}), std::out_of_range);
    }
    for (const auto field :
         {&ElementState::intensity, &ElementState::iris, &ElementState::strobeRate, &ElementState::goboAngle1,
          &ElementState::prismAngle, &ElementState::red, &ElementState::green, &ElementState::blue}) {
        // The field must differ from its default, or being equal below would prove nothing.
        EXPECT_NE(state.*field, ElementState().*field);
        EXPECT_EQ(state.*field, expected.*field);
    }
    EXPECT_EQ(state.goboSlot1, STARS);
    EXPECT_EQ(state.prismSlot, int32_t(THREE_FACETS));
}

TEST(Decoders, GuessBeamAngles)
{
    EmptyPatch patch;
    // A missing limit is guessed from the other, 20 away but not under 1: 45 gives 25 to 45, 15
    // gives 1 to 15, and 12 gives 12 to 32. With neither, the angles are 20 to 40, or 1 to 20 if
    // there is a colour wheel.
    const struct {
        float narrow, wide;
        int other; // attribute
        float from, to;
    } cases[] = {
        {0, 0, ATTRIB_PAN, 20, 40},  {0, 0, ATTRIB_COL1, 1, 20},  {0, 15, ATTRIB_PAN, 1, 15},
        {0, 45, ATTRIB_PAN, 25, 45}, {12, 0, ATTRIB_PAN, 12, 32}, {12, 13, ATTRIB_PAN, 12, 13},
    };
    for (const auto &c : cases) {
        Fixture f;
        f.channel("Zoom", ATTRIB_ZOOM).channel("Other", uint32_t(c.other));
        f->zoom_min = c.narrow;
        f->zoom_max = c.wide;
        EXPECT_FLOAT_EQ(decode(f, {0, 0}).beamAngle, c.from) << &c - cases;
        EXPECT_FLOAT_EQ(decode(f, {255, 0}).beamAngle, c.to) << &c - cases;
    }
}

TEST(Decoders, ReadRanges)
{
    EmptyPatch patch;
    Fixture f;
    f.channel("Dimmer", ATTRIB_INTENSITY)
        .range("Dimmer", 0, 200, RANGE_TYPE_INT_INT)
        .range("Strobe", 201, 255, RANGE_TYPE_INT_STROBE);
    f.channel("Iris", ATTRIB_IRIS)
        .range("Opens", 0, 126, RANGE_TYPE_IRIS_CO)
        .range("Open", 127, 127, RANGE_TYPE_IRIS_OC)
        .range("Closes", 128, 255, RANGE_TYPE_IRIS_OC);
    f.channel("Shutter", ATTRIB_SHUT)
        .range("Open", 0, 31, RANGE_TYPE_SHUTTER_OPEN)
        .range("Closed", 32, 63, RANGE_TYPE_SHUTTER_CLOSED)
        .range("Strobe", 64, 95, RANGE_TYPE_SHUTTER_STROBE_SF)
        .range("Pulse", 96, 127, RANGE_TYPE_SHUTTER_PULSE_FS)
        .range("One speed", 128, 128, RANGE_TYPE_SHUTTER_RND_STROBE_SF);
    // A range is read from its first value to its last: dimmer 100 of 0 to 200 is 0.5, and strobe
    // 64 is 0.2 and 95 is 20. FS types begin at the fast end and OC types begin open. A range of
    // one value, such as iris 127 or shutter 128, takes what its type begins with, as it has no
    // width to divide by.
    const struct {
        uint8_t dimmer, iris, shutter;
        float intensity, opening;
        bool open;
        float rate;
        int32_t kind;
    } cases[] = {
        {100, 0, 16, 0.5f, 0, true, 0, STROBE_EVEN},      {200, 126, 40, 1, 1, false, 0, STROBE_EVEN},
        {230, 127, 64, 0.7f, 1, true, 0.2f, STROBE_EVEN}, // the dimmer keeps what it had
        {0, 128, 95, 0, 1, true, 20, STROBE_EVEN},        {0, 255, 96, 0, 0, true, 20, STROBE_PULSE},
        {0, 255, 128, 0, 0, true, 0.2f, STROBE_RANDOM},
    };
    for (const auto &c : cases) {
        ElementState before;
        before.intensity = 0.7f;
        const ElementState state = decode(f, {c.dimmer, c.iris, c.shutter}, before);
        EXPECT_FLOAT_EQ(state.intensity, c.intensity) << &c - cases;
        EXPECT_NEAR(state.iris, c.opening, 1e-6) << &c - cases;
        EXPECT_EQ(state.shutterOpen, c.open) << &c - cases;
        EXPECT_FLOAT_EQ(state.strobeRate, c.rate) << &c - cases;
        EXPECT_EQ(state.strobeKind, c.kind) << &c - cases;
    }
}

TEST(Decoders, GoboWheelsShowTheirPictures)
{
    EmptyPatch patch;
    // An icon given in the range is shown; without one, the number in the name picks a picture.
    // The number isn't simply added to a base: 8 ends in 0x10 but 12 in 0x0B. A name with "open"
    // and a scrolling range don't show their icon. The last four expect 2, the slot set
    // beforehand.
    const struct {
        const char *name;
        uint32_t type, icon, shown;
    } cases[] = {
        {"Stars", RANGE_TYPE_GOBO_FIXED, STARS, STARS},
        {"Mine", RANGE_TYPE_GOBO_FIXED, 0x29000001, 0x29000001},
        {"Gobo 3", RANGE_TYPE_GOBO_FIXED, 0, 0x15000003},
        {"Gobo 8", RANGE_TYPE_GOBO_FIXED, 0, 0x15000010},
        {"Gobo 12", RANGE_TYPE_GOBO_SHAKE, 0, 0x1500000B},
        {"Gobo", RANGE_TYPE_GOBO_FIXED, 0, 2}, // the open beam stays
        {"OPEN", RANGE_TYPE_GOBO_FIXED, STARS, 2},
        {"Open 1", RANGE_TYPE_GOBO_FIXED, 0x0200006D, 2},
        {"Scroll", RANGE_TYPE_GOBO_SCROLL_CW_FS, STARS, 2},
    };
    for (const auto &c : cases) {
        Fixture f;
        f.channel("Gobo", ATTRIB_GOBO1).range(c.name, 0, 255, c.type, c.icon);
        ElementState open;
        open.goboSlot1 = 2;
        EXPECT_EQ(decode(f, {9}, open).goboSlot1, c.shown) << c.name;
    }
}

TEST(Decoders, GobosTurn)
{
    EmptyPatch patch;
    Fixture f;
    f.channel("Rotation", ATTRIB_SPEED1) // on the first channel, as on any other
        .range("Back", 0, 126, RANGE_TYPE_ROT_CW_FS)
        .range("Stop", 127, 127, RANGE_TYPE_ROT_STOP)
        .range("Forth", 128, 255, RANGE_TYPE_ROT_CCW_SF);
    f.channel("Gobo", ATTRIB_GOBO1)
        .range("Index", 0, 99, RANGE_TYPE_GOBO_INDEX, STARS)
        .range("Rotate", 100, 199, RANGE_TYPE_GOBO_ROT, STARS)
        .range("Fixed", 200, 255, RANGE_TYPE_GOBO_FIXED, STARS);
    f.channel("Third wheel", ATTRIB_GOBO3).range("Gobo 1", 1, 255, RANGE_TYPE_GOBO_FIXED);
    f->rotation_fast = 1.5f; // 2 turns a second at least
    // In an index range the rotation byte is the angle, 64 / 255 * 360 = 90.35, whatever that
    // channel's own ranges say. In a rotating range it sets the speed, from 2 down to STILL_SPEED
    // and on to -2. A fixed gobo ignores it.
    const struct {
        uint8_t rotation, gobo;
        float angle, speed;
    } cases[] = {
        {64, 0, 90.35f, 0},         {0, 100, 0, 2},    {126, 100, 0, STILL_SPEED},
        {127, 100, 0, STILL_SPEED}, {255, 100, 0, -2}, {255, 200, 0, 0},
    };
    for (const auto &c : cases) {
        const ElementState state = decode(f, {c.rotation, c.gobo, 5});
        EXPECT_NEAR(state.goboAngle1, c.angle, 0.01) << &c - cases;
        EXPECT_NEAR(state.goboSpeed1, c.speed, 1e-7) << &c - cases;
        EXPECT_EQ(state.goboSlot1, STARS); // the third wheel only fills it when it is free
    }
}

TEST(Decoders, PrismsAndEffects)
{
    EmptyPatch patch;
    Fixture f;
    f.channel("PRISM", ATTRIB_FX1)
        .range("Off", 0, 9)
        .range("Turns", 10, 99, RANGE_TYPE_PRISM_ROT, THREE_FACETS)
        .range("Index", 100, 149, RANGE_TYPE_PRISM_INDEX, THREE_FACETS)
        .range("By itself", 150, 199, RANGE_TYPE_PRISM_ROT_CW_SF, THREE_FACETS)
        .range("Facets", 200, 255);
    f.channel("Prism rotation", ATTRIB_SPEED4)
        .range("Clockwise", 0, 99, RANGE_TYPE_ROT_CW_SF)
        .range("Counter", 100, 199, RANGE_TYPE_ROT_CCW_SF);
    f.channel("Macros", ATTRIB_FX2).range("Turns", 0, 255, 0, THREE_FACETS);
    // Signs are the reverse of the gobos': clockwise is -2 here and 2 there. Rotation 204 as an
    // index is 204 / 255 * 360 = 288, and 255 lies in no range and gives speed 0. Prism 150 is the
    // slow start of its own range, yet the speed expected is that of rotation 99. At 200 the range
    // has no picture and the slot is -1.
    const struct {
        uint8_t prism, rotation;
        int32_t slot;
        float angle, speed;
    } cases[] = {
        {0, 99, 0, 0, 0},
        {10, 99, int32_t(THREE_FACETS), 0, -2},
        {10, 199, int32_t(THREE_FACETS), 0, 2},
        {10, 255, int32_t(THREE_FACETS), 0, 0},
        {100, 204, int32_t(THREE_FACETS), 288, 0},
        {150, 99, int32_t(THREE_FACETS), 0, -2},
        {200, 99, -1, 0, 0},
    };
    for (const auto &c : cases) {
        // The 9 falls into Macros, whose facets icon must not reach the prism's slot: the first
        // case expects 0 there.
        const ElementState state = decode(f, {c.prism, c.rotation, 9});
        EXPECT_EQ(state.prismSlot, c.slot) << &c - cases;
        EXPECT_NEAR(state.prismAngle, c.angle, 0.01) << &c - cases;
        EXPECT_NEAR(state.prismSpeed, c.speed, 1e-7) << &c - cases;
        EXPECT_EQ(state.effectSlot, 0); // no beam effect by its name
    }
    EXPECT_EQ(decode(f, {10, 0, 9}).prismSpeed, STILL_SPEED) << "0 would turn it back to the start";
}

// Ranges that point beyond the table, as in a damaged file.
TEST(Decoders, LeaveOutWhatIsMissing)
{
    EmptyPatch patch;
    Fixture f;
    f.channel("Shutter", ATTRIB_SHUT).range("Closed", 0, 255, RANGE_TYPE_SHUTTER_CLOSED);
    // The fixture has a single range, which would close the shutter. Number 7 isn't there, so the
    // channel says nothing and the light stays open as it began.
    f->channels[0].first_range = 7;
    EXPECT_TRUE(decode(f, {0}).shutterOpen);
}
