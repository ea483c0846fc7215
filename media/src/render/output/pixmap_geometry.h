// An area of the output, and the size in pixels at which it is sampled: for fixtures, or for a thumbnail.
#pragma once

#include <QMatrix4x4>
#include <QRect>

struct PixmapGeometry {
    PixmapGeometry() = default;
    PixmapGeometry(int fixtureWidth, int fixtureHeight, float left, float top, float width, float height)
        : fixtureWidth(fixtureWidth), fixtureHeight(fixtureHeight), left(left), top(top), width(width),
          height(height)
    {
    }

    QMatrix4x4 matrix() const; // lets the area fill the picture that is drawn into
    QRect rectIn(QSize picture) const;
    static QRect flipVertically(QRect rect, int pictureHeight); // OpenGL counts rows from the bottom

    int fixtureWidth = 0;
    int fixtureHeight = 0;
    double left = 0; // parts of the output, from its top left corner
    double top = 0;
    double width = 1;
    double height = 1;
};
