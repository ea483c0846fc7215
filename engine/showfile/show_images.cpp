/*
 * Keeps the pictures under the plot and prepares them for drawing only when they are asked for.
 * The setters store a value, note in `reload` or `dirty` what it makes stale, and tell the
 * windows. show_image_current then loads the file or works out the pixels again if one of these
 * marks is set. Rotation, place and scale are stored without a mark, because they don't change the
 * pixels.
 */
#include "engine/showfile/show_images.h"

#include <algorithm>
#include <cmath>

#include "engine/foundation/host/host.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/own_files.h"

static void tell_windows()
{
    for (int window : {38, 3})
        host_window_content_changed(window);
}

ShowImages &show_images()
{
    static ShowImages images;
    return images;
}

ShowImage *show_image_get(ShowImages &images, int view, int index)
{
    // Both indices are checked before the table is touched: -1 or 16 as index gives null.
    const bool exists = view >= 0 && view < SHOW_IMAGE_VIEWS && index >= 0 && index < SHOW_IMAGES;
    return exists ? &images[size_t(view)][size_t(index)] : nullptr;
}

void show_images_reset(ShowImages &images)
{
    images = {};
}

// ---- Settings --------------------------------------------------------------------------------------------

void show_image_set_path(ShowImage &image, const QString &path)
{
    // The old path is compared before it is replaced, and |= keeps a reload that is still due.
    // Setting the same path again doesn't load the file again.
    image.reload |= image.path != path;
    image.path = path;
    tell_windows();
}

void show_image_set_level(ShowImage &image, float level)
{
    level = level > 0 ? std::min(level, 1.0f) : 0; // NaN becomes 0, too
    // qFuzzyCompare compares relative to the size of the values and is of no use near 0, so both
    // are moved up by 1.
    image.dirty |= !qFuzzyCompare(1 + level, 1 + image.level);
    image.level = level;
    tell_windows();
}

void show_image_set_flags(ShowImage &image, uint32_t flags)
{
    image.dirty |= image.flags != flags;
    image.flags = flags;
    tell_windows();
}

void show_image_set_flag(ShowImage &image, ShowImageFlag flag, bool on)
{
    show_image_set_flags(image, on ? image.flags | flag : image.flags & ~uint32_t(flag));
}

void show_image_set_rotation(ShowImage &image, float degrees)
{
    // fmod keeps the sign, so a negative rest gets a full turn added: 450 becomes 90 and -90
    // becomes 270.
    const float turn = std::fmod(degrees, 360.0f);
    image.rotation = turn < 0 ? turn + 360 : turn;
    tell_windows();
}

void show_image_set_place(ShowImage &image, float x, float y)
{
    image.x = x;
    image.y = y;
    tell_windows();
}

void show_image_set_scale(ShowImage &image, float percent)
{
    image.scale = std::max(percent, 0.0f);
    tell_windows();
}

// ---- Pictures --------------------------------------------------------------------------------------------

static QRgb processed_pixel(QRgb pixel, const ShowImage &image)
{
    // Inverts first and dims then: 200 inverted is 55, and at level 0.5 that gives 27. The alpha
    // value passes through unchanged.
    const auto channel = [&](int value) {
        const int shown = image.flags & SHOW_IMAGE_INVERTED ? 255 - value : value;
        return std::clamp(int(float(shown) * image.level), 0, 255);
    };
    return qRgba(channel(qRed(pixel)), channel(qGreen(pixel)), channel(qBlue(pixel)), qAlpha(pixel));
}

static void process(ShowImage &image)
{
    if (image.reload) {
        // In this format a pixel is one QRgb, which the casts of the scan lines below rely on.
        image.picture =
            QImage(file_in_use(datadir_file_path(image.path))).convertToFormat(QImage::Format_ARGB32);
        // Gives `processed` the size of the picture. Both share their pixels until scanLine()
        // detaches the copy, so the loaded picture stays as it was and each change starts from it
        // again.
        image.processed = image.picture;
        image.reload = false;
        // A file that can't be loaded empties the path. The null picture has no rows, so the loop
        // does nothing and the result is null as well.
        if (image.picture.isNull())
            image.path.clear();
    }
    image.dirty = false;
    const int width = image.picture.width();
    for (int y = 0; y < image.picture.height(); ++y) {
        const auto *from = reinterpret_cast<const QRgb *>(image.picture.constScanLine(y));
        auto *to = reinterpret_cast<QRgb *>(image.processed.scanLine(y));
        // A mirrored row is filled from its end: with a width of 4, pixel 0 goes to 3 and pixel 3
        // to 0.
        for (int x = 0; x < width; ++x)
            to[image.flags & SHOW_IMAGE_MIRRORED ? width - 1 - x : x] = processed_pixel(from[x], image);
    }
}

const QImage &show_image_current(ShowImage &image)
{
    if (image.dirty || image.reload)
        process(image);
    return image.processed;
}

// Goes through show_image_current, so a call loads each picture whose path has changed since it
// was last shown.
QVector<std::pair<int, int>> show_images_collect(ShowImages &images)
{
    QVector<std::pair<int, int>> found;
    for (int view = 0; view < SHOW_IMAGE_VIEWS; ++view)
        for (int index = 0; index < SHOW_IMAGES; ++index)
            if (!show_image_current(images[size_t(view)][size_t(index)]).isNull())
                found += {view, index};
    return found;
}
