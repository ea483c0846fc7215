// Draws the small images that the media server shows, and lists them as Qt resources:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/draw_media_images resources
#include <QDir>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QTextStream>
#include <cstdio>

namespace
{

const QColor LINE(0xe8, 0xe8, 0xe8);

// A loudspeaker in place of a layer's picture, with as many waves as seconds have passed.
void speaker(QPainter &p, int waves)
{
    p.fillRect(0, 0, 100, 100, QColor(0x20, 0x28, 0x30));
    p.setPen(Qt::NoPen);
    p.setBrush(LINE);
    p.drawPolygon(QPolygonF({{14, 38}, {26, 38}, {46, 20}, {46, 80}, {26, 62}, {14, 62}}));
    p.setPen(QPen(LINE, 6, Qt::SolidLine, Qt::RoundCap));
    p.setBrush(Qt::NoBrush);
    // Qt counts arcs in sixteenths of a degree from three o'clock, so they open to the right, 45
    // degrees up and down. Three waves reach x 46 + 36 = 82; a fifth would leave the picture at
    // 106.
    for (int wave = 1; wave <= waves; wave++) {
        const double radius = 12.0 * wave;
        p.drawArc(QRectF(46 - radius, 50 - radius, 2 * radius, 2 * radius), -45 * 16, 90 * 16);
    }
}

// The draw function paints in pixels from the top left corner, so what it draws has to fit size.
// The name is that of the file without its ending.
struct Picture {
    const char *name;
    QSize size;
    void (*draw)(QPainter &p);
};

const Picture PICTURES[] = {
    {"speaker1", {100, 100}, [](QPainter &p) { speaker(p, 1); }},
    {"speaker2", {100, 100}, [](QPainter &p) { speaker(p, 2); }},
    {"speaker3", {100, 100}, [](QPainter &p) { speaker(p, 3); }},
};

bool write_picture(const QString &path, const Picture &picture)
{
    QImage image(picture.size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    picture.draw(painter);
    // Painting has to end before the image is saved. The format follows from the ending of the
    // path.
    painter.end();
    return image.save(path);
}

} // namespace

int main(int count, char **arguments)
{
    const QGuiApplication application(count, arguments);
    // The application has already taken Qt's own options out of count. mkpath() also succeeds when
    // the folder is there.
    if (count != 2 || !QDir(arguments[1]).mkpath("img")) {
        fprintf(stderr, "draw_media_images RESOURCES\n");
        return 1;
    }
    const QDir resources(arguments[1]);
    QFile list(resources.filePath("vendrel_images.qrc"));
    if (!list.open(QIODevice::WriteOnly))
        return 1;
    QTextStream out(&list);
    out << "<RCC>\n  <qresource prefix=\"/\">\n";
    // A picture is listed after it was written, with its path relative to the list. If one fails,
    // the list stays incomplete and the exit code is 1.
    for (const Picture &picture : PICTURES) {
        const QString file = QStringLiteral("img/%1.png").arg(picture.name);
        if (!write_picture(resources.filePath(file), picture))
            return 1;
        out << "    <file>" << file << "</file>\n";
    }
    out << "  </qresource>\n</RCC>\n";
    return 0;
}
