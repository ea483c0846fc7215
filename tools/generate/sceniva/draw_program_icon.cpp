// Draws the icon of Sceniva's windows, in all the sizes that desktops ask for:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/draw_program_icon resources/images/sceniva.ico [sheet.png]
#include <QBuffer>
#include <QDataStream>
#include <QFile>
#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <cstdio>
#include <vector>

#include "tools/generate/sceniva/icon_grid.h"

namespace
{

// Paints one scene at seven sizes and packs the pictures, as PNGs, into an ICO file. drawIcon
// scales the painter, so drawStage and beam use the same 32 by 32 coordinates at every size.
// saveIcon encodes all pictures before it writes, because the directory at the head of the file
// needs their lengths, and it takes entry and picture from the same index of SIZES. The preview
// sheet is drawn only after the icon was saved.
constexpr int SIZES[] = {16, 24, 32, 48, 64, 128, 256};
const QColor WARM(0xff, 0xb0, 0x3a), COOL(0x4a, 0xa8, 0xff);

void beam(QPainter &p, QPointF lamp, QPointF floor, QColor colour)
{
    QPainterPath cone(lamp), pool;
    cone.lineTo(floor - QPointF(7, 0));
    cone.lineTo(floor + QPointF(7, 0));
    cone.closeSubpath();
    pool.addEllipse(floor, 7, 2.4);
    QLinearGradient light(lamp, floor);
    light.setColorAt(0, colour.lighter(150));
    light.setColorAt(1, QColor(colour.red(), colour.green(), colour.blue(), 70));
    // Leaves out the area of the pool, which would otherwise be lit twice, since drawStage calls
    // this in a mode that adds.
    p.fillPath(cone.subtracted(pool), light);
    p.fillPath(pool, QColor(colour.red(), colour.green(), colour.blue(), 210));
}

// Two lamps on a truss, whose beams cross over a stage.
void drawStage(QPainter &p)
{
    p.setPen(Qt::NoPen);
    p.setBrush(QColor(0x16, 0x1b, 0x24));
    p.drawRoundedRect(QRectF(0.5, 0.5, 31, 31), 6, 6);
    p.setCompositionMode(QPainter::CompositionMode_Plus);
    beam(p, {8, 6}, {20.5, 26}, WARM);
    beam(p, {24, 6}, {11.5, 26}, COOL);
    // Back to normal painting, or the truss and the lamps would add to the light instead of
    // covering it.
    p.setCompositionMode(QPainter::CompositionMode_SourceOver);
    p.setBrush(QColor(0xc8, 0xd0, 0xdc));
    p.drawRect(QRectF(4, 4, 24, 1.8));
    for (const double x : {8.0, 24.0}) {
        p.drawRoundedRect(QRectF(x - 2.2, 4.5, 4.4, 4), 1, 1);
    }
}

QByteArray png(const QImage &image)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "PNG");
    return bytes;
}

bool saveIcon(const QString &path)
{
    std::vector<QByteArray> pictures;
    for (const int size : SIZES) {
        pictures.push_back(png(drawIcon(size, drawStage)));
    }
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly)) {
        return false;
    }
    QDataStream out(&file);
    // The ICO format is little-endian, QDataStream by default big-endian.
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint16(0) << quint16(1) << quint16(pictures.size());
    // The pictures follow 6 bytes of header and 16 per entry, so with seven the first starts at
    // 118.
    quint32 offset = quint32(6 + 16 * pictures.size());
    for (size_t i = 0; i < pictures.size(); i++) {
        const auto side = quint8(SIZES[i]); // 0 stands for 256
        out << side << side << quint8(0) << quint8(0) << quint16(1) << quint16(32)
            << quint32(pictures[i].size()) << offset;
        offset += quint32(pictures[i].size());
    }
    for (const QByteArray &picture : pictures) {
        // Raw, as `<<` would put a length before the bytes.
        out.writeRawData(picture.constData(), picture.size());
    }
    // Flushed here so that a late write error counts too.
    return out.status() == QDataStream::Ok && file.flush();
}

bool saveSheet(const QString &path)
{
    QImage sheet(700, 280, QImage::Format_ARGB32);
    sheet.fill(QColor(0x80, 0x80, 0x80));
    QPainter p(&sheet);
    int x = 8;
    for (const int size : SIZES) {
        p.drawImage(x, 8, drawIcon(size, drawStage));
        x += size + 12;
    }
    p.end();
    return sheet.save(path);
}

} // namespace

int main(int argc, char **argv)
{
    QGuiApplication app(argc, argv);
    const QStringList arguments = app.arguments();
    if (arguments.size() < 2) {
        std::fprintf(stderr, "draw_program_icon ICON.ico [SHEET.png]\n");
        return 2;
    }
    return saveIcon(arguments[1]) && (arguments.size() < 3 || saveSheet(arguments[2])) ? 0 : 1;
}
