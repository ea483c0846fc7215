#include "engine/showfile/data_dir.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/log.h"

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
    QObject::connect(&app, &QApplication::aboutToQuit, vis_shutdown);

    datadir_init();
    logger_start();
    vis_start_engine();

    const auto settings = vis_settings(); // their timer is the engine's
    const auto room = vis_room(0);
    QMainWindow window;
    window.setWindowTitle("Sceniva");
    window.resize(1280, 800);
    window.show();
    return app.exec();
}
