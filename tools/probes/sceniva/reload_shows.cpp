// Loads a show that is cut short and the demo in turn, while the view is repainted and clicked: three threads
// then use OpenGL while textures come and go. It tells how long the window went without answering.
//
//   MALLOC_PERTURB_=165 tools/stage build/release/bin/reload_shows data/user 500
#include "engine/comms/comms.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/text/text.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/view/view.h"
#include "sceniva/shell/window/vis_window.h"
#include "tests/support/sceniva/installation.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QTimer>
#include <clocale>
#include <random>

namespace
{

// Loads two show files over and over in a window, waiting after each load until the view has
// announced two frames. Meanwhile a 15 ms timer sends mouse presses at random places and asks for
// repaints. The gaps between its timeouts are the measure of silence, and the longest is printed
// for each round. The engine starts before the window exists and shuts down after it is deleted.
constexpr int CLICK_MS = 15;
constexpr int FRAMES_A_SHOW = 2;

QString writeCutCopy(const QString &show)
{
    QFile whole(show);
    whole.open(QIODevice::ReadOnly);
    const QString cut = datadir_show_file("cut.shw");
    // Two thirds, rounded down: of 1000 bytes 666 are kept, so the data ends too soon for the
    // loader.
    replace_file(cut, whole.read(whole.size() * 2 / 3));
    return cut;
}

void click(Vis::View &view)
{
    // The fixed seed gives the same sequence of numbers in each run. The modulo below needs a view
    // with neither side 0.
    static std::mt19937 random(1);
    const QPoint at(int(random() % unsigned(view.width())), int(random() % unsigned(view.height())));
    QMouseEvent press(QEvent::MouseButtonPress, at, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&view, &press);
    view.update();
}

void reload(Vis::View &view, int rounds)
{
    int frames = 0;
    qint64 longestSilence = 0;
    QElapsedTimer silence;
    QTimer clicks;
    // With clicks as the context the lambda runs in this thread, whichever thread emits, so frames
    // needs no lock. The connection ends with clicks, before the captured locals go.
    QObject::connect(&view, &Vis::View::prepareRenderGL3, &clicks, [&] { frames++; });
    clicks.callOnTimeout([&] {
        longestSilence = std::max(longestSilence, silence.restart());
        click(view);
    });
    clicks.start(CLICK_MS);
    const QString demo = datadir_show_file("demo.shw"), cut = writeCutCopy(demo);
    for (int round = 1; round <= rounds; round++) {
        for (const QString &show : {cut, demo}) {
            qstr_to_cbuf(show, show_load_path, sizeof show_load_path);
            vis_load_show_single();
            silence.start();
            for (frames = 0; frames < FRAMES_A_SHOW;) {
                QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            }
        }
        std::printf("round %d: silent for %lld ms\n", round, std::exchange(longestSilence, 0));
        std::fflush(stdout);
    }
}

} // namespace

int main(int argc, char **argv)
{
    const QApplication app(argc, argv);
    // Qt takes the locale from the environment while the application is constructed, so this has
    // to follow.
    setlocale(LC_ALL, "C");
    if (argc != 3) {
        std::fprintf(stderr, "reload_shows DATA_DIRECTORY ROUNDS\n");
        return 2;
    }
    const Installation installation(QDir(argv[1]).absolutePath());
    vis_start_engine();
    net_sync_stopped = 1;
    const auto settings = vis_settings();
    const auto room = vis_room(0);
    auto *window = new VisWindow;
    window->resize(400, 300);
    window->show();
    auto *view = window->findChild<Vis::View *>();
    view->setSelectMode(Vis::SelectMode::Fixtures);
    reload(*view, atoi(argv[2]));
    delete window;
    vis_shutdown();
    return 0;
}
