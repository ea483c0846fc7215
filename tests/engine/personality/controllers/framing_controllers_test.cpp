/*
 * Checks the controllers that translate between four blades with a rotation and the levels of a
 * fixture's framing channels, and ElementIntensity, which handles the brightness of one element.
 * levelsFromBlades writes into a Levels and returns the blades it could really set;
 * bladesFromLevels reads levels back. The tests hold the two against each other and against levels
 * worked out by hand. Both add a base to the fixture's channel numbers. The intensity test also
 * relies on the global head_table, through which an element finds its virtual dimmer.
 */
#include <gmock/gmock.h>

#include "engine/personality/controllers/element_intensity.h"
#include "engine/personality/controllers/framing_designs.h"
#include "engine/show/heads/heads.h"
#include "tests/engine/personality/controllers/levels.h"
#include "tests/support/fixture.h"
#include "tests/support/log_capture.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// Not 0, so that a channel number used without its base lands on the wrong level and shows up.
constexpr int FRAMED_BASE = 3;

// A fixture with the eight framing channels, each with a fine one behind it, and a rotation.
void add_framing(Fixture &fixture, uint16_t type)
{
    fixture->framing_type = type;
    // These two limits explain the numbers expected below: a blade goes in by at most 0.6 on the
    // designs that use the travel, and full tilt is 30 degrees.
    fixture->blade_travel = 0.6f;
    fixture->blade_max_angle = 30;
    for (uint32_t attribute = ATTRIB_FRAME1; attribute <= ATTRIB_FRAME8; ++attribute)
        fixture.channel("Frame", attribute).channel("Fine", attribute);
    fixture.channel("Blades Rotate", ATTRIB_CONT1);
    // The eight attributes take channels 0 to 15, coarse on the even and fine on the odd ones, and
    // the rotation is channel 16 without a fine one. The tests count on this layout.
    for (int i = 1; i < 16; i += 2)
        fixture->channels[i].type |= CHAN_16LO;
    // The corners of a keystone, in the order top right, bottom left, top left, bottom right.
    for (int channel : {0, 2, 10, 12})
        fixture->channels[channel].default_value = PERSON_VALUE_SET | 255;
}

// The name matters because some designs are picked by it and not by the type alone. The fixture
// ends with this call while the controller is used afterwards, so the controller can't lean on the
// fixture's data.
FramingControllerPtr build(uint16_t type, const char *name = "Spot", bool reverse = false)
{
    Fixture fixture("Acme", name);
    add_framing(fixture, type);
    fixture->blade_angle_reverse = fixture->rotation_reverse = reverse;
    return framing_controller_create(*fixture);
}

void expect_blades(const FramingBlades &blades, const FramingBlades &expected)
{
    for (int k = 0; k < 4; ++k) {
        EXPECT_NEAR(blades.blades[k].insertion, expected.blades[k].insertion, 1e-4) << k;
        EXPECT_NEAR(blades.blades[k].angle, expected.blades[k].angle, 0.01) << k;
    }
    // The rotation has a single 8-bit channel for -45 to 45 degrees. One step is 90 / 255 = 0.35
    // degrees, so rounding alone can cost 0.18.
    EXPECT_NEAR(blades.rotation, expected.rotation, 0.2);
}

// The two flags tell whether a design can rotate the whole frame and whether it can tilt blades;
// the tests expect 0 for what it can't do.
struct Design {
    uint16_t type;
    const char *name;
    bool turns, angles;
};
const Design DESIGNS[] = {
    {FRAMING_TYPE_KEY, "Layer", false, true},    {FRAMING_TYPE_KEY, "Vendrel", false, true},
    {FRAMING_TYPE_DUAL_POS, "Spot", true, true}, {FRAMING_TYPE_POS_ROT, "Spot", true, true},
    {FRAMING_TYPE_CORNERS, "Spot", false, true}, {FRAMING_TYPE_MIMIK120, "Megapixel", false, false},
};

} // namespace

TEST(FramingControllers, BladesComeBackFromTheirLevelsInEveryDesign)
{
    // Small enough for the limits of the designs below, so that nothing is cut off and the blades
    // must come back as they went in.
    const FramingBlades wanted[] = {
        {},
        {{{0.4f, 0}, {0, 0}, {0, 0}, {0, 0}}, 0},
        {{{0, 0}, {0, 0}, {0, 0}, {0.25f, 0}}, 10},
        {{{0.2f, 8}, {0.15f, -5}, {0.25f, 3}, {0.2f, -7}}, -20},
    };
    for (const Design &design : DESIGNS)
        for (bool reverse : {false, true})
            for (FramingBlades blades : wanted) {
                SCOPED_TRACE(testing::Message() << design.type << design.name << reverse);
                const FramingControllerPtr controller = build(design.type, design.name, reverse);
                ASSERT_TRUE(controller);
                Levels levels;
                const FramingBlades set = controller->levelsFromBlades(blades, levels, FRAMED_BASE);
                // The controller was handed the full request and has to drop what its design can't
                // do by itself. Only the expectation is trimmed here, on the loop's own copy.
                if (!design.turns)
                    blades.rotation = 0;
                if (!design.angles)
                    for (FramingBlade &blade : blades.blades)
                        blade.angle = 0;
                expect_blades(set, blades);
                // Compared with what was set and not with what was wanted, since a caller goes on
                // working with the returned blades.
                expect_blades(controller->bladesFromLevels(levels, FRAMED_BASE), set);
                // Each channel the controller lists must have been written, also those whose level
                // is 0; an unwritten one would keep its old level.
                for (uint16_t channel : controller->channels)
                    EXPECT_TRUE(levels.written.count(FRAMED_BASE + channel)) << channel;
            }
}

TEST(FramingControllers, BladesStayWithinTheLimits)
{
    // The top blade far in and askew, and the whole turned.
    const FramingBlades wanted = {{{0.9f, 50}, {0, 0}, {-0.2f, 0}, {0, 0}}, 90};
    for (const Design &design : DESIGNS) {
        SCOPED_TRACE(testing::Message() << design.type << design.name);
        const FramingControllerPtr controller = build(design.type, design.name);
        Levels levels;
        const FramingBlades set = controller->levelsFromBlades(wanted, levels, FRAMED_BASE);
        // Clipped blades must survive the way through the levels too, so the returned value has to
        // describe what the channels now hold.
        expect_blades(controller->bladesFromLevels(levels, FRAMED_BASE), set);
        EXPECT_LE(set.blades[0].insertion, controller->maxInsertion() + 1e-6);
        // 90 degrees is cut to the end of the range at 45, and a design that can't turn reports
        // exactly 0.
        EXPECT_EQ(set.rotation, design.turns ? 45 : 0);
        // The blade was asked for at -0.2, outside the frame, and is held at the edge.
        EXPECT_GE(set.blades[2].insertion, -1e-6);
    }
    Levels levels;
    // Straight blades show the plain limit of the corner design: 0.75 is cut to the travel of 0.6.
    const FramingBlades straight = {{{0.75f, 0}, {0, 0}, {0, 0}, {0, 0}}, 0};
    expect_blades(build(FRAMING_TYPE_CORNERS)->levelsFromBlades(straight, levels, FRAMED_BASE),
                  {{{0.6f, 0}, {0, 0}, {0, 0}, {0, 0}}, 0});
    // This design doesn't stop at the travel of 0.6: 1.4 is cut to 1, and the angle and the
    // rotation are dropped.
    expect_blades(
        build(FRAMING_TYPE_MIMIK120, "Megapixel")->levelsFromBlades({{{1.4f, 5}, {}, {}, {}}, 9}, levels, 0),
        {{{1, 0}, {0, 0}, {0, 0}, {0, 0}}, 0});
    EXPECT_EQ(levels.value[6], 255) << "the top blade is on the fourth channel";
}

TEST(FramingControllers, KnownLevelsOfBlades)
{
    Levels levels;
    // Coarse and fine both at 255 make the full 16-bit value. The other levels of the fixture stay
    // at 0.
    levels.value[FRAMED_BASE + 2] = levels.value[FRAMED_BASE + 3] =
        255; // the second channel of the top blade
    for (bool reverse : {false, true}) {
        const float sign = reverse ? -1 : 1;
        FramingBlades blades =
            build(FRAMING_TYPE_DUAL_POS, "Spot", reverse)->bladesFromLevels(levels, FRAMED_BASE);
        // The two positions of the blade are 0 and 1, so its middle is in by half the travel, 0.6
        // / 2 = 0.3, and the difference between them tilts it by the full 30 degrees.
        EXPECT_NEAR(blades.blades[0].insertion, 0.3, 1e-6);
        EXPECT_NEAR(blades.blades[0].angle, 30 * sign, 1e-4);
        // The rotation channel is at 0, the far end of its range and not its middle, hence -45, or
        // 45 when reversed.
        EXPECT_NEAR(blades.rotation, -45 * sign, 1e-4);
        blades = build(FRAMING_TYPE_POS_ROT, "Spot", reverse)->bladesFromLevels(levels, FRAMED_BASE);
        // Here the same channel holds the angle alone and the position channel is at 0, so the
        // blade is tilted without being in.
        EXPECT_NEAR(blades.blades[0].insertion, 0, 1e-6);
        EXPECT_NEAR(blades.blades[0].angle, 30 * sign, 1e-4);
    }
    // A rotation channel that can't be read counts as no rotation. Read as level 0 it would have
    // given -45.
    levels.missing = {FRAMED_BASE + 16};
    EXPECT_EQ(build(FRAMING_TYPE_POS_ROT)->bladesFromLevels(levels, FRAMED_BASE).rotation, 0);
}

TEST(FramingControllers, KnownLevelsOfCorners)
{
    const FramingBlades top = {{{0.6f, 0}, {0, 0}, {0, 0}, {0, 0}}, 0};
    Levels levels;
    for (int channel : {2, 3, 6, 7})
        levels.value[size_t(channel)] = 255;
    // Channel pairs 2/3 and 6/7 at full and the others at 0 move both ends of the top edge by the
    // whole travel, which is a straight blade at 0.6.
    expect_blades(build(FRAMING_TYPE_CORNERS)->bladesFromLevels(levels, 0), top);

    // Top left, bottom left, top right; then y and x of the bottom right corner.
    const uint8_t media_server[] = {0, 102, 0, 0, 255, 102, 0, 255};
    // The same byte in coarse and fine keeps the fraction exact: 102 * 257 / 65535 = 0.4. With y
    // counted from the bottom, the top corners at 0.4 leave the upper 0.6 covered. The loop
    // replaces all sixteen levels set above.
    for (size_t i = 0; i < 8; ++i)
        levels.value[2 * i] = levels.value[2 * i + 1] = media_server[i];
    expect_blades(build(FRAMING_TYPE_KEY, "Vendrel")->bladesFromLevels(levels, 0), top);
}

TEST(FramingControllers, FixturesThatDontDescribeTheirFramingAreReported)
{
    const struct {
        uint16_t type;
        void (*change)(Fixture &);
        // A report doesn't always mean failure: a second rotation channel or unclear keystone
        // corners still give a controller.
        bool made;
        const char *report;
    } cases[] = {
        {FRAMING_TYPE_POS_ROT, [](Fixture &f) { f->channels[4].element = 1; }, false,
         "Framing attributes used in more than one element."},
        {FRAMING_TYPE_NONE,
         [](Fixture &f) {
             // The whole set moves to one element, so the check for mixed elements passes and the
             // one for mixed functions is reached.
             for (int i = 0; i < 16; ++i)
                 f->channels[i].element = 1;
             f->channels[4].type2 |= 3 << PERSON_PART_SHIFT;
         },
         false, "Framing attributes used in more than one function."},
        {FRAMING_TYPE_DUAL_POS, [](Fixture &f) { f.channel("Framing rot.", ATTRIB_CONT3); }, true,
         "Found more than one framing rotation channel."},
        {FRAMING_TYPE_CORNERS,
         [](Fixture &f) { f->channels[4].attribute = f->channels[5].attribute = ATTRIB_ZOOM; }, false,
         "Some framing attributes are missing."},
        {FRAMING_TYPE_KEY, [](Fixture &f) { f->channels[4].type |= CHAN_24BIT; }, false,
         "Missing high channel for attribute."},
        {FRAMING_TYPE_KEY, [](Fixture &f) { f->channels[0].default_value = PERSON_VALUE_SET; }, true,
         "could not find all keystone corners from default values."},
        {FRAMING_TYPE_MIMIK120, [](Fixture &) {}, false,
         "frame type set as Mimik120, but personality does not contain name 'Megapixel'"},
        {FRAMING_TYPE_MIMIK120,
         [](Fixture &f) {
             // The name has to fit first, or the report about 'Megapixel' from the row above would
             // come instead of the one about attributes.
             snprintf(f->file_stem, sizeof f->file_stem, "Acme_Megapixel");
             f->channels[4].attribute = ATTRIB_ZOOM;
         },
         false, "could not find all attributes to make Mimik120Controller"},
        {FRAMING_TYPE_SINGLE_POS, [](Fixture &) {}, false, ""},
        {FRAMING_TYPE_NONE, [](Fixture &) {}, false, ""},
    };
    for (const auto &c : cases) {
        Fixture fixture;
        add_framing(fixture, c.type);
        for (int i = 1; i < 16; i += 2)
            fixture->channels[i].type |= CHAN_16LO;
        c.change(fixture);
        for (int i = 1; i < 16; i += 2)
            fixture->channels[i].type |= CHAN_16LO;
        LogCapture log;
        const FramingControllerPtr controller = framing_controller_create(*fixture);
        EXPECT_EQ(controller != nullptr, c.made) << c.report;
        QStringList expected;
        if (*c.report)
            expected += QString("Personality Error in %1: %2").arg(fixture->file_stem, c.report);
        EXPECT_EQ(log.lines(), expected) << c.report;
        if (c.type == FRAMING_TYPE_DUAL_POS) {
            // The cast to a reference throws if the controller is of another class. Channel 17 is
            // the one added behind the rotation on 16.
            const auto &blades = dynamic_cast<const BladeFramingController &>(*controller);
            EXPECT_EQ(blades.rotationChannel.coarse, 17) << "the later one";
        }
    }
}

TEST(ElementIntensity, OwnChannelsOrTheVirtualDimmer)
{
    EmptyPatch patch;
    Fixture fixture;
    fixture.channel("Red", ATTRIB_CYAN, CHAN_LTP, 1).channel("Red", ATTRIB_CYAN, CHAN_LTP, 2);
    fixture.channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP, 1).channel("Fine", ATTRIB_INTENSITY, CHAN_HTP, 1);
    fixture->channels[3].type |= CHAN_16LO;

    // Element 1 has a dimmer with a fine channel, element 2 only a colour channel, and element 3
    // has no channels.
    const ElementIntensity own(*fixture, 1), linked(*fixture, 2), none(*fixture, 3);
    Levels levels;
    own.setLevel(levels, FRAMED_BASE, 0.5f);
    EXPECT_THAT(levels.written, ElementsAre(FRAMED_BASE + 2, FRAMED_BASE + 3));
    // 0.5 * 65535 is 32767.5, which is rounded up to 32768 and spread over both channels; hence
    // the level read back is slightly above a half.
    EXPECT_FLOAT_EQ(own.level(levels, FRAMED_BASE), 32768 / 65535.0f);

    // Drops the writes of the first element, so that the checks below see only those of the
    // elements without a dimmer.
    levels.written.clear();
    for (const ElementIntensity &dark : {linked, none}) {
        dark.setLevel(levels, FRAMED_BASE, 1);
        EXPECT_EQ(dark.level(levels, FRAMED_BASE), 0);
    }
    EXPECT_TRUE(levels.written.empty()) << "there is no link yet";

    for (int i : {FRAMED_BASE + 1, 50})
        head_table[i].personality = fixture;
    // The link hangs on the head at element 2's first channel, the base plus 1. It is looked up at
    // each use: the ElementIntensity was built before the link existed and still follows it.
    head_table[FRAMED_BASE + 1].vdim_channel = 50;
    linked.setLevel(levels, FRAMED_BASE, 1);
    EXPECT_TRUE(levels.written.empty()) << "not a virtual dimmer";
    // The link counts only while its target is marked as a virtual dimmer, as the check before
    // this line shows.
    head_table[50].state |= STATE_VDIM_RECORD;
    linked.setLevel(levels, FRAMED_BASE, 0.2f);
    // The virtual dimmer has one 8-bit level at its own place, 50, without the base: 0.2 * 255 =
    // 51, which reads back as 0.2.
    EXPECT_EQ(levels.value[50], 51);
    EXPECT_FLOAT_EQ(linked.level(levels, FRAMED_BASE), 0.2f);
}
