// Measures how long a level takes from its packet to the picture on the screen, in engine ticks and frames:
//
//   tools/stage build/release/bin/picture_delay -d data/user data/user/show/demo.shw
//
// It puts all intensities up and down, as a console does, and looks at the screen after each frame. Status 1
// when more than two ticks passed until the room had a level, or more than two frames until it was seen.
#include "engine/dmxnet/universes.h"
#include "engine/dmxnet/wire.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/patch/heads.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/view/widget.h"
#include "tools/sceniva/installation.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QScreen>
#include <QThread>
#include <QUdpSocket>
#include <algorithm>
#include <cstdio>

namespace
{

// Sends level packets over the loopback to the engine in this same process and watches two places
// for their effect. The room's update signal tells when the input buffer has changed, and a grab
// of the screen after each swapped frame tells when the picture has. Each measure notes the old
// brightness, levels and tick before it sends anything, since all delays are counted from there.
// main alternates between up and down, keeps the worst values and turns them into the exit status.
constexpr int LINK_PORT = 4912;
constexpr int SETTLE_MS = 8000, PAUSE_MS = 700, PATIENCE_MS = 20000;
constexpr int MOST_TICKS = 2, MOST_FRAMES = 2;
constexpr double LEAST_CHANGE = 0.2; // of 255

void sendUniverse(int universe, const uint8_t *levels)
{
    static QUdpSocket socket;
    // Bytes not listed are zero. The universe, counted from 0, goes in at offset 10, low byte
    // first, and the levels fill 34 to 545 of the 547 bytes. The caller must supply 512 of them.
    uint8_t packet[547] = {'S', 'W', 'Y', 'G', 1, 0, 8};
    put_le16(packet + 10, universe);
    std::copy_n(levels, 512, packet + 34);
    socket.writeDatagram(reinterpret_cast<char *>(packet), sizeof packet, QHostAddress::LocalHost, LINK_PORT);
}

void sendIntensities(bool up)
{
    // Begins with the current levels, so channels that no patched head has are sent unchanged.
    std::vector<uint8_t> levels(dmx_input_buffer, dmx_input_buffer + channel_count);
    int last = 0;
    for (const HeadRecord *head = patched_channels; head; head = head->next_patched) {
        const bool intensity = head->attribute == ATTRIB_INTENSITY;
        levels[head->index - 1] = uint8_t(intensity ? (up ? 255 : 0) : head->default_value);
        // Indexes count from 1 and universes from 0: index 512 still belongs to universe 0, 513 to
        // universe 1. All universes up to the highest are sent, so channel_count has to cover the
        // last of them in full.
        last = std::max(last, int(head->index - 1) / 512);
    }
    for (int universe = 0; universe <= last; ++universe)
        sendUniverse(universe, levels.data() + universe * 512);
}

void runFor(int milliseconds)
{
    QElapsedTimer timer;
    // The sleep of 1 ms between rounds keeps the wait from taking a whole processor.
    for (timer.start(); timer.elapsed() < milliseconds; QThread::msleep(1))
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
}

// What stands on the screen, as one number.
double brightness(const QWidget &view)
{
    // The grab is of the whole screen, hence the global position. Anything that covers the view is
    // measured with it.
    const QPoint corner = view.mapToGlobal({0, 0});
    const QImage picture = QGuiApplication::primaryScreen()
                               ->grabWindow(0, corner.x(), corner.y(), view.width(), view.height())
                               .toImage()
                               .convertToFormat(QImage::Format_Grayscale8);
    double sum = 0;
    for (int y = 0; y < picture.height(); y += 4)
        for (int x = 0; x < picture.width(); x += 4)
            sum += picture.constScanLine(y)[x];
    // The mean of every fourth pixel in both directions, 0 to 255. A view of 640x400 gives 160 *
    // 100 = 16000 samples, so 13 of them turning from black to white add 3315 / 16000 = 0.207,
    // just over LEAST_CHANGE.
    return sum / (picture.width() / 4.0 * picture.height() / 4);
}

struct Delay {
    int ticks = 0;  // that began until the room had the level
    int frames = 0; // that still showed the old one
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
    // Context of both connections: the lambdas run in this thread and are disconnected when it is
    // destroyed, before the locals declared above it that they refer to.
    QObject watch;
    const auto room = vis_room(0);
    QObject::connect(room.get(), &Vis::Room::roomHasBeenUpdated, &watch, [&] {
        // Only the first update with different levels counts. If the tick number is still the
        // same, that is 1; one tick later it is 2, which MOST_TICKS still allows.
        if (!delay.ticks && !std::equal(levels.begin(), levels.end(), dmx_input_buffer))
            delay.ticks = int(engine_tick - tick) + 1;
    });
    QObject::connect(&view, &QOpenGLWidget::frameSwapped, &watch, [&] {
        if (changed)
            return;
        changed = std::abs(brightness(view) - before) > LEAST_CHANGE;
        // The frame that shows the change isn't counted: old, old, new gives 2. The time is
        // overwritten with each frame until then, so it ends as that of the new picture.
        delay.frames += !changed;
        delay.milliseconds = int(timer.elapsed());
    });
    timer.start();
    sendIntensities(up);
    while (!changed && timer.elapsed() < PATIENCE_MS)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
    return delay;
}

} // namespace

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    QApplication::setApplicationName("picture_delay");
    QCommandLineParser parser;
    parser.addPositionalArgument("show", "The show file.");
    parser.addOptions({{"d", "The data directory that its fixtures come from.", "folder"},
                       {"n", "How many packets.", "count", "20"},
                       {"size", "The view's width.", "pixels", "640"}});
    parser.addHelpOption();
    parser.process(app);
    if (parser.positionalArguments().isEmpty())
        parser.showHelp(2);
    const QByteArray show = QFileInfo(parser.positionalArguments()[0]).absoluteFilePath().toUtf8();
    const Installation installation(parser.isSet("d") ? QDir(parser.value("d")).absolutePath() : QString());

    vis_start_engine();
    snprintf(show_load_path, sizeof show_load_path, "%s", show.constData());
    vis_load_show_single();
    auto settings = vis_settings();
    auto pane = std::make_unique<Vis::Widget>(0, settings, true, true);
    const int width = parser.value("size").toInt();
    // A ratio of 8 to 5: the default width of 640 gives a height of 400.
    pane->resize(width, width * 5 / 8);
    pane->show();
    runFor(SETTLE_MS);

    Delay worst;
    for (int i = 0; i < parser.value("n").toInt(); ++i) {
        // Even rounds go up and odd ones down, so each has a change to wait for.
        const Delay delay = measure(*pane->view(), i % 2 == 0);
        std::printf("%d ticks, %d frames, %d ms\n", delay.ticks, delay.frames, delay.milliseconds);
        // Each maximum stands for itself; the three may come from different rounds.
        worst.ticks = std::max(worst.ticks, delay.ticks);
        worst.frames = std::max(worst.frames, delay.frames);
        worst.milliseconds = std::max(worst.milliseconds, delay.milliseconds);
    }
    std::printf("At most %d ticks, %d frames, %d ms\n", worst.ticks, worst.frames, worst.milliseconds);
    // The pane was given the settings, so it goes first, then this handle, and the engine last.
    pane.reset();
    settings.reset();
    vis_shutdown();
    return worst.ticks > MOST_TICKS || worst.frames > MOST_FRAMES;
}
