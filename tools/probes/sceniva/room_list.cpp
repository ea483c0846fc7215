// Lists what stands in a show's room, then shows its fixtures as DMX comes in from the network.
//
//   room_list -d data/user my.shw                       only the list
//   tools/stage room_list -d data/user my.shw -s 10 --sacn    ten seconds of it; sACN universe 1 is the first
//
// The protocol is that on which the show's console sends. It broadcasts, so listen only inside tools/stage.

#include <QApplication>
#include <QCommandLineParser>
#include <QMutexLocker>
#include <QTimer>
#include <map>

#include "engine/dmxnet/universes.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/objects/room_objects.h"
#include "sceniva/scene/room/room.h"
#include "tools/probes/sceniva/fixture_state.h"
#include "tests/support/sceniva/installation.h"

namespace
{

// Prints the items of a show's room and, on request, the state of its fixtures while DMX arrives.
// After the load and one engine tick, print_room writes the list. If a time was given, follow runs
// the event loop: updates from the engine are applied to the items as they come, and once a second
// print_changes writes the fixtures whose text differs from what it last printed. Switching to
// sACN has to come after the load and before listening.
const char *kind_name(const RenderObject &item)
{
    switch (item.renderKind()) {
    case RENDER_CURVED_TRUSS:
        return "curved truss";
    case RENDER_DRAPE:
        return "drape";
    case RENDER_FORM:
        return "form";
    case RENDER_HIDDEN:
        return "hidden rig";
    case RENDER_MODEL:
        return "model";
    case RENDER_PIPE:
        return "pipe";
    case RENDER_STRAIGHT_TRUSS:
        return "truss";
    // Whatever isn't named above is listed as a fixture.
    default:
        return "fixture";
    }
}

void print_vector(const char *name, const QVector3D &vector)
{
    printf("  %s %.2f %.2f %.2f", name, double(vector.x()), double(vector.y()), double(vector.z()));
}

void print_item(const RenderObject &item)
{
    printf("%5u %-12s %-16s", item.id, kind_name(item), qPrintable(item.name));
    print_vector("at", item.position);
    print_vector("turned", item.rotationAngles);
    print_vector("size", item.size);
    // Item number 0 means that it hangs on nothing.
    if (item.attachedTo)
        printf("  on %u", item.attachedTo);
    if (item.hasElements()) {
        // static_cast checks nothing at run time. It relies on hasElements being true for
        // FixtureRenderObject and its subclasses alone; print_changes does the same.
        const auto &fixture = static_cast<const FixtureRenderObject &>(item);
        printf("  head %u, DMX %u.%u, %u elements", fixture.headNumber, fixture.dmxUniverse,
               fixture.dmxChannel, fixture.elementCount());
    }
    if (!item.resourcePath().isEmpty())
        printf("  %s", qPrintable(item.resourcePath()));
    printf("\n");
}

void print_room(const Vis::Room &room)
{
    printf("room");
    print_vector("size", room.dimensions);
    print_vector("datum", room.datum);
    printf(", %zu items, %zu tracker zones, %zu groups\n", room.items.size(), room.trackerZones.size(),
           room.groupIds().size());
    for (const auto &[id, item] : room.items)
        print_item(*item);
}

QByteArray state_of(FixtureRenderObject &fixture)
{
    char *text = nullptr;
    size_t size = 0;
    FILE *out = open_memstream(&text, &size);
    print_state(out, fixture);
    // The stream sets text and size for good only when it is flushed or closed, so they mustn't be
    // read earlier. The buffer is then ours: QByteArray copies it before free releases it.
    fclose(out);
    const QByteArray state(text, int(size));
    free(text);
    return state;
}

void print_changes(const Vis::Room &room)
{
    // The last printed text of each item, kept between calls. An item not seen before has an empty
    // entry, so the first call prints each fixture that has any state.
    static std::map<uint32_t, QByteArray> shown;
    for (const auto &[id, item] : room.items) {
        if (!item->hasElements())
            continue;
        auto &fixture = static_cast<FixtureRenderObject &>(*item);
        QByteArray state = state_of(fixture);
        if (shown[id] == state)
            continue;
        printf("head %u, item %u\n%s", fixture.headNumber, id, state.constData());
        // Only after the printing, since the move takes the text out of state.
        shown[id] = std::move(state);
    }
    fflush(stdout);
}

void listen_to_sacn()
{
    constexpr uint32_t address = 0xF;
    // Keeps the low four bits and drops the others before the sACN bit goes in: of 0x123 only 0x3
    // remains. Other outputs that the show had set are thereby switched off.
    for (uint32_t &flags : uni_setup_flags)
        flags = (flags & address) | UF_SACN_OUT;
    vis_setup_input_universes(MAX_UNIVERSES, 0);
}

void follow(Vis::Room &room, int seconds)
{
    // Without a context object the lambda runs in whichever thread emits the signal, so the items
    // must be updated under the room's mutex.
    QObject::connect(&room, &Vis::Room::roomHasBeenUpdated, [&room] {
        const QMutexLocker lock(&room.mutex);
        room.updateItems(); // as the views do
    });
    QTimer second;
    QObject::connect(&second, &QTimer::timeout, [&room] { print_changes(room); });
    second.start(1000);
    // The extra half second keeps the end clear of the last printing: with 10 seconds the timer
    // fires at 1000 to 10000 ms, and the loop ends at 10500.
    QTimer::singleShot(seconds * 1000 + 500, qApp, &QCoreApplication::quit);
    QCoreApplication::exec();
}

} // namespace

int main(int argc, char **argv)
{
    // Qt chooses its platform while the application is constructed, so the variable must be set
    // before that. This lets the list be made without a display.
    if (qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    QApplication::setApplicationName("room_list");
    QCommandLineParser parser;
    parser.addPositionalArgument("show", "The show file.");
    parser.addOptions({{"d", "The data directory that its fixtures come from.", "folder"},
                       {"s", "How long to listen.", "seconds", "0"},
                       {"sacn", "Listen to sACN, whatever the show says."}});
    parser.addHelpOption();
    parser.process(app);
    if (parser.positionalArguments().size() != 1)
        parser.showHelp(2);
    const QByteArray show = QFileInfo(parser.positionalArguments()[0]).absoluteFilePath().toUtf8();
    const QString data = parser.isSet("d") ? QDir(parser.value("d")).absolutePath() : QString();

    const Installation installation(data);
    vis_start_engine();
    if (!show_file_has_version(show)) {
        fprintf(stderr, "%s is not a show\n", show.constData());
        return 2;
    }
    snprintf(show_load_path, sizeof show_load_path, "%s", show.constData());
    vis_load_show_single();
    if (parser.isSet("sacn"))
        listen_to_sacn();

    const auto settings = vis_settings();
    const auto room = vis_room(0);
    vis_tick();
    print_room(*room);
    // The default "0", and text that isn't a number, give 0, and the program ends after the list.
    if (const int seconds = parser.value("s").toInt())
        follow(*room, seconds);
    vis_shutdown();
    return 0;
}
