/*
 * Fits the latest picture to the wanted size and format only when its pixels are asked for.
 */
#include "media/src/manager/buffered_thumbnail.h"

const uchar *BufferedThumbnail::pixels()
{
    const QSize size{int(width), int(height)};
    if (latest.isNull()) {
        latest = QImage(size, QImage::Format_ARGB32);
        latest.fill(Qt::black);
    }
    // The picture itself stays unscaled, so a later change of size starts from full detail.
    scaled =
        latest.size() == size ? latest : latest.scaled(size, Qt::IgnoreAspectRatio, Qt::FastTransformation);
    // Pictures with 8 or 24 bits are converted.
    if (scaled.depth() != 32)
        scaled = scaled.convertToFormat(QImage::Format_ARGB32);
    return scaled.constBits();
}

void BufferedThumbnail::clear()
{
    latest = QImage();
    scaled = QImage();
}

void BufferedThumbnail::setSizeAndRate(unsigned newWidth, unsigned newHeight, unsigned newRate)
{
    width = newWidth;
    height = newHeight;
    frameRate = newRate;
}
