/*
 * Converts an area given in parts of the output into a drawing matrix and into pixel rectangles.
 */
#include "media/src/render/output/pixmap_geometry.h"

#include <QSize>
#include <cmath>

QMatrix4x4 PixmapGeometry::matrix() const
{
    const double centre_x = left + width / 2;
    const double centre_y = top + height / 2;
    QMatrix4x4 result;
    // For left 0.5 and width 0.5, x is doubled and then moved by -1, so 0 to 1 becomes -1 to 1.
    result.translate(float(-(2 * centre_x - 1) / width), float((2 * centre_y - 1) / height));
    result.scale(float(1 / width), float(1 / height));
    return result;
}

QRect PixmapGeometry::rectIn(QSize picture) const
{
    const float x = float(left * picture.width());
    const float y = float(top * picture.height());
    const float w = float(width * picture.width());
    const float h = float(height * picture.height());
    const auto nearest = [](double value) { return int(std::lround(value)); };
    // Edges are rounded, not sizes, so neighbouring areas meet without a gap.
    return {QPoint(nearest(x), nearest(y)),
            QPoint(nearest(double(x) + double(w)) - 1, nearest(double(y) + double(h)) - 1)};
}

QRect PixmapGeometry::flipVertically(QRect rect, int pictureHeight)
{
    rect.moveTop(pictureHeight - 1 - rect.bottom());
    return rect;
}
