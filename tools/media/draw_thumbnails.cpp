// Draws the thumbnails that all texts and all sounds share:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/draw_thumbnails resources/images/vendrel
#include <QDir>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <cstdio>

namespace
{

const QColor BACKGROUND(0x20, 0x2a, 0x36), INK(0xd8, 0xe4, 0xf0);

void draw_page(QPainter &p)
{
    p.setPen(Qt::NoPen);
    p.setBrush(INK);
    p.drawPolygon(QPolygonF({{13, 7}, {30, 7}, {38, 15}, {38, 43}, {13, 43}}));
    p.setBrush(INK.darker(150));
    p.drawPolygon(QPolygonF({{30, 7}, {38, 15}, {30, 15}}));
    // The lines are 4.5 apart, from y 19 to 37; the last is shorter, like the end of a paragraph.
    for (int line = 0; line < 5; ++line)
        p.fillRect(QRectF(17, 19 + line * 4.5, line == 4 ? 10 : 17, 2), BACKGROUND);
}

void draw_note(QPainter &p)
{
    p.setPen(Qt::NoPen);
    p.setBrush(INK);
    p.drawPolygon(QPolygonF({{19, 11}, {37, 7}, {37, 14}, {19, 18}}));
    // The stems end flush with the right edges of the heads: 19 + 2.5 = 16.5 + 5 and 34.5 + 2.5 =
    // 32 + 5.
    p.drawRect(QRectF(19, 11, 2.5, 26));
    p.drawRect(QRectF(34.5, 8, 2.5, 25));
    p.drawEllipse(QPointF(16.5, 37), 5, 4);
    p.drawEllipse(QPointF(32, 33), 5, 4);
}

bool write(const QString &path, void (*draw)(QPainter &))
{
    // No alpha channel, as JPEG has none; hence the background is filled in.
    QImage image(50, 50, QImage::Format_RGB32);
    image.fill(BACKGROUND);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    draw(painter);
    painter.end();
    return image.save(path, "JPG", 90);
}

} // namespace

int main(int argc, char **argv)
{
    const QGuiApplication app(argc, argv);
    const QDir folder(app.arguments().value(1));
    // The count is tested first: without an argument the folder is the current one, and nothing
    // gets written there. A failed write also ends in the usage text.
    if (argc == 2 && write(folder.filePath("thumb_txt.jpg"), draw_page) &&
        write(folder.filePath("thumb_audio.jpg"), draw_note))
        return EXIT_SUCCESS;
    fprintf(stderr, "usage: draw_thumbnails FOLDER\n");
    return EXIT_FAILURE;
}
