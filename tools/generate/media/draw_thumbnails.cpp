// Draws the thumbnails that all texts and all sounds share, and the speaker that stands for a layer while it
// plays sound alone:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/draw_thumbnails resources/images/vendrel
#include <QDir>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <cstdio>
#include <functional>

namespace
{

const QColor BACKGROUND(0x20, 0x2a, 0x36), INK(0xd8, 0xe4, 0xf0);

void draw_page(QPainter &p)
{
    p.setPen(Qt::NoPen);
    p.setBrush(INK);
    p.drawPolygon(QPolygonF({{13, 7}, {30, 7}, {38, 15}, {38, 43}, {13, 43}}));
    p.setBrush(INK.darker(150));
    // Fills the corner that the page's outline cuts off between (30, 7) and (38, 15), as a darker
    // fold.
    p.drawPolygon(QPolygonF({{30, 7}, {38, 15}, {30, 15}}));
    // The last line is shorter, like the end of a paragraph.
    for (int line = 0; line < 5; ++line)
        p.fillRect(QRectF(17, 19 + line * 4.5, line == 4 ? 10 : 17, 2), BACKGROUND);
}

void draw_note(QPainter &p)
{
    p.setPen(Qt::NoPen);
    p.setBrush(INK);
    p.drawPolygon(QPolygonF({{19, 11}, {37, 7}, {37, 14}, {19, 18}}));
    // The stems end at the height of the heads' centres, 37 and 33, and their right edges meet
    // those of the heads at 21.5 and 37.
    p.drawRect(QRectF(19, 11, 2.5, 26));
    p.drawRect(QRectF(34.5, 8, 2.5, 25));
    p.drawEllipse(QPointF(16.5, 37), 5, 4);
    p.drawEllipse(QPointF(32, 33), 5, 4);
}

void draw_speaker(QPainter &p, int waves)
{
    p.setPen(Qt::NoPen);
    p.setBrush(INK);
    p.drawPolygon(QPolygonF({{8, 20}, {14, 20}, {23, 12}, {23, 38}, {14, 30}, {8, 30}}));
    p.setPen(QPen(INK, 2.5, Qt::SolidLine, Qt::RoundCap));
    p.setBrush(Qt::NoBrush);
    for (int wave = 1; wave <= waves; ++wave) {
        // Radii of 7, 13 and 19 round (23, 25), the middle of the speaker's front. Qt counts
        // angles in sixteenths of a degree from three o'clock, so each arc spans 45 degrees up and
        // down.
        const double radius = 1 + 6 * wave;
        p.drawArc(QRectF(23 - radius, 25 - radius, 2 * radius, 2 * radius), -45 * 16, 90 * 16);
    }
}

// All are drawn on a grid of 50 by 50.
bool write(const QString &path, int size, const std::function<void(QPainter &)> &draw)
{
    QImage image(size, size, QImage::Format_RGB32);
    // A new QImage has undefined pixels, so the background has to come first.
    image.fill(BACKGROUND);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // A size of 100 doubles the grid, and 50 leaves it as it is.
    painter.scale(size / 50.0, size / 50.0);
    draw(painter);
    // The painter has to finish before the image is saved.
    painter.end();
    // Without a format, Qt goes by the ending of the path, here png or jpg.
    return image.save(path, nullptr, 90);
}

// Stops at the first file that fails; those written before it stay.
bool write_all(const QDir &folder)
{
    for (int waves = 1; waves <= 3; ++waves) {
        const QString path = folder.filePath(QString("speaker%1.png").arg(waves));
        if (!write(path, 100, [waves](QPainter &p) { draw_speaker(p, waves); }))
            return false;
    }
    return write(folder.filePath("thumb_txt.jpg"), 50, draw_page) &&
           write(folder.filePath("thumb_audio.jpg"), 50, draw_note);
}

} // namespace

int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    // Qt takes its own options out of argc, so they don't count here.
    if (argc == 2 && write_all(app.arguments().value(1)))
        return EXIT_SUCCESS;
    fprintf(stderr, "usage: draw_thumbnails FOLDER\n");
    return EXIT_FAILURE;
}
