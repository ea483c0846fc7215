/*
 * Loads a mask picture so that the alpha of each pixel says how much shows. readMaskImage() opens
 * the file, converts it and turns it over, then keeps the alpha it came with or has
 * turn_brightness_into_alpha() make one from the colours. The layer only lends its id to the log
 * lines.
 */
#include "media/src/render/layer/mask_image.h"

#include "media/src/base/layer_context.h"
#include "media/src/base/layer_log.h"

#include <QImage>

static void log_file(LogLevel level, const LayerContext &layer, const char *before, const QString &file_name,
                     const char *after)
{
    if (Logger::isEnabled(level))
        logPrintf(level, layer.id, "%s%s%s", before, file_name.toUtf8().constData(), after);
}

// Needs an image that isn't null and has alpha as the fourth of four bytes. An alpha that is the
// same everywhere counts as no shape, whatever its value.
static bool alpha_varies(const QImage &image)
{
    const uchar first = image.constBits()[3];
    for (int y = 0; y < image.height(); ++y) {
        const uchar *row = image.constScanLine(y);
        for (int x = 0; x < image.width(); ++x) {
            if (row[x * 4 + 3] != first)
                return true;
        }
    }
    return false;
}

// Consoles' masks are made for these weights, in which red and blue have changed places.
static void turn_brightness_into_alpha(QImage &image)
{
    for (int y = 0; y < image.height(); ++y) {
        uchar *pixel = image.scanLine(y);
        for (int x = 0; x < image.width(); ++x, pixel += 4) {
            // The weights add up to 1, so white stays at 255. The bytes 200, 100, 50 give 22.8 +
            // 58.7 + 14.95 = 96.45, stored as 96.
            const double brightness = 0.114 * pixel[0] + 0.587 * pixel[1] + 0.299 * pixel[2];
            pixel[0] = pixel[1] = pixel[2] = 0;
            pixel[3] = uchar(brightness + 0.5);
        }
    }
}

QImage readMaskImage(const QString &fileName, const LayerContext &layer)
{
    if (fileName.isEmpty()) {
        log_file(LEVEL_WARNING, layer, "Requested mask filename is empty!", {}, "");
        return {};
    }
    const QImage file(fileName);
    if (file.isNull()) {
        log_file(LEVEL_ERROR, layer, "Couldn't open '", fileName, "' as an image ");
        return {};
    }
    QImage image = file.convertToFormat(QImage::Format_RGBA8888).mirrored();
    if (image.isNull()) {
        log_file(LEVEL_ERROR, layer, "Couldn't convert '", fileName, "' to GL format");
        return {};
    }
    // The conversion gives every picture an alpha, so `file` has to be asked whether it had one.
    if (file.hasAlphaChannel() && alpha_varies(image)) {
        log_file(LEVEL_DEBUG, layer, "Image '", fileName, "' has alpha channel - not converting");
        return image;
    }
    log_file(LEVEL_DEBUG, layer, "Image '", fileName,
             file.hasAlphaChannel() ? "' has uniform alpha channel - converting"
                                    : "' has no alpha channel - converting to only alpha");
    turn_brightness_into_alpha(image);
    return image;
}
