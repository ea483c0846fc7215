/*
 * Puts a two-pixel picture into an image slot with several effects and reads back its pixels, its
 * rotation and the slots in use.
 */
#include <gtest/gtest.h>

#include "engine/showfile/show_images.h"
#include "tests/support/data_directory.h"

TEST(ShowImages, APictureIsInvertedDimmedAndMirroredWhenItIsAskedFor)
{
    const DataDirectory data;
    QImage picture(2, 1, QImage::Format_ARGB32);
    picture.setPixel(0, 0, qRgba(0, 0, 0, 200));
    picture.setPixel(1, 0, qRgb(255, 255, 255));
    ASSERT_TRUE(picture.save(data.path("plan.png")));

    ShowImage &image = *show_image_get(show_images(), 2, 15), &missing = show_images()[0][0];
    show_image_set_path(image, "plan.png");
    show_image_set_path(missing, "gone.png");
    show_image_set_level(image, 0.5f);
    show_image_set_flags(image, SHOW_IMAGE_INVERTED | SHOW_IMAGE_MIRRORED);
    show_image_set_rotation(image, -90);
    // The white pixel inverts to black and moves left; the black one becomes 255, halves to 127
    // and keeps its alpha of 200.
    EXPECT_EQ(show_image_current(image).pixel(0, 0), qRgb(0, 0, 0));
    EXPECT_EQ(show_image_current(image).pixel(1, 0), qRgba(127, 127, 127, 200));
    EXPECT_EQ(show_image_get_rotation(image), 270);
    EXPECT_EQ(show_images_collect(show_images()), (QVector<std::pair<int, int>>{{2, 15}}));
    EXPECT_TRUE(show_image_get_path(missing).isEmpty());
}
