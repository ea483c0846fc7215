#include "engine/showfile/data_dir.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/shell/log.h"
#include "sceniva/shell/view/widget.h"

#include <QApplication>
#include <QMainWindow>
#include <clocale>

int main(int argc, char **argv)
{
    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication app(argc, argv);
    QApplication::setApplicationName("Sceniva");
    QApplication::setApplicationVersion("1.9.8.3");
    setlocale(LC_ALL, "C"); // record files hold numbers with a point

    datadir_init();
    logger_start();
    vis_start_engine();

    const auto settings = vis_settings(); // their timer is the engine's
    auto window = std::make_unique<QMainWindow>();
    auto *pane = new Vis::Widget(0, settings, true);
    pane->setOnlyWindow();
    window->setCentralWidget(pane);
    window->setWindowTitle("Sceniva");
    window->resize(1280, 800);
    window->show();
    QObject::connect(&app, &QApplication::aboutToQuit, [&window] {
        window.reset(); // the view's workers need their threads until it is gone
        vis_shutdown();
    });
    return app.exec();
}
