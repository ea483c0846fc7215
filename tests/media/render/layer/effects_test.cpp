// What the programs make of colours and places.
#include <gtest/gtest.h>

#include "media/src/render/layer/layer_effects.h"
#include "media/src/render/layer/pixel_layer.h"
#include "media/src/render/layer/placement_modes.h"
#include "tests/support/media/drawing.h"

#include <QThread>
#include <QVector2D>

extern "C" {
#include <libavutil/pixfmt.h>
}

namespace
{

// Its three channels differ, so an effect that mixes them up can't pass.
const QColor PINK(200, 100, 150);

struct ColourCase {
    int effect;
    int params[3];
    QColor picture;
    QColor shown; // over black, so transparency darkens it
};

// Some of the sums: the grey of PINK is 0.299 * 200 + 0.587 * 100 + 0.114 * 150 = 136. Colourising
// multiplies it by the parameters, so blue becomes 136 * 128 / 255 = 68. The first mask has an
// opacity of 1 - 136 / 255 = 0.47, which leaves 94 of the red 200 over black. A hue of 85 is a
// third of the circle of 255, so the offset turns red into green. Effect 99 doesn't exist and
// changes nothing.
const ColourCase COLOUR_CASES[] = {
    {COL_FX_NONE, {0, 0, 0}, PINK, PINK},
    {COL_FX_BW, {0, 0, 0}, PINK, {136, 136, 136}},
    {COL_FX_RGB_SELECT, {2, 5, 4}, PINK, {100, 55, 136}},
    {COL_FX_RGB_SELECT, {8, 0, 9}, PINK, {119, 0, 0}},
    {COL_FX_POSTERISE, {0, 0, 2}, PINK, {255, 0, 128}},
    {COL_FX_COLOURISE, {255, 0, 128}, PINK, {136, 0, 68}},
    {COL_FX_MASK, {0, 0, 0}, PINK, {94, 47, 70}}, // transparent where it is bright
    {COL_FX_MASK, {3, 0, 0}, PINK, {29, 82, 56}}, // inverted, and opaque where it is bright
    {COL_FX_MASK, {4, 255, 0}, PINK, {255, 255, 255}},
    {COL_FX_MASK, {6, 85, 255}, PINK, {0, 136, 0}},
    {COL_FX_KEY, {85, 60, 255}, {0, 255, 0}, {0, 0, 0}}, // pure green goes, other colours stay
    {COL_FX_KEY, {85, 60, 255}, {255, 0, 0}, {255, 0, 0}},
    {COL_FX_KEY, {85, 60, 255}, {90, 90, 90}, {90, 90, 90}},
    {COL_FX_HUE_OFFSET, {85, 0, 0}, {200, 100, 100}, {100, 200, 100}},
    {COL_FX_HUE_FILTER, {0, 60, 255}, {200, 0, 0}, {200, 0, 0}},
    {COL_FX_HUE_FILTER, {0, 60, 255}, {0, 0, 200}, {200, 200, 200}},
    {COL_FX_INVERT, {0, 0, 0}, PINK, {55, 155, 105}},
    {99, {0, 0, 0}, PINK, PINK},
};

TEST(ColourEffects, ChangeTheColoursOfALayer)
{
    Drawing drawing;
    PixelLayer layer(LayerContext(0, "test"));
    layer.setEnabled(true);
    for (const ColourCase &c : COLOUR_CASES) {
        layer.newFrame(colourFrame(c.picture));
        layer.setColourEffect(c.effect, c.params[0], c.params[1], c.params[2], 1, 1, 1);
        const QColor shown = drawing.draw(layer).pixelColor(1, 1);
        // Leaves room for rounding in the shader and in the frame buffer.
        EXPECT_LE(colourDistance(shown.rgb(), c.shown.rgb()), 2)
            << colourEffectName(c.effect) << " " << c.params[0] << ": " << qPrintable(shown.name());
    }
    layer.newFrame(colourFrame(PINK));
    // The last three arguments scale red, green and blue after the effect: inverted PINK is 55,
    // 155, 105, which gives 55, 78 and 0. Scaled before it, blue would end up at 255.
    layer.setColourEffect(COL_FX_INVERT, 0, 0, 0, 1, 0.5f, 0);
    EXPECT_LE(colourDistance(drawing.draw(layer).pixel(1, 1), qRgb(55, 78, 0)), 2);
    EXPECT_EQ(drawing.gl.messages, QStringList());
}

// Four greys: 1 and 2 in the top row, 3 and 4 below.
Frame fourCorners()
{
    QByteArray pixels;
    for (const int y : {0, 0, 0, 0, 2, 2, 2, 2}) {
        // Each pixel gets its number times 50 in all three channels: the lower right one is 50 *
        // (2 + 2) = 200.
        for (const int x : {1, 1, 1, 1, 2, 2, 2, 2})
            pixels += QByteArray(3, char(50 * (x + y)));
    }
    return pictureFrame(pixels, AV_PIX_FMT_RGB24, {8, 8});
}

// Turns the greys back into the numbers of fourCorners: 150 / 50 gives '3'. Rounding hides small
// errors of the drawing.
std::string topRow(const QImage &image)
{
    std::string greys;
    for (int x = 0; x < image.width(); ++x)
        greys += char('0' + qRound(qRed(image.pixel(x, 0)) / 50.0));
    return greys;
}

std::string leftColumn(const QImage &image)
{
    // The matrix swaps x and y, so the left column becomes the top row, with its upper end first.
    return topRow(image.transformed(QTransform(0, 1, 1, 0, 0, 0)));
}

TEST(PhysicalEffects, TileMirrorAndScrollThePicture)
{
    Drawing drawing({8, 8});
    PixelLayer layer(LayerContext(0, "test"));
    layer.setEnabled(true);
    layer.newFrame(fourCorners());
    EXPECT_EQ(topRow(drawing.draw(layer)), "11112222");
    EXPECT_EQ(leftColumn(drawing.draw(layer)), "11113333");

    layer.setPhysicalEffect(PHYS_FX_TILE, 2, 1, 0);
    EXPECT_EQ(topRow(drawing.draw(layer)), "11221122");
    // With 64 the copies are mirrored across but not down: the row reads 1122 2211, while the
    // column just repeats 1133.
    layer.setPhysicalEffect(PHYS_FX_TILE, 2, 2, 64);
    EXPECT_EQ(topRow(drawing.draw(layer)), "11222211");
    EXPECT_EQ(leftColumn(drawing.draw(layer)), "11331133");
    // Now it is the other way round, mirrored down only. Zero copies across still show one.
    layer.setPhysicalEffect(PHYS_FX_TILE, 0, 2, 128);
    EXPECT_EQ(topRow(drawing.draw(layer)), "11112222");
    EXPECT_EQ(leftColumn(drawing.draw(layer)), "11333311");

    // Switched off so that the mirrors of setTile are seen alone.
    layer.setPhysicalEffect(PHYS_FX_NONE, 0, 0, 0);
    layer.setTile(MIRROR_H | MIRROR_V);
    EXPECT_EQ(topRow(drawing.draw(layer)), "11222211");
    EXPECT_EQ(leftColumn(drawing.draw(layer)), "11333311");

    layer.setTile(0);
    layer.setPhysicalEffect(PHYS_FX_SCROLL_INDEX, 64, 128, 0);
    layer.tickPhysicalEffect(); // starts to move
    // The second tick needs some time to have passed since the first, or the picture would not
    // have moved.
    QThread::msleep(20);
    layer.tickPhysicalEffect();
    // Half a picture up brings 33334444 to the top. Two of the 8 pixels to the right, with what
    // leaves on one side coming back on the other, make it 44333344.
    EXPECT_EQ(topRow(drawing.draw(layer)), "44333344"); // a quarter to the right, half a picture up
    EXPECT_EQ(drawing.gl.messages, QStringList());
}

TEST(PhysicalEffects, ShakeAWidePictureWithoutShearingIt)
{
    float params[3] = {};
    PhysicalEffect effect(&params[0], &params[1], &params[2]);
    effect.set(PHYS_FX_SHAKE, 0, 0, 255);
    const QMatrix4x4 matrix = effect.matrix(2);
    // The matrix works on coordinates that run from -1 to 1 both ways, though the picture is twice
    // as wide as high. Halving x before and doubling it after gives true lengths on the screen.
    // mapVector leaves out any shift, so only turning and scaling are measured.
    const auto on_screen = [&](float x, float y) {
        const QVector3D to = matrix.mapVector({x / 2, y, 0});
        return QVector2D(to.x() * 2, to.y());
    };
    EXPECT_NEAR(on_screen(1, 0).length(), 1, 1e-4);
    EXPECT_NEAR(on_screen(0, 1).length(), 1, 1e-4);
    // Two sides of length 1 that are still at a right angle mean a pure rotation. One that ignored
    // the width would stretch and slant them.
    EXPECT_NEAR(QVector2D::dotProduct(on_screen(1, 0), on_screen(0, 1)), 0, 1e-4);
    effect.set(PHYS_FX_NONE, 0, 0, 255);
    EXPECT_TRUE(effect.matrix(2).isIdentity());
}

} // namespace
