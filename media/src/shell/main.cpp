#include "engine/foundation/host/logger.h"
#include "engine/showfile/data_dir.h"

#include <QApplication>
#include <QMainWindow>
#include <QThread>
#include <clocale>

static int run(int argc, char **argv)
{
    QApplication app(argc, argv);
    setlocale(LC_ALL, "C"); // record files hold numbers with a point
    QThread::currentThread()->setObjectName("vendrel_gui");

    datadir_init();
    Logger::start(QFileInfo(datadir_file_path("log/vendrel")));

    QMainWindow window;
    window.setWindowTitle("Vendrel");
    window.resize(640, 400);
    window.show();
    return app.exec();
}

int main(int argc, char **argv)
{
    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication::setApplicationName("Vendrel");
    QApplication::setApplicationVersion("1.9.8.3");
    const int status = run(argc, argv);
    Logger::stop();
    return status;
}
