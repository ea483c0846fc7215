// Measures how long Sceniva's window keeps its user waiting:
//
//   tools/stage build/release/bin/picture_delay -d data/user data/user/show/demo.shw
//   tools/stage build/release/bin/picture_delay -d data/user data/user/show/demo.shw --heads 1000 -n 0
//
// For the first picture. For a level, from its packet to the screen: it puts all intensities up and down, as
// a console does, and looks at the screen after each frame. For an answer, while all heads are lit. Status 1
// when more than two ticks passed until the room had a level, more than two frames until it was seen, or more
// than 50 ms until the window answered.
#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/scene/link/console_link.h"
#include "sceniva/shell/view/view.h"
#include "sceniva/shell/window/vis_window.h"
#include "tests/support/sceniva/installation.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QMenuBar>
#include <QScreen>
#include <QTimer>
#include <QUdpSocket>
#include <algorithm>
#include <cstdio>
#include <numeric>

namespace
{

// Runs the visualiser's engine and window in this process, sends levels to it through a local UDP
// socket and times what follows. main loads the show, waits for the first picture, opens the link
// and then runs levelsAreInTime, which repeats measure, and answersAreInTime, which looks for gaps
// in the event loop. All waiting goes through runFor and runUntil, which keep Qt's events moving;
// a plain sleep would hold up the window that is being measured.
constexpr int LINK_PORT = 4912;
// PATIENCE_MS is five minutes, far above the limits below, so that a wait for something that never
// comes still ends.
constexpr int PAUSE_MS = 700, PATIENCE_MS = 300000;
constexpr int LOOK_MS = 2, REPAINT_MS = 100;
constexpr int MOST_TICKS = 2, MOST_FRAMES = 2, MOST_ANSWER_MS = 50;
// The brightness is a mean over the whole view, where a few lit beams count for little; 0.2 is
// less than a thousandth of the range.
constexpr double LEAST_CHANGE = 0.2; // of 255

void sendUniverse(int universe, const uint8_t *levels)
{
    static QUdpSocket socket;
    // Bytes that are not set here stay 0. The universe starts at byte 10 and the levels fill bytes
    // 34 to 545.
    uint8_t packet[547] = {'S', 'W', 'Y', 'G', 1, 0, 8};
    put_le16(packet + 10, universe);
    std::copy_n(levels, 512, packet + 34);
    socket.writeDatagram(reinterpret_cast<char *>(packet), sizeof packet, QHostAddress::LocalHost, LINK_PORT);
}

void sendIntensities(bool up)
{
    // Starting from a copy of the present input leaves channels without a patched head as they
    // are.
    std::vector<uint8_t> levels(dmx_input_buffer, dmx_input_buffer + channel_count);
    int last = 0;
    for (const HeadRecord *head = patched_channels; head; head = head->next_patched) {
        const bool intensity = head->attribute == ATTRIB_INTENSITY;
        // The index counts from 1: a head at 513 sets levels[512] and makes universe 1 the last to
        // be sent. What isn't an intensity goes to its default, so that up and down differ in the
        // intensities alone.
        levels[head->index - 1] = uint8_t(intensity ? (up ? 255 : 0) : head->default_value);
        last = std::max(last, int(head->index - 1) / 512);
    }
    for (int universe = 0; universe <= last; ++universe)
        sendUniverse(universe, levels.data() + universe * 512);
}

void runFor(int milliseconds)
{
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

void runUntil(const auto &condition)
{
    // The condition is tried first, so one that holds already costs no wait. It is tried again
    // after each batch of events, and may itself do work.
    QElapsedTimer timer;
    for (timer.start(); !condition() && timer.elapsed() < PATIENCE_MS;)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

// Behind those of the show.
bool addHeads(int count)
{
    Personality *type = pers_load_file(datadir_file_path_c("show/heads/Generic_Moving Spot_31ch.hed"));
    // The first channel behind the show's universes: after 3 of them it is 3 * 512 + 1 = 1537. The
    // heads follow without gaps, so with 31 channels the second starts at 1568. With a count of 0
    // the loop doesn't run, and a missing fixture file does no harm.
    const int first = int(vis_show_universes()) * 512 + 1;
    constexpr int FIRST_NUMBER = 10001;
    option_visualiser |= VISUALISER_AUTO_INSERT;
    for (int head = 0; head < count; ++head)
        if (!type || !patch_place_head(first + head * type->channel_count, type, FIRST_NUMBER + head))
            return false;
    rebuildDmxMap();
    return true;
}

// What stands on the screen, as one number.
double brightness(const QWidget &view)
{
    // The picture is taken from the screen and not from the widget, so the view has to be visible
    // and uncovered.
    const QPoint corner = view.mapToGlobal({0, 0});
    const QImage picture = QGuiApplication::primaryScreen()
                               ->grabWindow(0, corner.x(), corner.y(), view.width(), view.height())
                               .toImage()
                               .convertToFormat(QImage::Format_Grayscale8);
    // Every fourth pixel of every fourth row is enough: 1280 by 720 gives 320 * 180 = 57600
    // samples, which is also the divisor below.
    double sum = 0;
    for (int y = 0; y < picture.height(); y += 4)
        for (int x = 0; x < picture.width(); x += 4)
            sum += picture.constScanLine(y)[x];
    return sum / (picture.width() / 4.0 * picture.height() / 4);
}

// In measure, ticks also serves as a mark: while it is 0, the room hasn't had the new level.
struct Delay {
    int ticks = 0;  // that began until the room had the level
    int frames = 0; // that came to the screen from then on, the first with the new level included
    int milliseconds = 0;
};

// A random pause before it makes packets meet every moment of a tick and of a frame.
Delay measure(Vis::View &view, bool up)
{
    runFor(PAUSE_MS + rand() % 1000);
    const double before = brightness(view);
    const std::vector<uint8_t> levels(dmx_input_buffer, dmx_input_buffer + channel_count);
    const uint64_t tick = engine_tick;
    Delay delay;
    bool changed = false;
    QElapsedTimer timer;
    // Both connections hang on this object and end with it. It is declared after the values that
    // the lambdas refer to, so it is destroyed before them.
    QObject watch;
    const auto room = vis_room(0);
    QObject::connect(room.get(), &Vis::Room::roomHasBeenUpdated, &watch, [&] {
        // A level that arrives within the tick of sending counts as 1; from tick 100 to 102 it is
        // 3. Later updates don't change the number.
        if (!delay.ticks && !std::equal(levels.begin(), levels.end(), dmx_input_buffer))
            delay.ticks = int(engine_tick - tick) + 1;
    });
    QObject::connect(&view, &QOpenGLWidget::frameSwapped, &watch, [&] {
        if (changed)
            return;
        // The frame that shows the change is still counted below, because the return above takes
        // effect only from the next one. Frames before the room had the level add nothing.
        changed = std::abs(brightness(view) - before) > LEAST_CHANGE;
        delay.frames += delay.ticks > 0;
        delay.milliseconds = int(timer.elapsed());
    });
    timer.start();
    sendIntensities(up);
    runUntil([&] { return changed; });
    return delay;
}

bool levelsAreInTime(Vis::View &view, int packets)
{
    Delay worst;
    for (int i = 0; i < packets; ++i) {
        // Begins with up, as main has put the intensities down before, so that each packet changes
        // the picture.
        const Delay delay = measure(view, i % 2 == 0);
        std::printf("%d ticks, %d frames, %d ms\n", delay.ticks, delay.frames, delay.milliseconds);
        worst.ticks = std::max(worst.ticks, delay.ticks);
        worst.frames = std::max(worst.frames, delay.frames);
        worst.milliseconds = std::max(worst.milliseconds, delay.milliseconds);
    }
    if (packets)
        std::printf("At most %d ticks, %d frames, %d ms\n", worst.ticks, worst.frames, worst.milliseconds);
    return worst.ticks <= MOST_TICKS && worst.frames <= MOST_FRAMES;
}

// How long the events of a user would have waited. The menu bar is painted as under a moving mouse.
bool answersAreInTime(const VisWindow &window, int seconds)
{
    sendIntensities(true);
    std::vector<double> waits;
    QElapsedTimer since;
    QTimer look, mouse;
    look.setTimerType(Qt::PreciseTimer);
    // The timer is due every 2 ms, so a much longer gap is time in which the event loop was busy
    // and a click would have waited too.
    look.callOnTimeout([&] {
        waits.push_back(double(since.nsecsElapsed()) / 1e6);
        since.start();
    });
    mouse.callOnTimeout([bar = window.findChild<QMenuBar *>()] { bar->update(); });
    since.start();
    look.start(LOOK_MS);
    mouse.start(REPAINT_MS);
    runFor(seconds * 1000);
    // The stretch since the last call counts as well, or a block at the very end would go unseen.
    // It also gives back() an element when the timer never fired.
    waits.push_back(double(since.elapsed()));

    std::sort(waits.begin(), waits.end());
    // Exactly 50 ms is still in time: of 3, 50 and 80 only 80 is late.
    const auto late = std::upper_bound(waits.begin(), waits.end(), double(MOST_ANSWER_MS));
    std::printf("Answers in %d s: the slowest after %.0f ms; %d took over %d ms, %.0f ms in all\n", seconds,
                waits.back(), int(waits.end() - late), MOST_ANSWER_MS,
                std::accumulate(late, waits.end(), 0.0));
    return late == waits.end();
}

// Tells how long the step took that ends here.
void step(const char *name)
{
    static QElapsedTimer timer;
    // Set up once, on the first call: the comma starts the timer and gives 0. main therefore calls
    // with nullptr before it makes the application, which sets the mark and prints nothing.
    static qint64 before = (timer.start(), 0);
    const qint64 now = timer.elapsed();
    if (name)
        std::printf("%5lld ms %+6lld  %s\n", now, now - before, name);
    before = now;
}

void awaitFirstPicture(Vis::View &view)
{
    QObject watch;
    bool asked = false, seen = false;
    QObject::connect(&view, &Vis::View::finishedInitialising, &watch, [] { step("shaders and textures"); });
    QObject::connect(&view, &Vis::View::prepareRenderGL3, &watch, [&] {
        // Only the first request to render is a step of its own.
        if (!std::exchange(asked, true))
            step("renderers");
    });
    QObject::connect(&view, &QOpenGLWidget::frameSwapped, &watch, [&] {
        if (!asked)
            return;
        // A mean above 1 of 255 counts as a picture. Darker frames are reported, and the wait goes
        // on.
        seen = brightness(view) > 1;
        step(seen ? "first picture" : "a black frame");
    });
    runUntil([&] { return seen; });
}

} // namespace

int main(int argc, char **argv)
{
    step(nullptr);
    QApplication app(argc, argv);
    QApplication::setApplicationName("picture_delay");
    QCommandLineParser parser;
    parser.addPositionalArgument("show", "The show file.");
    parser.addOptions({{"d", "The data directory that its fixtures come from.", "folder"},
                       {"n", "How many packets.", "count", "20"},
                       {"heads", "Moving heads to add to the show.", "count", "0"},
                       {"seconds", "How long to watch the window's answers.", "count", "20"},
                       {"size", "The window's width.", "pixels", "1280"}});
    parser.addHelpOption();
    parser.process(app);
    if (parser.positionalArguments().isEmpty())
        parser.showHelp(2);
    const QByteArray show = QFileInfo(parser.positionalArguments()[0]).absoluteFilePath().toUtf8();
    const Installation installation(parser.isSet("d") ? QDir(parser.value("d")).absolutePath() : QString());
    step("Qt, and a copy of the data directory");

    vis_start_engine();
    snprintf(show_load_path, sizeof show_load_path, "%s", show.constData());
    vis_load_show_single();
    if (!addHeads(parser.value("heads").toInt()))
        return 2;
    step("engine and show");
    auto settings = vis_settings();
    auto window = std::make_unique<VisWindow>();
    const int width = parser.value("size").toInt();
    window->resize(width, width * 5 / 8);
    window->show();
    step("window");
    Vis::View &view = *window->findChild<Vis::View *>();
    awaitFirstPicture(view);

    // runUntil calls the function itself, again after each batch of events, until it reports
    // success.
    runUntil(vislink_open_socket);
    sendIntensities(false);
    const bool levels = levelsAreInTime(view, parser.value("n").toInt());
    const bool answers = answersAreInTime(*window, parser.value("seconds").toInt());
    // The window goes before the settings, and both go before the engine stops, in reverse order
    // of their making. The two results were stored first, so the second test runs even if the
    // first fails.
    window.reset();
    settings.reset();
    vis_shutdown();
    return !levels || !answers;
}
