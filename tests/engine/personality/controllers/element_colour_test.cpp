/*
 * Checks how pers_element_colour_setup turns a fixture's channels, options, functions and emitter
 * table into a map of ElementColour by element number. The tests fill a Fixture, change the
 * personality behind it through its arrow operator, run the setup and compare the kind, the
 * attribute mask, the emitters, the channel pairs or the wheel steps. Where reports matter, a
 * LogCapture must exist before the setup runs, because their exact text and order are compared
 * too. The last test calls range_colour_xy directly, the step that gives a single range its
 * colour.
 */
#include "engine/personality/controllers/element_colour.h"

#include <QRegularExpression>

#include <gmock/gmock.h>

#include "engine/colour/rgb_space.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/show/heads/queries.h"
#include "tests/support/fixture.h"
#include "tests/support/log_capture.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

constexpr uint32_t COLOUR_ICON = 0x06000000;

// Red sits in the low byte of the colour that builtin_colour_id takes: the icon for 0x0000FF is
// expected at x 0.64, y 0.33 in the wheel and range tests below.
uint32_t red_icon()
{
    return builtin_colour_id(0x0000FF);
}

// Puts the last channel into a function, counted from 1.
void set_function(Fixture &fixture, int function)
{
    // Needs a channel in the fixture already; with a count of 0 the index would be -1. Call it
    // right after the channel it is meant for.
    PersonChannel &channel = fixture->channels[fixture->channel_count - 1];
    // The function is stored counted from 0 above the code bits, so function 2 is kept as 1 <<
    // PERSON_PART_SHIFT. The mask keeps the channel's code and clears the old function first.
    channel.type2 = (channel.type2 & PERSON_CHANNEL_CODE_MASK) | uint32_t(function - 1) << PERSON_PART_SHIFT;
}

// Appends one row to the emitter table. The ASSERT only leaves this helper: after a failed resize
// the test is marked as failed but its body runs on without the row.
void add_emitter(Fixture &fixture, uint16_t attribute, float x, float y, float luminosity)
{
    const int n = fixture->emitter_count;
    ASSERT_TRUE(pers_emitter_resize(fixture, n + 1));
    fixture->emitters[n] = {"", attribute, x, y, luminosity};
}

// The reports without what every line starts with.
QStringList reports(const LogCapture &log)
{
    // Turns "Personality Error in Acme_Spot, element 0: text" into "element 0: text", and the form
    // with a colon after the name into the bare text. The expression is anchored to the start of
    // the line, so it only fits once the two fixed parts are gone.
    QStringList lines = log.lines();
    for (QString &line : lines)
        line.remove("Personality Error in ").remove("Acme_Spot").remove(QRegularExpression("^[,:] "));
    return lines;
}

// Fits anything with x and y members, so it serves wheel steps and plain pairs alike. The
// tolerance absorbs the difference between float results and the double values written in the
// tests.
MATCHER_P2(At, x, y, "")
{
    return std::abs(arg.x - x) < 1e-4 && std::abs(arg.y - y) < 1e-4;
}

} // namespace

// The options go by rank: XY wins over HSI, HSI over CTC, and each of them over RGB. If the winner
// lacks its attributes, the kind is COLOUR_SETUP_NONE with a report, and RGB isn't tried instead.
// With no option set, 16, 17 and 18 together make CMY; failing that, wheel attributes such as 24,
// 6 and 7 make a wheel.
TEST(ElementColour, OptionsOfTheFixtureDecideInOrder)
{
    const uint32_t RGB = HEAD_OPTIONS_RGB, HSI = HEAD_OPTIONS_HSI, AMBER = HEAD_OPTIONS_AMBER,
                   WHITE = HEAD_OPTIONS_WHITE, XY = HEAD_OPTIONS2_CIE_XY, CTC = HEAD_OPTIONS2_CTC,
                   LIME = HEAD_OPTIONS2_UVLIME, EXTRA1 = HEAD_OPTIONS2_ADITIONAL_EMITTER1,
                   EXTRA2 = HEAD_OPTIONS2_ADITIONAL_EMITTER2;
    const struct {
        uint32_t options, options2;
        std::vector<uint32_t> attributes;
        int kind;
        // Bits from the lowest up stand for the attributes 16, 17, 18, 27, 19, 60, 6, 7, 24 and
        // 25. So 0x011 is 16 with 19, and 0x300 is 24 with 25. The HSI and XY rows expect 0 here,
        // although their channels are found.
        uint32_t mask;
        const char *report;
    } cases[] = {
        {RGB, 0, {16, 17, 18}, COLOUR_SETUP_EMITTERS, 0x007, ""},
        {RGB, 0, {16, 17, 18, 27, 19, 60, 6}, COLOUR_SETUP_EMITTERS, 0x007, ""},
        {RGB | AMBER | WHITE, LIME, {16, 17, 18, 27, 19, 60, 6}, COLOUR_SETUP_EMITTERS, 0x03F, ""},
        {RGB,
         EXTRA1 | EXTRA2,
         {16, 6, 7},
         COLOUR_SETUP_EMITTERS,
         0x001,
         "element 0: Can't find default emitter data for attribute 6: colour|element 0: Can't find default "
         "emitter data for attribute 7: colour"},
        {WHITE, 0, {16, 19}, COLOUR_SETUP_EMITTERS, 0x011, ""},
        {RGB, 0, {6}, COLOUR_SETUP_NONE, 0, ""},
        {0, 0, {16, 17, 18, 6}, COLOUR_SETUP_CMY, 0x007, ""},
        {0, 0, {16, 17}, COLOUR_SETUP_NONE, 0, ""},
        {0,
         0,
         {24, 6, 7},
         COLOUR_SETUP_WHEEL,
         0x0C0,
         "element 0: No colour wheel ranges found for function 0."},
        {RGB | HSI, CTC, {16, 17, 24}, COLOUR_SETUP_HSI, 0, ""},
        {RGB | HSI,
         0,
         {16, 18},
         COLOUR_SETUP_NONE,
         0,
         "element 0: The HSI Option is set but element does not have CYAN and MAGENTA attributes for Hue and "
         "Saturation."},
        {RGB | HSI, XY, {16, 17, 18}, COLOUR_SETUP_XY, 0, ""},
        {0, XY, {6, 7}, COLOUR_SETUP_XY, 0, ""},
        {RGB,
         XY,
         {16, 7},
         COLOUR_SETUP_NONE,
         0,
         "element 0: The XY Option is set but element does not have CYAN and MAGENTA attributes for X and "
         "Y."},
        {RGB, CTC, {16, 17, 18, 24, 25}, COLOUR_SETUP_CTC, 0x300, ""},
        {0, CTC, {24, 6}, COLOUR_SETUP_CTC, 0x100, ""},
        {0,
         CTC,
         {25},
         COLOUR_SETUP_NONE,
         0,
         "element 0: The CTC Option is set but element does not have a CTC or CTO attribute."},
    };
    int row = 0;
    for (const auto &c : cases) {
        // The trace carries the row's index, counted from 0, because the rows have no names to
        // tell them apart in a failure.
        SCOPED_TRACE(row++);
        LogCapture log;
        Fixture fixture;
        fixture->options = c.options;
        fixture->options2 = c.options2;
        for (uint32_t attribute : c.attributes)
            fixture.channel("Colour", attribute);
        const ElementColourMap elements = pers_element_colour_setup(*fixture);
        // Ends the test before at(0) is reached on a map that lacks the element.
        ASSERT_EQ(elements.size(), 1u);
        EXPECT_EQ(elements.at(0).function, 0);
        EXPECT_EQ(elements.at(0).kind, c.kind);
        EXPECT_EQ(elements.at(0).attributeMask, c.mask);
        // An empty string splits into an empty list, so a row without a report also demands that
        // nothing was logged.
        EXPECT_EQ(reports(log), QString(c.report).split('|', Qt::SkipEmptyParts));
    }
}

// The type in the function's options comes before the fixture's options. Without a type, emitter
// rows that match channels make an emitter setup, then a wheel attribute makes a wheel, and only
// then do the fixture's options count, as in the plain CMY row. A CMY type that lacks 18 ends up
// as a wheel if 6 is there, while two types at once give no setup and no report.
TEST(ElementColour, TheFunctionOfAnElementDecidesFirst)
{
    // NO_GRID is a bit that doesn't select a kind: the row that sets it alone still gets its setup
    // from the emitters, as with 0.
    enum { CMY = 1, XY = 2, HSI = 4, CTC = 8, WHEEL = 0x10, NO_GRID = 0x100 };
    const struct {
        uint32_t type;
        const char *name;
        std::vector<uint16_t> emitters; // attributes of the table's rows; 99 is a row that isn't there
        std::vector<uint32_t> attributes;
        int kind;
        // Same bits as in the test above, but here XY and HSI keep them: 6 and 7 give 0x0C0, and
        // 16 and 17 give 0x003. The CTC row also keeps the bit of 16, hence 0x301.
        uint32_t mask;
        const char *reports;
    } cases[] = {
        {0, "Main", {16, 17}, {16, 17, 24}, COLOUR_SETUP_EMITTERS, 0x003, ""},
        {NO_GRID, "", {19}, {19}, COLOUR_SETUP_EMITTERS, 0x010, ""},
        {0, "", {}, {6, 27}, COLOUR_SETUP_WHEEL, 0x048, ""},
        {0, "", {6}, {6}, COLOUR_SETUP_WHEEL, 0x040, ""},
        {0, "", {}, {16, 17, 18}, COLOUR_SETUP_CMY, 0x007, ""}, // by the fixture's options
        {0,
         "",
         {16, 2, 0, 18, 99},
         {16},
         COLOUR_SETUP_EMITTERS,
         0x001,
         "Emitter 1 is not set to a colour attribute.|Emitter 2 is not set to a colour attribute.|The "
         "functions "
         "table references an emitter 99 for which there isn't data in the Emitters table|There are no "
         "channels "
         "in function 2 with the attribute specified in the row 1 of the emitter table.|The functions table "
         "row "
         "2 has emitter 2 set to 0.|There are no channels in function 2 with the attribute specified in the "
         "row "
         "3 of the emitter table."},
        {CMY, "Main", {}, {16, 17, 18}, COLOUR_SETUP_CMY, 0x007, ""},
        {CMY,
         "",
         {},
         {16, 17, 6},
         COLOUR_SETUP_WHEEL,
         0x040,
         "Function 2 does not have the name set.  It will be not be saved."},
        {XY, "Main", {}, {6, 7}, COLOUR_SETUP_XY, 0x0C0, ""},
        {HSI, "Main", {}, {16, 17}, COLOUR_SETUP_HSI, 0x003, ""},
        {CTC, "Main", {}, {25, 24, 16}, COLOUR_SETUP_CTC, 0x301, ""},
        {WHEEL, "Main", {}, {6}, COLOUR_SETUP_WHEEL, 0x040, ""},
        {WHEEL,
         "Main",
         {},
         {7},
         COLOUR_SETUP_NONE,
         0,
         "Function (2) type set to Colour Wheel but no COL1 attribute found."},
        {CMY | HSI, "Main", {}, {16, 17}, COLOUR_SETUP_NONE, 0, ""},
    };
    int row = 0;
    for (const auto &c : cases) {
        SCOPED_TRACE(row++);
        LogCapture log;
        Fixture fixture;
        for (uint32_t attribute : c.attributes) {
            fixture.channel("Colour", attribute, CHAN_LTP, 5);
            set_function(fixture, 2);
            // The range gives wheel rows something to build steps from; without it they would add
            // a report about missing ranges.
            fixture.range("Red", 0, 255, 0, red_icon());
        }
        // Parts count from 0, so this is the function 2 that set_function gave the channels.
        PersonPart &part = fixture->parts[1];
        part.options = c.type;
        snprintf(part.name, sizeof part.name, "%s", c.name);
        for (uint16_t attribute : c.emitters) {
            // The count is read before add_emitter raises it, so it is the index of the row about
            // to be added. For {16, 2, 0, 18, 99} the function refers to rows 0, 1, 2, 3 and 99,
            // of which only row 0 has a matching channel; the expected reports name the other
            // four.
            part.emitters[part.emitter_count++] = attribute == 99 ? 99 : fixture->emitter_count;
            if (attribute != 99)
                add_emitter(fixture, attribute, 0.3f, 0.3f, 1);
        }
        const ElementColourMap elements = pers_element_colour_setup(*fixture);
        ASSERT_EQ(elements.size(), 1u);
        EXPECT_EQ(elements.at(5).function, 2);
        EXPECT_EQ(elements.at(5).kind, c.kind);
        EXPECT_EQ(elements.at(5).attributeMask, c.mask);
        EXPECT_EQ(reports(log), QString(c.reports).split('|', Qt::SkipEmptyParts));
    }
}

// Function 1 covers 16 to 19, but its channel for 19 lies in element 2. Element 1 is therefore
// incomplete and gets its kind from the RGB option.
TEST(ElementColour, AnElementWithoutAllOfItsFunctionFallsBackToTheOptions)
{
    LogCapture log;
    Fixture fixture;
    fixture->options = HEAD_OPTIONS_RGB;
    for (uint32_t attribute : {16, 17, 18, 19}) {
        fixture.channel("Colour", attribute, CHAN_LTP, attribute == 19 ? 2 : 1);
        set_function(fixture, 1);
    }
    add_emitter(fixture, 16, 0.7f, 0.3f, 10);
    fixture->parts[0].emitter_count = 1;
    fixture.channel("Other", 27, CHAN_LTP, 2);
    set_function(fixture, 3);

    const ElementColourMap elements = pers_element_colour_setup(*fixture);
    EXPECT_EQ(elements.at(1).kind, COLOUR_SETUP_EMITTERS);
    // 0x17 is 1 + 2 + 4 + 0x10, so the bit for 19 is set although element 1 has no such channel. A
    // set bit doesn't promise an emitter, as the next check shows.
    EXPECT_EQ(elements.at(1).attributeMask, 0x17u) << "the function's attributes stay";
    EXPECT_EQ(elements.at(1).emitters.count(ATTRIB_WHITE), 0u);
    EXPECT_EQ(elements.at(2).function, 3) << "the last channel's";
    EXPECT_EQ(elements.at(2).kind, COLOUR_SETUP_NONE);
    // Element 2 is reported ahead of element 1: the clash of functions comes up before the check
    // for missing attributes.
    EXPECT_EQ(reports(log),
              QStringList({"element 2: Element has more than 1 function",
                           "element 1: Element does not have all the attributes specified in the function 1.",
                           "element 1: Can't find channel in element for attribute 19"}));
}

TEST(ElementColour, ChannelsOfAnElement)
{
    Fixture fixture;
    EXPECT_THAT(pers_element_colour_setup(*fixture), IsEmpty());

    fixture.channel("Dimmer", ATTRIB_INTENSITY).channel("Red", ATTRIB_CYAN).channel("Fine", ATTRIB_CYAN);
    fixture.channel("Finest", ATTRIB_CYAN).channel("Green", ATTRIB_MAGENTA);
    // Only the channel marked CHAN_16LO becomes the fine half of the pair, giving {1, 2}. The
    // third one, marked CHAN_24BIT, is left out, and a channel without a fine one has -1 there.
    fixture->channels[2].type |= CHAN_16LO;
    fixture->channels[3].type |= CHAN_24BIT;
    // Runs the setup anew on each call, so it sees the fixture as it stands then. The pair is
    // returned by value because the map it comes from is gone after the statement.
    const auto channel = [&](int element, int attribute) {
        return pers_element_colour_setup(*fixture).at(uint16_t(element)).channelOf(attribute)->channel;
    };
    EXPECT_EQ(channel(0, ATTRIB_CYAN), (ChannelPair{1, 2}));
    EXPECT_EQ(channel(0, ATTRIB_MAGENTA), (ChannelPair{4, -1}));

    // The five channels now repeat for elements numbered from 1, each block starting 5 * (element
    // - 1) channels on. Cyan of element 2 is 1 + 5 = 6 with its fine channel at 7, and magenta of
    // element 3 is 4 + 10 = 14.
    fixture->options = HEAD_OPTIONS_REPEAT | HEAD_OPTIONS_AFTER;
    fixture->element_count = 3;
    EXPECT_EQ(pers_element_colour_setup(*fixture).size(), 3u);
    EXPECT_EQ(channel(2, ATTRIB_CYAN), (ChannelPair{6, 7}));
    EXPECT_EQ(channel(3, ATTRIB_MAGENTA), (ChannelPair{14, -1}));

    // The elements are in a personality of their own, but the functions are checked.
    LogCapture log;
    fixture->options = HEAD_OPTIONS_AFTER;
    fixture->channels[0].element = 1;
    fixture->parts[0].options = HEAD_FN_OPTIONS_HSI;
    EXPECT_THAT(pers_element_colour_setup(*fixture), IsEmpty());
    EXPECT_EQ(reports(log), QStringList("Function 1 does not have the name set.  It will be not be saved."));
}

// The fixture's own row is used only if it has a colour and an output; otherwise the default for
// the attribute steps in. For 6 and 7 the channel's name matters as well: "UV LED" finds a
// default, "Ultraviolet" doesn't.
TEST(ElementColour, EmittersComeFromTheFixtureOrFromTheDefaults)
{
    LogCapture log;
    Fixture fixture;
    fixture->options = HEAD_OPTIONS_RGB | HEAD_OPTIONS_WHITE | HEAD_OPTIONS_AMBER;
    fixture->options2 = HEAD_OPTIONS2_ADITIONAL_EMITTER1 | HEAD_OPTIONS2_ADITIONAL_EMITTER2;
    fixture.channel("Red", 16).channel("Green", 17).channel("Blue", 18).channel("Green-Blue", 27);
    fixture.channel("White", 19).channel("UV LED", 6).channel("Ultraviolet", 7);
    add_emitter(fixture, 16, 0, 0, 5); // no colour
    add_emitter(fixture, 16, 0.69f, 0.30f, 12);
    add_emitter(fixture, 17, 0.2f, 0.7f, 0); // no output

    const ElementColour colour = pers_element_colour_setup(*fixture).at(0);
    // The values are pointers and are compared by address, so this also proves that the emitters
    // aren't copied. The fixture must outlive a colour that points into its table, and its table
    // must not be resized meanwhile.
    const std::map<uint16_t, const PersonEmitter *> expected = {
        {16, &fixture->emitters[1]}, {17, &default_emitters[1]}, {18, &default_emitters[2]},
        {27, &default_emitters[7]},  {19, &default_emitters[4]}, {6, &default_emitters[6]}};
    EXPECT_EQ(colour.emitters, expected);
    // True although 16 has the fixture's own row: the defaults used for the others are enough.
    EXPECT_TRUE(colour.defaultEmitters);
    // 0x5F is 1 + 2 + 4 + 8 + 0x10 + 0x40. Attribute 7 would add 0x80, but it found no emitter.
    EXPECT_EQ(colour.attributeMask, 0x05Fu);
    EXPECT_EQ(reports(log),
              QStringList({"element 0: Emitter 2 has XY data but luminosity is set to 0.",
                           "element 0: Can't find default emitter data for attribute 7: ultraviolet"}));
}

TEST(ElementColour, WheelSteps)
{
    Fixture fixture;
    fixture.channel("Wheel", ATTRIB_COL1).range("Red", 0, 9, 0, red_icon()).range("Spin", 10, 19);
    fixture.channel("Wheel 2", ATTRIB_COL2).range("CTO 3200", 128, 255, 0, red_icon());
    ElementColour colour = pers_element_colour_setup(*fixture).at(0);
    const std::vector<WheelStep> first = colour.wheel.at({0, -1}), second = colour.wheel.at({1, -1});
    // Two ranges give three steps: the red one, then two without colour for "Spin", which has no
    // icon, at its first two values, 10 and 11.
    EXPECT_THAT(first, ElementsAre(At(0.64, 0.33), At(0, 0), At(0, 0)));
    EXPECT_EQ(first[1].dmx, 10);
    EXPECT_EQ(first[2].dmx, 11);
    const XyPair warm = colour_planck_xy(3200);
    // The temperature in the name beats the red icon. No step is made for the values 0 to 127,
    // which no range covers.
    EXPECT_THAT(second, ElementsAre(At(warm.x, warm.y)));
    EXPECT_EQ(second[0].dmx, 128);

    // Later elements use the ranges of the first.
    fixture->options = HEAD_OPTIONS_REPEAT;
    // With two channels per element, the wheels of element 2 are channels 2 and 3. Their ranges
    // were only ever entered on channels 0 and 1.
    fixture->element_count = 2;
    colour = pers_element_colour_setup(*fixture).at(2);
    EXPECT_THAT(colour.wheel.at({2, -1}), ElementsAre(At(0.64, 0.33), At(0, 0), At(0, 0)));
    EXPECT_THAT(colour.wheel.at({3, -1}), ElementsAre(At(warm.x, warm.y)));
}

// A range without a colour icon has no colour, even if its name holds a temperature. With one, a
// number of four or five digits in the name is taken as kelvin, with or without a K, and gives a
// point on the Planck curve. "CTO 320" is too short and "0000K" is zero, so both keep the icon's
// colour.
TEST(ElementColour, ColoursOfRanges)
{
    const XyPair none = {0, 0}, red = {0.64f, 0.33f}, k3200 = colour_planck_xy(3200),
                 k5600 = colour_planck_xy(5600);
    const struct {
        const char *name;
        uint32_t icon;
        XyPair xy;
    } cases[] = {
        {"Red", red_icon(), red},
        {"Red", 0x07000000, none},
        {"Red", COLOUR_ICON + 94, none},
        {"3200K", 0, none},
        {"3200k", red_icon(), k3200},
        {"White 5600 K", red_icon(), k5600},
        {"3200, warm", red_icon(), k3200},
        {"CTB5600", red_icon(), k5600},
        {"12000K", red_icon(), colour_planck_xy(12000)},
        {"CTO 320", red_icon(), red},
        {"0000K", red_icon(), red},
    };
    for (const auto &c : cases) {
        PersonRange range = {};
        range.icon = c.icon;
        snprintf(range.name, sizeof range.name, "%s", c.name);
        EXPECT_THAT(range_colour_xy(range), At(c.xy.x, c.xy.y)) << c.name;
    }
}
