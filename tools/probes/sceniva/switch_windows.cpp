// Works the windows of Sceniva as an impatient user does: changes what they show, resizes, opens and closes
// them. Ends with status 1 when the log tells of a worker that didn't stop, or the process keeps growing.
//
//   tools/stage sh -c 'cd build/install; on-peer ../release/bin/play_look user/show/demo.shw "Blue fan" &
//                      ../release/bin/switch_windows 100'
//   switch_windows 0 FOLDER       saves a picture of each mode there instead
#include "engine/comms/comms.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "engine/foundation/host/dark_palette.h"
#include "sceniva/scene/engine/log.h"
#include "sceniva/shell/window/vis_window.h"
#include "sceniva/shell/window/vis_window_private.h"
#include "tests/support/sceniva/installation.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QScreen>
#include <clocale>
#include <random>

namespace
{

constexpr int PICTURE_MS = 25000; // four views without a GPU

// Those that need no console.
constexpr int MODES[] = {MODE_3D, MODE_QUAD_TRAINING, MODE_SPLIT_CONSOLES, MODE_TRI_CONSOLES,
                         MODE_QUAD_CONSOLES};

// Megabytes in the second half; drivers and pools settle in the first. Sanitizers keep much for themselves.
#if defined(__SANITIZE_THREAD__) || defined(__SANITIZE_ADDRESS__)
constexpr double MOST_GROWTH = 1e6;
#else
constexpr double MOST_GROWTH = 60;
#endif

void run(int milliseconds)
{
    QElapsedTimer passed;
    passed.start();
    while (passed.elapsed() < milliseconds) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 20);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

double megabytesInUse()
{
    QFile file("/proc/self/statm");
    return file.open(QIODevice::ReadOnly) ? file.readAll().split(' ')[1].toDouble() * 4096 / 1e6 : 0;
}

void savePictures(VisWindow &window, const QDir &folder)
{
    for (const int mode : MODES) {
        window.setMode(mode);
        run(PICTURE_MS);
        QGuiApplication::primaryScreen()->grabWindow(0).save(
            folder.filePath(QString("mode%1.png").arg(mode)));
    }
}

// What is in use while a single view is open.
double settledMegabytes(VisWindow &window)
{
    for (VisWindow *other : window.findChildren<VisWindow *>()) {
        other->close();
    }
    window.setMode(MODE_3D);
    window.resize(600, 400);
    run(2500);
    return megabytesInUse();
}

bool work(VisWindow &window, int times)
{
    auto *inner = window.findChild<Vis::VisWindowPrivate *>();
    std::mt19937 random(1);
    const auto upTo = [&random](int limit) { return int(random() % unsigned(limit)); };
    const int half = (times + 1) / 2;
    double halfWay = 0, now = 0;
    for (int i = 1; i <= times; i++) {
        window.setMode(MODES[upTo(std::size(MODES))]);
        run(upTo(5) ? upTo(300) : 1500); // often before a frame is ready
        window.resize(400 + upTo(500), 300 + upTo(300));
        run(upTo(200));
        if (VisWindow *second = window.findChild<VisWindow *>()) {
            second->close();
        } else if (upTo(3) == 0) {
            inner->openNewWindow();
        }
        if (i % 10 == 0 || i == half || i == times) {
            now = settledMegabytes(window);
            halfWay = i <= half ? now : halfWay;
            std::printf("%d: %.0f MB\n", i, now);
            std::fflush(stdout);
        }
    }
    return now - halfWay < MOST_GROWTH;
}

int complaints()
{
    const QDir logs(datadir_file_path("log"));
    QFile file(logs.filePath(logs.entryList(QDir::Files, QDir::Time).value(0)));
    int found = 0;
    if (file.open(QIODevice::ReadOnly)) {
        for (const QByteArray &line : file.readAll().split('\n')) {
            if (line.contains("timed out") || line.contains("not shut down properly")) {
                std::printf("%s\n", line.constData());
                found++;
            }
        }
    }
    return found;
}

} // namespace

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    QApplication::setApplicationName("Sceniva");
    QApplication::setQuitOnLastWindowClosed(false);
    QApplication::setStyle("Fusion");
    QApplication::setPalette(darkPalette());
    setlocale(LC_ALL, "C");
    const QDir pictures(QDir(app.arguments().value(2)).absolutePath());
    const Installation installation(QDir("user").absolutePath());
    logger_start();
    vis_start_engine();
    net_sync_stopped = 1; // the modes of several consoles are for loaded shows

    const auto settings = vis_settings();
    const auto room = vis_room(0);
    auto *window = new VisWindow;
    window->show();
    run(4000);
    const QStringList arguments = app.arguments();
    bool good = true;
    if (arguments.size() > 2) {
        savePictures(*window, pictures);
    } else {
        good = work(*window, arguments.value(1, "100").toInt());
    }
    delete window;
    vis_shutdown();
    return good && !complaints() ? 0 : 1;
}
