#include "engine/showfile/data_dir.h"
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
    QObject::connect(&app, &QApplication::aboutToQuit, logger_stop);

    datadir_init();
    logger_start();

    QMainWindow window;
    window.setWindowTitle("Sceniva");
    window.resize(1280, 800);
    window.show();
    return app.exec();
}
