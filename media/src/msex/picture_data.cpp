/*
 * Turns a QImage into the bytes of a CITP picture that stay within a given size. encodePicture()
 * picks the encoding and calls one of the other two functions for the bytes.
 */
#include "media/src/msex/picture_data.h"

#include "engine/foundation/host/logger.h"

#include <QBuffer>

QByteArray compressedImage(const QImage &image, const char *format)
{
    QByteArray data;
    QBuffer buffer(&data);
    buffer.open(QIODevice::WriteOnly);
    return image.save(&buffer, format) ? data : QByteArray();
}

QByteArray packedPixels(const QImage &image, QImage::Format format)
{
    const QImage converted = image.convertToFormat(format);
    // QImage pads each row to a multiple of 4 bytes: ten pixels of RGB888 take 30 bytes but lie 32
    // apart.
    const int rowSize = converted.width() * converted.depth() / 8;
    QByteArray data;
    data.reserve(rowSize * converted.height());
    for (int y = 0; y < converted.height(); ++y)
        data.append(reinterpret_cast<const char *>(converted.constScanLine(y)), rowSize);
    return data;
}

std::optional<MsexPicture> encodePicture(const QImage &image, uint32_t format, int capacity, int layer)
{
    MsexPicture picture{format, image.width(), image.height(), {}};
    if (image.isNull())
        return {};
    const bool isJpeg = citp_is_jpeg(format);
    const bool compressed = isJpeg || format == citp_code("PNG ");
    const int pixelSize = format == citp_code("RGBA") ? 4 : 3;
    // The size of raw pixels is known beforehand, so too big an image is turned away before it is
    // converted. The 64-bit product keeps large sizes from overflowing.
    if (!compressed && qint64(picture.width) * picture.height * pixelSize > capacity) {
        log_printf(LEVEL_ERROR, "Thumb %dx%d too big for buffer(%d), layer %d", picture.width, picture.height,
                   capacity, layer);
        return {};
    }
    if (compressed) {
        picture.data = compressedImage(image, isJpeg ? "JPEG" : "PNG");
    } else if (format == citp_code("RGBA")) {
        picture.data = packedPixels(image, QImage::Format_RGBA8888);
    } else {
        // Any other code gets RGB8, and the picture says so.
        picture.format = citp_code("RGB8");
        picture.data = packedPixels(image, QImage::Format_RGB888);
    }
    // The compressed size shows only after encoding. No data means that the encoder failed.
    if (picture.data.isEmpty() || picture.data.size() > capacity) {
        log_printf(LEVEL_ERROR, "Thumb image data (%dx%d) exceeds %d, layer %d", picture.width,
                   picture.height, capacity, layer);
        return {};
    }
    return picture;
}
