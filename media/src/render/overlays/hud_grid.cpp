#include "media/src/render/overlays/hud_grid.h"

#include <QPainter>

void HUDGrid::createImage()
{
    Overlay::createImage();
    redraw(); // the grid never changes, so it is painted only here
}

// The lines from top to bottom, counted from both edges so that the grid is symmetrical. The middle one is
// double, with a gap for the centre cross.
static void paint_grid_columns(QPainter &painter, int width, int height)
{
    constexpr int cells = 16;
    const int step = std::max(width / cells, 1);
    const int middle = width / 2;
    for (int x = 0; x < middle; x += step)
        painter.drawLine(x, 0, x, height);
    for (int x = width - 1; x > middle; x -= step)
        painter.drawLine(x, 0, x, height);
    const int arm = height / (2 * cells);
    for (const int x : {middle - 1, middle}) {
        painter.drawLine(x, 0, x, 7 * height / cells);
        painter.drawLine(x, 9 * height / cells, x, height);
        painter.drawLine(x, height / 2 - arm, x, height / 2 - 1 + arm);
    }
}

void HUDGrid::paint(QPainter &painter)
{
    const int width = image.width(), height = image.height();
    image.fill(Qt::transparent);
    painter.setPen(Qt::white);
    painter.drawLine(0, 0, width, height);
    painter.drawLine(0, height, width, 0);
    paint_grid_columns(painter, width, height);
    painter.setTransform(QTransform(0, 1, 1, 0, 0, 0)); // x for y: the columns become rows
    paint_grid_columns(painter, height, width);
}
