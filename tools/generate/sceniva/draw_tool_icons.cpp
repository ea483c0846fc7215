// Draws the icons of the tool bars, and lists them as Qt resources:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/draw_tool_icons resources [sheet.png]
//
// Each is drawn once, on a grid of 32 by 32, and written in all sizes. The file of the double size also
// serves screens of double density.
#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QTextStream>
#include <cstdio>

#include "tools/generate/sceniva/icon_grid.h"

namespace
{

// Paints every tool icon of a table in four sizes, saves each as a PNG and writes the Qt resource
// list that names them. The table joins a name with a function that draws on the 32 by 32 grid.
// drawn() sets the common pen before it calls that function, with no brush, so the functions start
// with outlines and set FILL for what is accented; what they change lasts until the icon is
// finished. A failed save doesn't stop main: it goes on and reports the failure in the exit code.
const QColor LINE(0x5f, 0x7d, 0x9c), FILL(0xf0, 0xa0, 0x30); // both show on light and on dark tool bars

void cross(QPainter &p, QPointF middle, double reach)
{
    p.drawLine(middle + QPointF(-reach, -reach), middle + QPointF(reach, reach));
    p.drawLine(middle + QPointF(-reach, reach), middle + QPointF(reach, -reach));
}

void pointer(QPainter &p)
{
    // Replaces pen and brush and doesn't restore them, so the pointer comes last in an icon.
    p.setPen(QPen(LINE.darker(160), 1));
    p.setBrush(FILL);
    p.drawPolygon(QPolygonF({{18, 16}, {29, 23}, {24, 24.5}, {22, 29.5}}));
}

// A moving head as it hangs on a truss.
void fixture(QPainter &p)
{
    p.fillRect(QRectF(7, 3, 14, 4), LINE);
    p.drawLine(QPointF(8, 7), QPointF(8, 16));
    p.drawLine(QPointF(20, 7), QPointF(20, 16));
    p.drawRoundedRect(QRectF(10.5, 10, 7, 13), 3, 3);
}

enum Face { NO_FACE, TOP_FACE, FRONT_FACE, SIDE_FACE };

void cube(QPainter &p, Face filled)
{
    // The outline of a cube seen from a corner: all three visible faces meet at `middle`.
    const QPointF back(16, 4), left(5, 10), right(27, 10), middle(16, 16), lowLeft(5, 22), low(16, 28),
        lowRight(27, 22);
    const struct {
        Face face;
        QPolygonF corners;
    } faces[] = {{TOP_FACE, {{back, right, middle, left}}},
                 {FRONT_FACE, {{left, middle, low, lowLeft}}},
                 {SIDE_FACE, {{middle, right, lowRight, low}}}};
    for (const auto &face : faces) {
        // Set for every face, or the filled one would pass its brush on to the next. NO_FACE
        // matches none and leaves only lines.
        p.setBrush(face.face == filled ? QBrush(FILL) : QBrush(Qt::NoBrush));
        p.drawPolygon(face.corners);
    }
}

void hideToolbar(QPainter &p)
{
    p.fillRect(QRectF(3, 4, 26, 6), LINE);
    p.drawLine(QPointF(16, 27), QPointF(16, 15));
    p.drawPolyline(QPolygonF({{10, 20}, {16, 14}, {22, 20}}));
}

void moveCamera(QPainter &p)
{
    p.drawRoundedRect(QRectF(3, 13, 17, 12), 2, 2);
    p.drawPolygon(QPolygonF({{20, 19}, {28, 14}, {28, 24}}));
    // From here on shapes are filled, so the outlined body has to be drawn before.
    p.setBrush(FILL);
    p.drawEllipse(QPointF(7.5, 9), 3, 3);
    p.drawEllipse(QPointF(15, 8.5), 3.5, 3.5);
}

void selectFixtures(QPainter &p)
{
    fixture(p);
    pointer(p);
}

void selectElements(QPainter &p)
{
    for (int i = 0; i < 9; i++) {
        // Rows of three: i = 4 is the middle one, at 6 + 1 * 8 = 14 both ways.
        p.setBrush(i == 4 ? QBrush(FILL) : QBrush(Qt::NoBrush));
        p.drawEllipse(QPointF(6 + i % 3 * 8, 6 + i / 3 * 8), 2.5, 2.5);
    }
    pointer(p);
}

void resetView(QPainter &p)
{
    // Qt counts arcs in sixteenths of a degree, anticlockwise from three o'clock: this one starts
    // at 60 and ends at 360, which leaves the gap at the upper right for the arrowhead.
    p.drawArc(QRectF(5, 5, 22, 22), 60 * 16, 300 * 16);
    p.setBrush(LINE);
    p.drawPolygon(QPolygonF({{20, 2.5}, {27, 6}, {20.5, 10.5}}));
}

void wholePlot(QPainter &p)
{
    // x and y are the signs of the way inwards: (1, 1) gives the corner (4, 4) with arms to (11,
    // 4) and (4, 11).
    for (const auto &[x, y] : {std::pair(1, 1), {-1, 1}, {-1, -1}, {1, -1}}) {
        const QPointF corner(16 - 12 * x, 16 - 12 * y);
        p.drawPolyline(QPolygonF({corner + QPointF(7 * x, 0), corner, corner + QPointF(0, 7 * y)}));
    }
    p.setBrush(FILL);
    p.drawRect(QRectF(10, 11, 12, 10));
}

void perspective(QPainter &p)
{
    const QRectF front(3, 9, 18, 18), back(19, 4, 10, 10);
    p.drawRect(back);
    p.drawLine(front.topLeft(), back.topLeft());
    p.drawLine(front.topRight(), back.topRight());
    p.drawLine(front.bottomRight(), back.bottomRight());
    // The front comes last, so that its filling hides the parts of the back that lie behind it.
    p.setBrush(FILL);
    p.drawRect(front);
}

void freeView(QPainter &p)
{
    cube(p, NO_FACE);
    p.setPen(QPen(FILL, 2.4));
    // From 170 to 370 degrees, by way of the bottom, so that the ring passes in front of the cube.
    p.drawArc(QRectF(2, 11, 28, 10), 170 * 16, 200 * 16);
}

void deselect(QPainter &p)
{
    fixture(p);
    p.setPen(QPen(FILL, 3, Qt::SolidLine, Qt::RoundCap));
    cross(p, {23.5, 23.5}, 4.5);
}

// A set square.
void designMode(QPainter &p)
{
    p.drawPolygon(QPolygonF({{4, 4}, {28, 28}, {4, 28}}));
    p.setBrush(FILL);
    p.drawPolygon(QPolygonF({{9, 16}, {16, 23}, {9, 23}}));
}

void addObject(QPainter &p)
{
    p.drawRect(QRectF(3, 5, 26, 9));
    p.drawPolyline(QPolygonF({{3, 14}, {9.5, 5}, {16, 14}, {22.5, 5}, {29, 14}}));
    p.setPen(QPen(FILL, 3, Qt::SolidLine, Qt::RoundCap));
    p.drawLine(QPointF(16, 19), QPointF(16, 29));
    p.drawLine(QPointF(11, 24), QPointF(21, 24));
}

void target(QPainter &p)
{
    p.drawEllipse(QPointF(16, 16), 9.5, 9.5);
    for (const QPointF &out : {QPointF(1, 0), QPointF(0, 1), QPointF(-1, 0), QPointF(0, -1)}) {
        // The strokes run from 7 to 14 around the centre and so cross the ring at 9.5.
        p.drawLine(QPointF(16, 16) + 7 * out, QPointF(16, 16) + 14 * out);
    }
    p.setBrush(FILL);
    p.drawEllipse(QPointF(16, 16), 3.5, 3.5);
}

void tempTarget(QPainter &p)
{
    p.drawEllipse(QPointF(14, 13), 10, 10);
    p.drawEllipse(QPointF(14, 13), 4, 4);
    pointer(p);
}

void fitToSelected(QPainter &p)
{
    p.drawEllipse(QPointF(13.5, 13.5), 10, 10);
    p.drawLine(QPointF(21, 21), QPointF(29, 29));
    p.setBrush(FILL);
    p.drawRect(QRectF(9.5, 9.5, 8, 8));
}

void resetRotate(QPainter &p)
{
    p.drawPolygon(QPolygonF({{16, 3}, {29, 16}, {16, 29}, {3, 16}}));
    p.setBrush(FILL);
    p.drawRect(QRectF(11, 11, 10, 10));
}

const struct {
    const char *name;
    void (*draw)(QPainter &p);
} ICONS[] = {
    {"HideToolbar", hideToolbar},
    {"MoveCamera", moveCamera},
    {"SelectFixtures", selectFixtures},
    {"SelectElements", selectElements},
    {"ResetView", resetView},
    {"WholePlot", wholePlot},
    {"ProjPers", perspective},
    {"ProjTop", [](QPainter &p) { cube(p, TOP_FACE); }},
    {"ProjFront", [](QPainter &p) { cube(p, FRONT_FACE); }},
    {"ProjSide", [](QPainter &p) { cube(p, SIDE_FACE); }},
    {"ProjFree", freeView},
    {"deselect", deselect},
    {"DesignMode", designMode},
    {"AddObject", addObject},
    {"TempTarget", tempTarget},
    {"Target", target},
    {"FitToSelected", fitToSelected},
    {"ResetRotate", resetRotate},
};

QImage drawn(void (*draw)(QPainter &), int size)
{
    return drawIcon(size, [draw](QPainter &p) {
        // Set after drawIcon has scaled the painter, so the width counts in grid units: 2 pixels
        // at size 32, 16 at 256.
        p.setPen(QPen(LINE, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        draw(p);
    });
}

bool saveSheet(const QString &path)
{
    QImage sheet(int(std::size(ICONS)) * 72, 120, QImage::Format_RGB32);
    sheet.fill(QColor(0xef, 0xef, 0xef));
    QPainter p(&sheet);
    p.fillRect(0, 60, sheet.width(), 60, QColor(0x30, 0x30, 0x30));
    int x = 4;
    for (const auto &icon : ICONS) {
        p.drawImage(x, 2, drawn(icon.draw, 56));
        p.drawImage(x + 12, 74, drawn(icon.draw, 32));
        x += 72;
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
        std::fprintf(stderr, "draw_tool_icons RESOURCES [SHEET.png]\n");
        return 2;
    }
    const QDir resources(arguments[1]);
    // The images can only be saved into a folder that exists.
    resources.mkpath("icons/tools");
    QFile list(resources.filePath("sceniva_tool_icons.qrc"));
    bool good = list.open(QIODevice::WriteOnly);
    QTextStream out(&list);
    out << "<RCC>\n  <qresource prefix=\"/icons\">\n";
    for (const auto &icon : ICONS) {
        for (int size = 32; size <= 256; size *= 2) {
            const QString file = QString("icons/tools/%1%2.png").arg(icon.name).arg(size);
            // `&=` always evaluates the save, so the remaining icons are still written after a
            // failure.
            good &= drawn(icon.draw, size).save(resources.filePath(file));
            if (size <= 128) {
                out << QString("    <file alias=\"%1%2.png\">%3</file>\n").arg(icon.name).arg(size).arg(file);
            }
            if (size >= 64) {
                out << QString("    <file alias=\"%1%2@2x.png\">%3</file>\n")
                           .arg(icon.name)
                           .arg(size / 2)
                           .arg(file);
            }
        }
    }
    out << "  </qresource>\n</RCC>\n";
    // The stream buffers its text, so errors of the file show only after this.
    out.flush();
    good &= list.error() == QFile::NoError;
    if (arguments.size() > 2) {
        good &= saveSheet(arguments[2]);
    }
    return good ? 0 : 1;
}
