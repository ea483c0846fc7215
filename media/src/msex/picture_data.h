// Pictures as CITP carries them.
#pragma once

#include "engine/citp/replies.h"

#include <QImage>
#include <optional>

QByteArray compressedImage(const QImage &image, const char *format); // empty when that fails
// The image's pixels, row after row, without the gaps that an image may have between its rows.
QByteArray packedPixels(const QImage &image, QImage::Format format);

// Encodes an image as "JPEG", "PNG " or "RGBA" for these format codes, as "RGB8" for every other. The picture
// bears the code that was asked for. Nothing when there is no image or it takes more than `capacity` bytes;
// `layer` names it in the log.
std::optional<MsexPicture> encodePicture(const QImage &image, uint32_t format, int capacity, int layer);
