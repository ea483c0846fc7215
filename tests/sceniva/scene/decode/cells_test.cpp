// Each cell of a fixture shows the colour that its own bytes ask for.

#include "sceniva/scene/decode/decoder_set.h"

#include <QCoreApplication>
#include <QElapsedTimer>

#include <gmock/gmock.h>

#include "engine/personality/controllers/head_controllers.h"
#include "engine/personality/icons/builtin_colours.h"
#include "sceniva/scene/fixture/fixture_templates.h"
#include "tests/support/fixture.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// With HEAD_OPTIONS_RGB these three are read as red, green and blue; without it they take colour
// away, as in the mixed fixture below.
const std::vector<TestChannel> RGB = {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}, {ATTRIB_YELLOW}};
constexpr uint32_t OPEN = 255;

std::vector<TestChannel> operator+(std::vector<TestChannel> a, const std::vector<TestChannel> &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

std::vector<TestChannel> rgb_of(uint16_t element)
{
    std::vector<TestChannel> channels = RGB;
    for (TestChannel &channel : channels)
        channel.element = element;
    return channels;
}

// Makes a head with three cells in a row, three channels each. own holds the channels of the head
// itself, and layout tells whether the cells come before or after them or own is repeated for each
// cell; in that last case cell may be null.
Personality *with_cells(const char *name, uint32_t layout, const std::vector<TestChannel> &own,
                        Personality *cell)
{
    Personality *person = make_personality("Acme", name, own, layout | HEAD_OPTIONS_RGB);
    person->element_count = person->matrix_width = 3;
    person->matrix_height = 1;
    person->element_channels = 3;
    person->element_person = cell;
    return person;
}

// Starts the controllers and waits, for a minute at most, until each personality in the list has a
// complete entry.
void wait_for_controllers()
{
    head_controllers_create();
    const auto complete = [] {
        for (const Personality *person = personalities; person; person = person->next)
            if (!controllers_entry_complete(head_controllers_for(person)))
                return false;
        return true;
    };
    QElapsedTimer clock;
    for (clock.start(); !complete() && clock.elapsed() < 60000;)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
    ASSERT_TRUE(complete());
}

// "R", "G" and "B" for what shows a strong and clean colour.
std::string colours_of(const std::vector<FixtureElement> &elements)
{
    std::string text;
    for (const FixtureElement &e : elements) {
        const float parts[] = {e.red, e.green, e.blue};
        char name = '-';
        // The other two parts are found by going round: for green, i = 1, they are 2 and 0. {1,
        // 0.1, 0.1} gives R, while yellow {1, 1, 0} keeps the dash, so each element has its place
        // in the text.
        for (int i = 0; i < 3; ++i)
            if (parts[i] > 0.8f && parts[(i + 1) % 3] < 0.3f && parts[(i + 2) % 3] < 0.3f)
                name = "RGB"[i];
        text += name;
    }
    return text;
}

// Builds one drawable fixture from its personality. buildDecoderSets() comes first because it
// fills spec and counts the elements, and both go into the template. The sets are kept because
// each show() decodes with them.
struct Drawn {
    explicit Drawn(const Personality &person)
    {
        FixtureTemplateSpec spec;
        const uint32_t elements = buildDecoderSets(person, spec, sets);
        fixture = makeFixtureTemplate(person, elements, spec);
        fixture->update({});
    }
    bool show(const std::vector<uint8_t> &dmx)
    {
        return showFixtureDmx(*fixture, sets, dmx, true).has_value();
    }

    std::vector<DecoderSet> sets;
    std::unique_ptr<FixtureRenderObject> fixture;
};

} // namespace

TEST(Cells, ShowTheirOwnColoursInOrder)
{
    EmptyPatch patch;
    const std::vector<TestChannel> dimmer = {{ATTRIB_INTENSITY}};
    const std::vector<TestChannel> numbered = rgb_of(1) + rgb_of(2) + rgb_of(3);
    Personality *cell = make_personality("Acme", "Pixel", RGB, HEAD_OPTIONS_RGB);
    Personality *rings =
        make_personality("Acme", "Rings", dimmer + numbered + std::vector<TestChannel>{{ATTRIB_PAN}},
                         HEAD_OPTIONS_DUP | HEAD_OPTIONS_RGB);
    rings->body.shape = SHAPE_LED_RINGS;
    Personality *wash =
        make_personality("Acme", "Wash", dimmer + numbered + std::vector<TestChannel>{{ATTRIB_PAN}},
                         HEAD_OPTIONS_DUP | HEAD_OPTIONS_RGB);
    wash->body.shape = SHAPE_YOKE_WASH; // one lens for all cells
    // Lengths add up from the parts: 3 cells of 3 channels are 9, a dimmer makes 10 and pan 11.
    // The repeated heads have no dimmer, so their dimmerAt of 0 falls on the first red byte, which
    // becomes 255 anyway.
    const struct {
        Personality *person;
        size_t dimmerAt, cellsAt, length;
    } cases[] = {
        {with_cells("Before", HEAD_OPTIONS_BEFORE, dimmer, cell), 9, 0, 10},
        {with_cells("After", HEAD_OPTIONS_AFTER, dimmer, cell), 0, 1, 10},
        {with_cells("Repeat", HEAD_OPTIONS_REPEAT, RGB, nullptr), 0, 0, 9},
        {with_cells("Repeat cell", HEAD_OPTIONS_REPEAT, RGB, cell), 0, 0, 9},
        {make_personality("Acme", "Numbered", dimmer + numbered, HEAD_OPTIONS_DUP | HEAD_OPTIONS_RGB), 0, 1,
         10},
        {rings, 0, 1, 11},
        {wash, 0, 1, 11},
    };
    wait_for_controllers();
    for (const auto &c : cases) {
        const char *name = c.person->short_name;
        Drawn drawn(*c.person);
        std::vector<uint8_t> dmx(c.length);
        dmx[c.dimmerAt] = OPEN;
        // Steps of 4 go to the next cell and the next colour at once: with cellsAt 1 the bytes are
        // 1, 5 and 9, the first cell's red, the second's green and the third's blue. Cells in the
        // wrong order or shifted by a channel wouldn't read RGB.
        for (size_t i = 0; i < 3; ++i)
            dmx[c.cellsAt + 4 * i] = 255; // red, green, blue
        drawn.show(dmx);
        // With one lens for all cells their colours are in beams; the single lens then shows the
        // first cell's, hence R.
        const bool shared = !drawn.fixture->beams.empty();
        EXPECT_EQ(colours_of(shared ? drawn.fixture->beams : drawn.fixture->lenses), "RGB") << name;
        if (shared) {
            EXPECT_EQ(colours_of(drawn.fixture->lenses), "R") << name;
            EXPECT_EQ(drawn.fixture->lenses[0].intensity(), 1) << name;
        } else if (c.person != rings) {
            EXPECT_LT(drawn.fixture->lenses[0].cellPositions[0].x(),
                      drawn.fixture->lenses[1].cellPositions[0].x())
                << name;
        }

        // Bytes that aren't there change nothing.
        dmx.assign(c.length, 0);
        // One byte short, so show() refuses them all. Taken as zeros they would give three dashes.
        dmx.pop_back();
        EXPECT_FALSE(drawn.show(dmx));
        EXPECT_EQ(colours_of(shared ? drawn.fixture->beams : drawn.fixture->lenses), "RGB") << name;
    }
}

// A plain fixture mixes its colour once, with the gel in front of it and the wheels behind.
TEST(Cells, WheelsAndMixedColoursCombine)
{
    EmptyPatch patch;
    const uint32_t orange = builtin_colour_id(0x0080FF);
    Fixture wheel("Acme", "Wheel");
    wheel.channel("Wheel", ATTRIB_COL1)
        .range("Open", 0, 9, RANGE_TYPE_COL_FIXED)
        .range("Colour", 10, 255, RANGE_TYPE_COL_FIXED, orange);
    Fixture mixed("Acme", "Mixed");
    mixed.channel("Cyan", ATTRIB_CYAN).channel("Magenta", ATTRIB_MAGENTA).channel("Yellow", ATTRIB_YELLOW);
    mixed.channel("Wheel", ATTRIB_COL1).range("Colour", 10, 255, RANGE_TYPE_COL_FIXED, orange);

    const auto shown = [](const Personality *person, const std::vector<uint8_t> &dmx) {
        Drawn drawn(*person);
        drawn.show(dmx);
        const FixtureElement &lens = drawn.fixture->lenses[0];
        return QVector3D(lens.red, lens.green, lens.blue);
    };
    const QVector3D expected = shown(wheel, {10}); // without controllers, from the table of colours
    // White would mean that the wheel showed nothing, and the comparisons below could then pass
    // without a colour.
    EXPECT_GT((expected - QVector3D(1, 1, 1)).length(), 0.1f);

    personalities = wheel; // only loaded ones get controllers
    wheel->next = mixed;
    wait_for_controllers();
    // The list is emptied before the two local fixtures in it go away.
    personalities = nullptr;
    // A part of 0.5 that both the table and the controller applied would come out as 0.25, far
    // beyond the 0.05 allowed.
    EXPECT_LT((shown(wheel, {10}) - expected).length(), 0.05f) << "counted twice?";
    EXPECT_LT((shown(mixed, {0, 0, 0, 0}) - QVector3D(1, 1, 1)).length(), 0.1f);
    EXPECT_LT((shown(mixed, {0, 0, 0, 10}) - expected).length(), 0.1f);
    EXPECT_LT(shown(mixed, {255, 0, 0, 0}).x(), 0.3f);
}

TEST(Cells, ElementsShareWhatTheirPartHasOnce)
{
    EmptyPatch patch;
    Personality *person = make_personality("Acme", "Bar",
                                           {{ATTRIB_SHUT},
                                            {ATTRIB_INTENSITY, 1},
                                            {ATTRIB_ZOOM, 1},
                                            {ATTRIB_INTENSITY, 2},
                                            {ATTRIB_INTENSITY, 3, 0, 1}}, // another part
                                           HEAD_OPTIONS_DUP);
    FixtureTemplateSpec spec;
    std::vector<DecoderSet> sets;
    // The count leaves out sets[0], which belongs to the body, so 3 elements make 4 sets.
    EXPECT_EQ(buildDecoderSets(*person, spec, sets), 3u);
    ASSERT_EQ(sets.size(), 4u);
    EXPECT_THAT(sets[0].channels, ElementsAre(0));
    EXPECT_THAT(sets[1].channels, ElementsAre(1, 2));
    // Element 2 has only an intensity of its own and borrows the zoom, channel 2, from element 1.
    // Element 3 is in another part and gets none.
    EXPECT_THAT(sets[2].channels, ElementsAre(3, 2));
    EXPECT_THAT(sets[3].channels, ElementsAre(4));
    // These flags tell what the body itself has, not what its elements have.
    EXPECT_TRUE(spec.hasShutter);
    EXPECT_FALSE(spec.hasIntensity || spec.hasZoom);
}
