#include <QApplication>
#include <QMainWindow>
#include <clocale>

int main(int argc, char **argv)
{
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication app(argc, argv);
    QApplication::setApplicationName("Vendrel");
    QApplication::setApplicationVersion("1.9.8.3");
    setlocale(LC_ALL, "C");

    QMainWindow window;
    window.setWindowTitle("Vendrel");
    window.resize(640, 400);
    window.show();
    return app.exec();
}
