#pragma once

#include <QImage>
#include <QPainter>

// An icon of `size` pixels, painted by `draw` on a grid of 32 by 32.
template <typename Draw> QImage drawIcon(int size, Draw draw)
{
    QImage image(size, size, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    QPainter p(&image);
    p.setRenderHint(QPainter::Antialiasing);
    p.scale(size / 32.0, size / 32.0);
    draw(p);
    return image;
}
