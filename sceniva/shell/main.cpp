#include <QApplication>
#include <QMainWindow>
#include <clocale>

int main(int argc, char **argv)
{
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication app(argc, argv);
    QApplication::setApplicationName("Sceniva");
    QApplication::setApplicationVersion("1.9.8.3");
    setlocale(LC_ALL, "C");

    QMainWindow window;
    window.setWindowTitle("Sceniva");
    window.resize(1280, 800);
    window.show();
    return app.exec();
}
