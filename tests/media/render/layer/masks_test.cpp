/*
 * Draws a layer of level 200 through small masks and reads single pixels back. saveMask() writes a
 * two-coloured picture to a file, readMaskImage() loads it, and the result goes either to the
 * layer's own mask or to a Mask drawn over the finished picture. The first hides parts of one
 * layer, the second blackens what is already there.
 */
#include <gtest/gtest.h>

#include "media/src/render/layer/mask.h"
#include "media/src/render/layer/mask_image.h"
#include "media/src/render/layer/pixel_layer.h"
#include "tests/support/media/drawing.h"
#include "tests/support/log_capture.h"

#include <QTemporaryDir>

namespace
{

const LayerContext context(0, "test");

// The left half in one colour, the right half in another.
QString saveMask(const QTemporaryDir &dir, QColor left, QColor right, QImage::Format format)
{
    QImage image(4, 4, format);
    image.fill(left);
    for (int y = 0; y < 4; ++y) {
        image.setPixelColor(2, y, right);
        image.setPixelColor(3, y, right);
    }
    const QString path = dir.filePath("mask.png");
    image.save(path);
    return path;
}

struct MaskCase {
    QColor left, right;
    QImage::Format format;
    int shownLeft, shownRight; // of a layer of level 200
};

// With an alpha channel that varies, alpha decides and colour doesn't count: in the last case
// opaque black shows the layer and transparent white hides it. Otherwise brightness decides, and
// grey 128 lets 200 * 128 / 255 = 100 through.
const MaskCase MASK_CASES[] = {
    {Qt::white, Qt::black, QImage::Format_RGB32, 200, 0},
    {Qt::white, Qt::black, QImage::Format_ARGB32, 200, 0}, // alpha without any shape
    {Qt::black, QColor(128, 128, 128), QImage::Format_Grayscale8, 0, 100},
    {QColor(0, 0, 0, 255), QColor(255, 255, 255, 0), QImage::Format_ARGB32, 200, 0},
};

TEST(Masks, HideTheLayerWhereTheyAreBlackOrTransparent)
{
    const QTemporaryDir dir;
    Drawing drawing;
    PixelLayer layer(context);
    layer.setEnabled(true);
    layer.newFrame(colourFrame({200, 200, 200}));
    for (const MaskCase &c : MASK_CASES) {
        layer.loadMask(readMaskImage(saveMask(dir, c.left, c.right, c.format), context));
        EXPECT_EQ(layer.maskSize(), QSize(4, 4));
        const QImage image = drawing.draw(layer);
        EXPECT_NEAR(qRed(image.pixel(0, 0)), c.shownLeft, 2);
        EXPECT_NEAR(qRed(image.pixel(3, 3)), c.shownRight, 2);
    }
    // Still the last mask, which hid the right half; inverted, it shows it.
    layer.setInvertMask(true);
    EXPECT_NEAR(qRed(drawing.draw(layer).pixel(3, 3)), 200, 2);
    // The inverted mask would hide the left half, but at intensity 0 it has no effect.
    layer.setMaskIntensity(0);
    EXPECT_NEAR(qRed(drawing.draw(layer).pixel(0, 0)), 200, 2);
    EXPECT_EQ(drawing.gl.messages, QStringList());
}

TEST(Masks, ThatCannotBeReadHideNothing)
{
    const LogCapture log;
    Drawing drawing;
    PixelLayer layer(context);
    layer.setEnabled(true);
    layer.newFrame(colourFrame({200, 200, 200}));
    layer.loadMask(readMaskImage("/nowhere.png", context));
    // Without a usable mask the layer appears at its full level rather than vanishing.
    EXPECT_NEAR(qRed(drawing.draw(layer).pixel(0, 0)), 200, 1);
    EXPECT_TRUE(log.lines().join('\n').contains("Couldn't open '/nowhere.png' as an image"));
    EXPECT_TRUE(log.lines().join('\n').contains("Mask was invalid, no mask loaded."));
}

TEST(Masks, CutTheOutputOutAndCoverWhatLiesBesideThem)
{
    const QTemporaryDir dir;
    Drawing drawing;
    PixelLayer layer(context);
    layer.setEnabled(true);
    layer.newFrame(colourFrame({200, 200, 200}));
    Mask mask(LayerContext(9, "screen"), TEXTURE_RGBA, false);
    mask.setEnabled(true);
    mask.texture.setMask(readMaskImage(saveMask(dir, Qt::white, Qt::black, QImage::Format_RGB32), context));

    drawing.draw(layer);
    // The false keeps the picture that the layer has just left there, so the 200 seen through the
    // white half is the layer's.
    QImage image = drawing.draw(mask, {}, false);
    EXPECT_NEAR(qRed(image.pixel(0, 0)), 200, 1);
    EXPECT_EQ(qRed(image.pixel(3, 0)), 0);

    // The right half was blackened above and has to be drawn anew.
    drawing.draw(layer);
    mask.geometry.setOffsetX(0.5f); // a picture's width is 1
    image = drawing.draw(mask, {}, false);
    // The mask now begins at column 2. Its white half lies over columns 2 and 3, and columns 0 and
    // 1, which it no longer reaches, are black.
    EXPECT_EQ(qRed(image.pixel(0, 0)), 0);
    EXPECT_NEAR(qRed(image.pixel(2, 0)), 200, 1);
    EXPECT_EQ(drawing.gl.messages, QStringList());
}

} // namespace
