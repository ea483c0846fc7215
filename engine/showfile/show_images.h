// Pictures that lie under the rig in the three views of the plot.
#pragma once

#include <QImage>
#include <QVector>
#include <array>
#include <cstdint>
#include <utility>

constexpr int SHOW_IMAGE_VIEWS = 3;
constexpr int SHOW_IMAGES = 16; // in each view

enum ShowImageFlag : uint32_t {
    SHOW_IMAGE_INVERTED = 0x1,
    SHOW_IMAGE_MIRRORED = 0x2,
};

struct ShowImage {
    QString path;       // in the data directory, or absolute
    float level = 1;    // 0 hides it
    uint32_t flags = 0; // ShowImageFlag
    float rotation = 0; // degrees, below 360
    float x = 0;        // of its centre
    float y = 0;
    float scale = 1; // percent

    bool reload = false; // the path changed
    bool dirty = false;  // how it is shown changed
    QImage picture;
    QImage processed;
};
using ShowImages = std::array<std::array<ShowImage, SHOW_IMAGES>, SHOW_IMAGE_VIEWS>;

ShowImages &show_images();
ShowImage *show_image_get(ShowImages &images, int view, int index); // null when there is none
void show_images_reset(ShowImages &images);

// These functions keep the value in range and tell the windows.
void show_image_set_path(ShowImage &image, const QString &path);
void show_image_set_level(ShowImage &image, float level);
void show_image_set_flags(ShowImage &image, uint32_t flags);
void show_image_set_flag(ShowImage &image, ShowImageFlag flag, bool on);
void show_image_set_rotation(ShowImage &image, float degrees);
void show_image_set_place(ShowImage &image, float x, float y);
void show_image_set_scale(ShowImage &image, float percent);

inline const QString &show_image_get_path(const ShowImage &image)
{
    return image.path;
}
inline float show_image_get_level(const ShowImage &image)
{
    return image.level;
}
inline float show_image_get_rotation(const ShowImage &image)
{
    return image.rotation;
}
inline float show_image_get_amount(const ShowImage &image)
{
    return image.scale;
}

// The image as it is shown. It is loaded on the first call.
const QImage &show_image_current(ShowImage &image);
// View and index of the images that have a picture.
QVector<std::pair<int, int>> show_images_collect(ShowImages &images);
