// Shows how Sceniva draws a fixture: its type, sizes, lenses and cells, and what it makes of its DMX.
//
//   fixture_scene -d data/user "Generic_LED Bar_8 cells 26ch"            at its default levels
//   fixture_scene -d data/user Generic_Scanner_11ch --set 1=0 --set 3=255     channels by hand

#include <QCommandLineParser>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/personality/index/index.h"
#include "sceniva/scene/decode/decoder_set.h"
#include "sceniva/scene/fixture/fixture_templates.h"
#include "tools/common/fixture_levels.h"
#include "tools/probes/sceniva/fixture_state.h"

namespace
{

const char *const LENS_KINDS[] = {"no", "spot", "beam", "wash", "LED", "emitter"};
const char *const BODIES[] = {"none",        "matrix",     "tilt bar",    "spot",    "wash",    "beam",
                              "LED",         "rings",      "string",      "scanner", "profile", "PAR64 long",
                              "PAR64 short", "PAR56 long", "PAR56 short", "blinder"};

void print_size(const char *name, const QVector3D &size)
{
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
        printf(i ? "element %zu: channels" : "body: channels", i);
        for (uint32_t channel : sets[i].channels)
            printf(" %u", channel + 1);
        printf("\n");
    }
}

int refuse(const char *reason, const QString &text)
{
    fprintf(stderr, "%s: %s\n", qPrintable(text), reason);
    return 2;
}

int show_fixture(const QString &name, const QStringList &settings)
{
    const Personality *person = load_fixture(name);
    if (!person)
        return refuse("no such fixture", name);
    if (!wait_for_controllers(person) ||
        (person->element_person && !wait_for_controllers(person->element_person)))
        return refuse("its colours could not be worked out", name);
    std::vector<uint8_t> levels = default_levels(*person);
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
    head.beamAngle = person->zoom_max > 0 ? person->zoom_max : 30;
    fixture->update(head);
    fixture->placementChanged();

    print_spec(spec);
    print_channels(sets);
    showFixtureDmx(*fixture, sets, levels, true);
    fixture->advance(60000); // heads that tilt on their own take their time
    print_state(stdout, *fixture);
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser options;
    options.addHelpOption();
    options.addPositionalArgument("fixture", "a file, or its name in the library", "FIXTURE");
    options.addOptions({{{"d", "data"}, "the data directory, instead of this folder", "FOLDER"},
                        {"set", "a channel by hand", "CHANNEL=LEVEL"}});
    options.process(application);
    if (options.positionalArguments().size() != 1)
        options.showHelp(2);

    QString fixture = options.positionalArguments()[0];
    if (QFileInfo(fixture).isFile())
        fixture = QFileInfo(fixture).absoluteFilePath();
    if (!QDir::setCurrent(options.isSet("data") ? options.value("data") : "."))
        return refuse("no such folder", options.value("data"));
    engine_set_universes(400);
    headidx_generate_default();

    // Mistakes in the fixture's description.
    auto *log = new Logger;
    log->file.open(stderr, QIODevice::WriteOnly);
    log->setLevelEnabled(LEVEL_DEBUG, true);
    Logger::install(log);

    head_controllers_create();
    const int status = show_fixture(fixture, options.values("set"));
    gamut_thread_stop_wait(2000);
    return status;
}
