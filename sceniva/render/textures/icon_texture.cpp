#include "sceniva/render/textures/icon_texture.h"

namespace
{

// Compressed textures come in blocks of 4, and icons of 20 or 36 pixels would be scaled badly when drawn
// small.
int textureSide(int pixels)
{
    return pixels & ~4;
}

bool isBlack(const uchar *pixel)
{
    return (11 * pixel[0] + 16 * pixel[1] + 5 * pixel[2]) / 32 < 8;
}

} // namespace

QImage iconTextureImage(const QImage &icon)
{
    QImage image = icon.convertToFormat(QImage::Format_RGBA8888).mirrored();
    image = image.scaled(textureSide(image.width()), textureSide(image.height()), Qt::IgnoreAspectRatio,
                         Qt::SmoothTransformation);
    // Smooth scaling may answer in a format of its own.
    image = image.convertToFormat(QImage::Format_RGBA8888);
    for (int y = 0; y < image.height(); y++) {
        uchar *pixel = image.scanLine(y);
        for (int x = 0; x < image.width(); x++, pixel += 4) {
            if (isBlack(pixel)) {
                pixel[3] = 0;
            }
        }
    }
    return image;
}
