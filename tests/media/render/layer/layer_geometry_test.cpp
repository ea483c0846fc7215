/*
 * Checks how a LayerGeometry turns its sizes, cells and offsets into a matrix: stretching to the
 * screen, rotation, and the guess at where a moving offset has got to between two arrivals. Time
 * stands still except in arrive(), so offsetAt() can ask for an exact moment after the last value.
 * Modes and angles go in through cells that take a pointer, and matrix() is called before the
 * stretch factors are read.
 */
#include "media/src/base/time_source.h"
#include "media/src/render/layer/layer_geometry.h"

#include <gtest/gtest.h>
#include <initializer_list>

namespace
{

struct Clock : TimeSource {
    TimeMs now = 0;
    TimeMs time() override { return now; }
};

struct LayerGeometryTest : testing::Test {
    // The clock moves on before the value is set, so a pause of 0 makes a value arrive in the same
    // millisecond as the one before it.
    void arrive(std::initializer_list<float> values, int pause = 30)
    {
        for (const float value : values) {
            clock.now += pause;
            geometry.setOffsetX(value);
        }
    }
    // The screen is 2 wide in the matrix and 1 wide in offsets, hence the half.
    float offsetAt(TimeSource::TimeMs time) { return geometry.matrixAt(time)(0, 3) / 2; }

    // Has to stand before geometry, which is given its address when it is built.
    Clock clock;
    LayerGeometry geometry{SCREEN_SPACE, &clock, 2};
};

} // namespace

TEST_F(LayerGeometryTest, StretchesThePictureOverTheScreen)
{
    struct Case {
        int mode;
        QSize media;
        double x, y;
    };
    // 1440 x 1080 on 1920 x 1080 fills 1440 / 1920 = 0.75 of the width; filling the width instead
    // makes it 1920 / 1440 = 4/3 too high. A height of 0 gives factors of 1.
    const Case cases[] = {
        {STRETCH_FILL_SCREEN, {1440, 1080}, 0.75, 1}, {STRETCH_FILL_SCREEN, {1920, 540}, 1, 0.5},
        {STRETCH_FILL_X, {1440, 1080}, 1, 4 / 3.0},   {STRETCH_FILL_Y, {1920, 540}, 2, 1},
        {STRETCH_FILL_XY, {1440, 1080}, 1, 1},        {STRETCH_FILL_X, {1440, 0}, 1, 1},
        {STRETCH_LAYER_1 + 4, {1440, 1080}, 1, 1}, // nothing is known of layer 5
    };
    geometry.setScreenSize({1920, 1080});
    for (const Case &c : cases) {
        geometry.stretchModeCell()->set(&c.mode);
        geometry.setMediaSize(c.media);
        const QMatrix4x4 matrix = geometry.matrix();
        EXPECT_DOUBLE_EQ(geometry.stretchFactors().x, c.x) << c.mode;
        EXPECT_DOUBLE_EQ(geometry.stretchFactors().y, c.y) << c.mode;
        EXPECT_FLOAT_EQ(matrix(0, 0), float(c.x));
        EXPECT_FLOAT_EQ(matrix(1, 1), float(c.y));
    }
}

TEST_F(LayerGeometryTest, StretchesLikeAnotherLayerButNeverLikeItself)
{
    LayerGeometry other(SCREEN_SPACE, nullTimeSource, 0);
    other.setScreenSize({1920, 1080});
    other.setMediaSize({960, 1080});
    other.matrix();

    geometry.setScreenSize({1920, 1080});
    // As large as the screen, so its own factor would be 1; the 0.5 expected below can only be the
    // other layer's 960 / 1920.
    geometry.setMediaSize({1920, 1080});
    geometry.registerStretchSource(0, &other);
    int mode = STRETCH_LAYER_1;
    geometry.stretchModeCell()->set(&mode);
    geometry.matrix();
    EXPECT_DOUBLE_EQ(geometry.stretchFactors().x, 0.5);

    // This geometry was built with index 2, so the mode names itself and the cell falls back to
    // filling the screen.
    mode = STRETCH_LAYER_1 + 2;
    EXPECT_EQ(*geometry.stretchModeCell()->set(&mode), STRETCH_FILL_SCREEN);
}

TEST_F(LayerGeometryTest, TurnsAPictureWithoutShearingIt)
{
    geometry.setScreenSize({1920, 1080});
    geometry.setMediaSize({960, 1080});
    const float degrees = 30;
    geometry.rotateZCell()->set(&degrees);
    const QMatrix4x4 matrix = geometry.matrix();
    const auto pixels = [&matrix](float x, float y) {
        // From the matrix's units to pixels, as half the screen is 960 x 540. Lengths and angles
        // mean nothing before that, since the two axes have different scales.
        return matrix.mapVector(QVector3D(x, y, 0)) * QVector3D(960, 540, 1);
    };
    EXPECT_NEAR(pixels(1, 0).length(), 480, 0.01);
    EXPECT_NEAR(pixels(0, 1).length(), 540, 0.01);
    EXPECT_NEAR(QVector3D::dotProduct(pixels(1, 0), pixels(0, 1)), 0, 1);
    EXPECT_LT(pixels(1, 0).y(), 0); // clockwise
}

TEST_F(LayerGeometryTest, TurnsAMaskAboutTheMiddleOfItsTexture)
{
    LayerGeometry mask(TEXTURE_SPACE, nullTimeSource, LAYER_NONE);
    const float degrees = 90;
    mask.rotateZCell()->set(&degrees);
    // Turned about (0.5, 0.5), the corner (0, 0) lands on (0, 1).
    const QVector3D corner = mask.matrix().map(QVector3D(0, 0, 0));
    EXPECT_NEAR(corner.x(), 0, 1e-6);
    EXPECT_NEAR(corner.y(), 1, 1e-6);
    EXPECT_NEAR((mask.matrix().map(QVector3D(0.5f, 0.5f, 0)) - QVector3D(0.5f, 0.5f, 0)).length(), 0, 1e-6);
}

TEST_F(LayerGeometryTest, GoesOnMovingBetweenTwoArrivals)
{
    arrive({100, 101, 102, 103});
    // The values rise by 1 in 30 ms, so 15 ms later half a step is added.
    EXPECT_FLOAT_EQ(offsetAt(clock.now + 15), 103.5f);

    arrive({103, 103, 103, 103, 103});
    EXPECT_FLOAT_EQ(offsetAt(clock.now + 15), 103);
}

TEST_F(LayerGeometryTest, StaysAtTheLastValueWhenItsRateIsUnknown)
{
    arrive({10, 11, 12, 13}); // 13 is a jump of more than a tenth
    EXPECT_FLOAT_EQ(offsetAt(clock.now + 15), 13);

    arrive({100, 101, 102, 103});
    // No time passes between 103 and 104, so there is no rate to go on with.
    arrive({104}, 0);
    EXPECT_FLOAT_EQ(offsetAt(clock.now + 15), 104);

    arrive({105, 106, 107});
    // A new screen size ends the movement: the offset stays at 107 instead of going on to 107.5.
    geometry.setScreenSize({1920, 1080});
    EXPECT_FLOAT_EQ(offsetAt(clock.now + 15), 107);
}
