// Shows how Sceniva draws a fixture: its type, sizes, lenses and cells, and what it makes of its DMX.
//
//   fixture_scene -d data/user "Generic_LED Bar_8 cells 26ch"            at its default levels
//   fixture_scene -d data/user Generic_Scanner_11ch --set 1=0 --set 3=255     channels by hand

#include <cmath>

#include "engine/foundation/tables/engine_size.h"
#include "sceniva/scene/decode/decoder_set.h"
#include "sceniva/scene/fixture/fixture_templates.h"
#include "sceniva/scene/fixture/moving_head_render_object.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"
#include "tools/common/fixture_levels.h"

namespace
{

// Loads a fixture, feeds it DMX levels and prints what the render object makes of them.
// show_fixture goes the whole way: it finds the personality, changes its default levels by the
// settings, builds the decoder sets and the spec, makes the object from that spec, decodes the
// levels and lets time pass. The state is printed last, because the print functions only read the
// values that the object has reached by then.
const char *const LENS_KINDS[] = {"no", "spot", "beam", "wash", "LED", "emitter"};
// The place in the list is the templateType: 9 prints scanner and 15 blinder. An entry put in or
// taken out would give wrong names to those after it. LENS_KINDS is read by lensKind in the same
// way.
const char *const BODIES[] = {"none",        "matrix",     "tilt bar",    "spot",    "wash",    "beam",
                              "LED",         "rings",      "string",      "scanner", "profile", "PAR64 long",
                              "PAR64 short", "PAR56 long", "PAR56 short", "blinder"};

void print_element(const FixtureElement &element)
{
    // The part is held between 0 and 1 first, as a larger one would need more than two hex digits:
    // 0.5 becomes 128 and prints 80, while 1.2 prints ff.
    const auto hex = [](float part) { return unsigned(std::lround(qBound(0.0f, part, 1.0f) * 255)); };
    printf("%3.0f %% #%02x%02x%02x, %.1f degrees", double(element.intensity()) * 100, hex(element.red),
           hex(element.green), hex(element.blue), double(element.beamAngle));
    if (!element.shutterPhase)
        printf(", dark");
    // An id of 0 means that the slot has no image.
    for (int slot : {1, 2})
        if (const ElementImage image = element.selectIds(slot); image.id)
            printf(", image %x at %.0f", image.id, double(image.angle));
    if (element.prismSlot)
        printf(", prism %x at %.0f", unsigned(element.prismSlot), double(element.prismAngle));
    if (element.effectSlot)
        printf(", effect %x at %.0f", unsigned(element.effectSlot), double(element.effectAngle));
    if (element.iris < 1)
        printf(", iris %.2f", double(element.iris));
    if (element.frost > 0)
        printf(", frost %.2f", double(element.frost));
    // The first four entries of framing say how far the blades are in, and the next four hold the
    // value printed after "at" for the same blade. A blade at 1 is out and not printed; one at 0.4
    // prints (1 - 0.4) / 2 = 0.30, and 0.50 is printed for 0.
    for (int blade = 0; blade < 4; ++blade)
        if (element.framing[blade].current < 1)
            printf(", blade %d in %.2f at %.0f", blade + 1, double(1 - element.framing[blade].current) / 2,
                   double(element.framing[4 + blade].current));
    printf("\n");
}

void print_state(FixtureRenderObject &fixture)
{
    // The casts give null for other kinds of fixture, which then print no such line. A multi tilt
    // bar has one pan for the whole, and its tilts follow with the lenses.
    if (const auto *head = dynamic_cast<MovingHeadRenderObject *>(&fixture))
        printf("pan %.1f, tilt %.1f degrees\n", double(head->pan.current), double(head->tilt.current));
    if (const auto *bar = dynamic_cast<MultiTiltRenderObject *>(&fixture))
        printf("pan %.1f degrees\n", double(bar->pan.current));
    for (size_t i = 0; i < fixture.lenses.size(); ++i) {
        const FixtureElement &lens = fixture.lenses[i];
        printf("lens %2zu at", i + 1);
        for (const QVector3D &place : lens.cellPositions) {
            // Cell positions are relative to the first element, so its offset is added to each.
            const QVector3D inHead = fixture.firstElementOffset + place;
            printf(" (%.3f, %.3f, %.3f)", double(inHead.x()), double(inHead.y()), double(inHead.z()));
        }
        // tilts is read with the number of the lens, so a bar must have a tilt for each of its
        // lenses.
        if (const auto *bar = dynamic_cast<MultiTiltRenderObject *>(&fixture))
            printf(" tilted %.1f", double(bar->tilts[i].tilt.current));
        printf(": ");
        print_element(lens);
    }
    for (size_t i = 0; i < fixture.beams.size(); ++i) {
        printf("beam %2zu: ", i + 1);
        print_element(fixture.beams[i]);
    }
}

void print_size(const char *name, const QVector3D &size)
{
    // isNull holds only when all three sizes are 0, which stands for a part that the fixture
    // lacks.
    if (!size.isNull())
        printf("  %-6s %.3f wide, %.3f high, %.3f deep\n", name, double(size.x()), double(size.y()),
               double(size.z()));
}

void print_spec(const FixtureTemplateSpec &spec)
{
    printf("%s, body: %s, lenses: %s of %.3f m\n", fixture_type_text(spec.fixtureType),
           BODIES[spec.templateType], LENS_KINDS[spec.lensKind], double(spec.lensSize));
    print_size("base", spec.baseSize);
    print_size("head", spec.headSize);
    if (spec.armLength > 0)
        printf("  yoke   arms %.3f long, %.3f thick, %.3f deep\n", double(spec.armLength),
               double(spec.armWidth), double(spec.yokeDepth));
    // The speed is kept per millisecond: 0.18 prints as 180 a second.
    if (spec.panRange || spec.tiltRange)
        printf("  pans %d and tilts %d degrees, %.0f a second\n", spec.panRange, spec.tiltRange,
               double(spec.panTiltSpeed) * 1000);
    const std::pair<bool, const char *> shared[] = {{spec.hasIntensity, "intensity"},
                                                    {spec.hasZoom, "zoom"},
                                                    {spec.hasShutter, "shutter"},
                                                    {spec.hasGobo, "gobos"},
                                                    {spec.hasColourMix, "colour"}};
    for (const auto &[has, name] : shared)
        if (has)
            printf("  one %s for all elements\n", name);
}

void print_channels(const std::vector<DecoderSet> &sets)
{
    for (size_t i = 0; i < sets.size(); ++i) {
        // Set 0 belongs to the body, so element 1 has set 1 and i needs no correction. The text
        // for the body has no place for i, and printf ignores an argument too many.
        printf(i ? "element %zu: channels" : "body: channels", i);
        // Channels are kept from 0 and printed from 1.
        for (uint32_t channel : sets[i].channels)
            printf(" %u", channel + 1);
        printf("\n");
    }
}

int show_fixture(const QString &name, const QStringList &settings)
{
    const Personality *person = load_fixture(name);
    if (!person)
        return refuse("no such fixture", name);
    // Elements can have a personality of their own, and then the colours of both must be ready
    // before anything is decoded.
    if (!wait_for_controllers(person) ||
        (person->element_person && !wait_for_controllers(person->element_person)))
        return refuse("its colours could not be worked out", name);
    std::vector<uint8_t> levels = default_levels(*person);
    // The first setting that can't be used ends the run, before the fixture is built.
    for (const QString &setting : settings)
        if (!set_level(setting, levels))
            return refuse("no such channel or level", setting);

    FixtureTemplateSpec spec;
    std::vector<DecoderSet> sets;
    const uint32_t elements = buildDecoderSets(*person, spec, sets);
    const auto fixture = makeFixtureTemplate(*person, elements, spec);
    if (!fixture)
        return refuse("not drawn as a fixture", name);
    HeadItemSpec head;
    // A fixture without a positive zoom_max gets a beam of 30 degrees.
    head.beamAngle = person->zoom_max > 0 ? person->zoom_max : 30;
    fixture->update(head);
    fixture->placementChanged();

    print_spec(spec);
    print_channels(sets);
    showFixtureDmx(*fixture, sets, levels, true);
    fixture->advance(60000); // heads that tilt on their own take their time
    print_state(*fixture);
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    engine_set_universes(400);
    QCommandLineParser options;
    // The options are parsed inside try_out_fixture, so the lambda keeps a reference and asks for
    // the values of "set" only when it is called.
    return try_out_fixture(options,
                           [&](const QString &name) { return show_fixture(name, options.values("set")); });
}
