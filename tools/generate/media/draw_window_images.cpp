// Draws the logo and the signs of Vendrel's windows and of its status display:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/draw_window_images resources/images/vendrel
#include <QDir>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <cstdio>

namespace
{

// Draws the pictures of a fixed table with QPainter and saves each as a PNG in the folder named on
// the command line. Every table entry joins a file name, a size and a draw function. write_picture
// gives each entry its own image and painter, so changes to pen, brush or transform end with the
// picture. Coordinates are pixels of the sizes in the table, so a size and its function have to
// change together.
const QColor LINE(0xe8, 0xe8, 0xe8);
const QColor GREEN(0x4c, 0xd9, 0x64);

// The V of the program's name.
void mark(QPainter &p, const QRectF &area)
{
    // Turns fractions of the area into pixels: in the logo's area at(0.5, 0.52), the inner notch,
    // becomes (25, 28.58).
    const auto at = [&area](double x, double y) {
        return QPointF(area.x() + x * area.width(), area.y() + y * area.height());
    };
    p.setPen(Qt::NoPen);
    p.setBrush(GREEN);
    p.drawPolygon(QPolygonF({at(0, 0.05), at(0.28, 0.05), at(0.5, 0.52), at(0.72, 0.05), at(1, 0.05),
                             at(0.62, 0.95), at(0.38, 0.95)}));
}

void icon(QPainter &p)
{
    p.setPen(Qt::NoPen);
    p.setBrush(QColor(0x16, 0x1a, 0x1e));
    p.drawRoundedRect(QRectF(0, 0, 128, 128), 24, 24);
    mark(p, {24, 26, 80, 76});
}

void logo(QPainter &p)
{
    mark(p, {8, 13.5, 34, 29});
    QFont font("DejaVu Sans");
    font.setPixelSize(33);
    font.setBold(true);
    p.setFont(font);
    // The mark has left the pen at NoPen, with which drawText paints nothing. The V ends at x =
    // 42, so the rest of the name starts at 46.
    p.setPen(GREEN);
    p.drawText(QRectF(46, 0, 154, 58), Qt::AlignVCenter | Qt::AlignLeft, "endrel");
}

// The pulse of the DMX input, in the middle of 16 pixels.
void heart(QPainter &p, double size, const QColor &colour)
{
    // The left half only, from the lower tip to the notch; filling closes it along x = 0. The
    // mirrored half meets it at x = 8, a border between pixels, so antialiasing leaves no seam.
    QPainterPath half;
    half.moveTo(0, 0.5);
    half.cubicTo(-0.75, 0, -0.5, -0.6, 0, -0.25);
    p.translate(8, 8);
    p.scale(size, size);
    p.setPen(Qt::NoPen);
    p.setBrush(colour);
    p.drawPath(half);
    p.scale(-1, 1);
    p.drawPath(half);
}

// The seven bars at 75 %, their counterparts in a thin strip, and the patches for phase and black level.
void colour_bars(QPainter &p)
{
    const auto strip = [&p](int top, int height, const QList<QRgb> &colours) {
        // Each colour is filled 160 wide and the next paints over its right part, so rounding
        // leaves no gaps: seven bars start at 0, 22, 45, 68, 91, 114 and 137.
        for (int i = 0; i < colours.size(); ++i)
            p.fillRect(QRect(160 * i / colours.size(), top, 160, height), colours[i]);
    };
    strip(0, 80, {0xc0c0c0, 0xc0c000, 0x00c0c0, 0x00c000, 0xc000c0, 0xc00000, 0x0000c0});
    strip(80, 10, {0x0000c0, 0x131313, 0xc000c0, 0x131313, 0x00c0c0, 0x131313, 0xc0c0c0});
    strip(90, 30, {0x00214c, 0xffffff, 0x32006a, 0x131313, 0x090909, 0x1d1d1d});
}

// Points at a frame on the line of a clip.
void marker(QPainter &p, const QColor &colour, bool down)
{
    const double base = down ? 0 : 7;
    p.setPen(Qt::NoPen);
    p.setBrush(colour);
    p.drawPolygon(QPolygonF({{0, base}, {9, base}, {4.5, 7 - base}}));
}

// In a corner, since it lies over a layer's thumbnail.
void no_audio(QPainter &p)
{
    p.setPen(QPen(Qt::red, 2));
    p.setBrush(QColor(0, 0, 0, 200));
    // Reaches 37 + 11 + 1 for half the pen = 49, just inside the 50 pixels.
    p.drawEllipse(QPointF(37, 37), 11, 11);
    QPainterPath speaker;
    speaker.addPolygon(QPolygonF({{30, 34}, {34, 34}, {40, 29}, {40, 45}, {34, 40}, {30, 40}}));
    p.fillPath(speaker, LINE);
    p.drawLine(QLineF(29.5, 44.5, 44.5, 29.5));
}

struct Picture {
    const char *name;
    QSize size;
    void (*draw)(QPainter &p);
};

const Picture PICTURES[] = {
    {"Vendrel_icon", {128, 128}, icon},
    {"Vendrel_200x58_green", {200, 58}, logo},
    {"small_heart_16", {16, 16}, [](QPainter &p) { heart(p, 11, LINE); }},
    {"small_heart_16g", {16, 16}, [](QPainter &p) { heart(p, 11, GREEN); }},
    {"big_heart_16", {16, 16}, [](QPainter &p) { heart(p, 16, LINE); }},
    {"big_heart_16g", {16, 16}, [](QPainter &p) { heart(p, 16, GREEN); }},
    {"SMPTE_Color_bar_160_120", {160, 120}, colour_bars},
    {"YellowDown", {9, 7}, [](QPainter &p) { marker(p, Qt::yellow, true); }},
    {"BlueDown", {9, 7}, [](QPainter &p) { marker(p, QColor(0x40, 0x80, 0xff), true); }},
    {"RedUp", {9, 7}, [](QPainter &p) { marker(p, Qt::red, false); }},
    {"no_audio", {50, 50}, no_audio},
};

bool write_picture(const QString &path, const Picture &picture)
{
    QImage image(picture.size, QImage::Format_ARGB32_Premultiplied);
    // A new QImage holds undefined pixels.
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    picture.draw(painter);
    painter.end();
    return image.save(path);
}

} // namespace

int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    // Qt has taken its own options, such as -platform, out of argc by now.
    if (argc != 2) {
        fprintf(stderr, "usage: draw_window_images FOLDER\n");
        return EXIT_FAILURE;
    }
    const QDir folder(app.arguments().value(1));
    for (const Picture &picture : PICTURES) {
        if (!write_picture(folder.filePath(QString("%1.png").arg(picture.name)), picture))
            return EXIT_FAILURE;
    }
    return EXIT_SUCCESS;
}
