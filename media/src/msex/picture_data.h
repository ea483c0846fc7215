// Pictures as CITP carries them.
#pragma once

#include "engine/citp/replies.h"

#include <QImage>
#include <optional>

QByteArray compressedImage(const QImage &image, const char *format); // empty when that fails
// Row after row, without the gaps that an image may have between them.
QByteArray packedPixels(const QImage &image, QImage::Format format);

// As "JPEG", "PNG " or "RGBA" for these format codes, as "RGB8" for every other. The code comes back as it
// was asked for. Nothing when there is no image or it takes more than `capacity` bytes; `layer` names it in
// the log.
std::optional<MsexPicture> encodePicture(const QImage &image, uint32_t format, int capacity, int layer);
