// What must be seen in pictures of one beam.
#include <gtest/gtest.h>

#include "engine/personality/icons/icons.h"
#include "tests/support/gl_context.h"
#include "tests/support/sceniva/beam_room/picture.h"

namespace
{

// Leaves one half open and the other closed, so that a turn can be seen.
constexpr uint32_t HALF_DISC = icon_id_of(0x0A, 2);

// A spot 4.6 m above the middle of the floor that shines straight down.
class BeamPictureTest : public testing::Test
{
protected:
    BeamPictureTest()
    {
        // Called for its effect alone, so that the icon exists before a test draws it as a gobo.
        icon_get(HALF_DISC);
        picture.shape.place.translate(0, 4.6f, 0);
        picture.beam.gobos = {picture.gobo(TEXTURE_SPOT)};
        // Without work light, what is bright in the picture comes from the beam.
        options.workLight = 0;
    }
    // Runs while the context still exists, so a message from OpenGL in any draw of the test makes
    // it fail.
    ~BeamPictureTest() override { EXPECT_EQ(gl.messages.join('\n'), ""); }

    // 0 to 255, in the last picture.
    int level(const QVector3D &point) const { return qGray(image.pixel(picture.pixelOf(point))); }

    // Must stay before picture, which is built with it and has to be destroyed first.
    GlContext gl;
    BeamPicture picture{gl, {400, 300}};
    BeamPictureOptions options;
    QImage image;
};

// In grey levels from 0 to 255. The gap between them leaves room for soft edges and rounding.
constexpr int BRIGHT = 60, DARK = 8;

} // namespace

TEST_F(BeamPictureTest, LightsTheHazeAndADiscOnTheFloor)
{
    options.haze = false;
    image = picture.draw(options);
    // 4.6 * tan(10°) = 0.81, widened by the lens. The places checked are a tenth inside and
    // outside of that edge.
    const float radius = 4.6f * std::tan(qDegreesToRadians(10.0f)) + picture.shape.lensRadius;
    for (const float side : {-1.0f, 1.0f}) {
        EXPECT_GT(level({side * radius * 0.9f, 0, 0}), BRIGHT);
        EXPECT_LT(level({side * radius * 1.1f, 0, 0}), DARK);
    }
    options.haze = true;
    // Haze and projection are drawn one at a time, as otherwise light on the floor behind could
    // pass for light in the air.
    options.projection = false;
    image = picture.draw(options);
    EXPECT_GT(level({0, 4.3f, 0}), level({0, 1, 0})); // brighter towards the lamp
    EXPECT_GT(level({0, 1, 0}), BRIGHT);
    // At a height of 1 the beam is 3.6 * 0.176 = 0.63 wide to each side, plus the lens's radius,
    // so 1.5 is well outside.
    EXPECT_LT(level({1.5f, 1, 0}), DARK);
    EXPECT_LT(level({0, 5, 0}), DARK); // nothing behind the lens
}

TEST_F(BeamPictureTest, CarriesTheGoboInTheHazeAndOnTheFloor)
{
    for (const bool haze : {false, true}) {
        options.haze = haze;
        options.projection = !haze;
        const float height = haze ? 1.5f : 0;
        int sides[2];
        for (const int turned : {0, 1}) {
            picture.beam.gobos = {picture.gobo(HALF_DISC, turned ? 180 : 0)};
            image = picture.draw(options);
            // Right minus left. At 0.35 both places are inside the beam, also at the height of
            // 1.5, where it reaches 0.55 and the lens's radius.
            sides[turned] = level({0.35f, height, 0}) - level({-0.35f, height, 0});
        }
        EXPECT_GT(std::abs(sides[0]), BRIGHT / 2) << haze;
        // A negative product means that the differences have opposite signs, whichever side is
        // open at first.
        EXPECT_LT(sides[0] * sides[1], 0) << haze; // half a turn swaps the sides
    }
}

TEST_F(BeamPictureTest, ThingsInTheWayCastShadows)
{
    // It covers x from 0.05 to 1.55. Light on its way to x = 0.4 on the floor passes the height of
    // 2 at 0.4 * 2.6 / 4.6 = 0.23 and is stopped.
    picture.stage.addBox({1.5f, 0.1f, 1.5f}, {0.8f, 2, 0}); // takes the right half of the beam
    for (const bool haze : {false, true}) {
        options.haze = haze;
        options.projection = !haze;
        const float height = haze ? 1 : 0;
        for (const bool smooth : {false, true}) {
            options.shadows = true;
            options.smoothShadows = smooth;
            image = picture.draw(options);
            EXPECT_LT(level({0.4f, height, 0}), DARK) << haze << smooth;
            EXPECT_GT(level({-0.4f, height, 0}), BRIGHT) << haze << smooth;
        }
        // Without shadows the same place is lit, which shows that the box darkened it and not the
        // beam's edge.
        options.shadows = false;
        image = picture.draw(options);
        EXPECT_GT(level({0.4f, height, 0}), BRIGHT) << haze;
    }
}

// A banner is 1 mm thick. Its rear side, which the shadow map holds, must not darken the front.
TEST_F(BeamPictureTest, ThinSheetsAreLitEvenlyAlsoAtFlatAngles)
{
    picture.stage.addBox({3, 3, 0.001f}, {0, 1.6f, 0}, GREY_60);
    options.haze = false;
    options.eye = {0, 1.6f, 7};
    options.lookAt = {0, 1.6f, 0};
    for (const float degrees : {30.0f, 55.0f, 75.0f}) { // between the beam and the sheet's normal
        const float angle = qDegreesToRadians(degrees);
        picture.shape.place.setToIdentity();
        // 4 m from the middle of the sheet, at the given angle from its normal. The beam points
        // down at first, so 90 - degrees about x aims it back at the middle: at 30 degrees, a turn
        // of 60.
        picture.shape.place.translate(0, 1.6f + 4 * std::sin(angle), 4 * std::cos(angle));
        picture.shape.place.rotate(90 - degrees, 1, 0, 0);
        options.shadows = false;
        // The reference for each pixel, since brightness changes with the angle and across the
        // beam.
        const QImage unshadowed = picture.draw(options);
        options.shadows = true;
        for (const bool smooth : {false, true}) {
            options.smoothShadows = smooth;
            image = picture.draw(options);
            int darker = 0;
            for (float x = -0.3f; x <= 0.3f; x += 0.02f) {
                for (float y = -0.3f; y <= 0.3f; y += 0.02f) {
                    const QPoint pixel = picture.pixelOf({x, 1.6f + y, 0});
                    // Three grey levels are allowed for rounding. Anything darker is the sheet's
                    // shadow on itself.
                    darker += qGray(image.pixel(pixel)) < qGray(unshadowed.pixel(pixel)) - 3;
                }
            }
            EXPECT_EQ(darker, 0) << degrees << smooth;
        }
    }
}

TEST_F(BeamPictureTest, EndsAtTheWallAlsoWithoutShadows)
{
    picture.shape.place.setToIdentity();
    picture.shape.place.translate(0, 3, 0);
    picture.shape.place.rotate(90, 1, 0, 0); // to the rear
    options.eye = {11, 3, -3};
    options.lookAt = {0, 3, -3};
    for (const bool shadows : {true, false}) {
        options.shadows = shadows;
        image = picture.draw(options);
        // The wall lies between these two places. Without shadows there is no shadow map to stop
        // the light there, so the beam must end by other means.
        EXPECT_GT(level({0, 3, -3}), BRIGHT) << shadows;
        EXPECT_LT(level({0, 3, -5}), DARK) << shadows;
    }
}

TEST_F(BeamPictureTest, FillsTheViewFromInside)
{
    options.projection = false;
    // Inside the beam, which is 1.1 * 0.176 = 0.19 wide to each side here, plus the lens's radius.
    // The sides of its mesh surround the eye.
    options.eye = {0.05f, 3.5f, 0};
    options.lookAt = {0.051f, 0, -0.2f};
    for (const bool shadows : {true, false}) {
        options.shadows = shadows;
        image = picture.draw(options); // down the beam, which the middle of the view never leaves
        EXPECT_GT(level({0.05f, 0, 0}), DARK) << shadows;
        EXPECT_GT(level({0.3f, 0, 0.3f}), DARK) << shadows;
    }
    options.lookAt = {5, 3.5f, 0}; // out of it
    image = picture.draw(options);
    // The middle of the 400 by 300 picture. The eye is still in lit haze, even though it looks
    // across the beam.
    EXPECT_GT(qGray(image.pixel(200, 150)), DARK);
}

TEST_F(BeamPictureTest, LeavesMarkedObjectsUnlit)
{
    // Its top is at 0.5 + 0.1 / 2 = 0.55, where the level is read.
    const StageObject box = picture.stage.addBox({0.4f, 0.1f, 0.4f}, {0, 0.5f, 0});
    options.haze = false;
    options.eye = {0, 5, 8};
    image = picture.draw(options);
    EXPECT_GT(level({0, 0.55f, 0}), BRIGHT);
    // Written straight into the object's block, so the next draw uses it without adding the box
    // again.
    picture.stage.blocks.block<ObjectBlock>(box.block).attachColour = {0, 0, 0, 1};
    image = picture.draw(options);
    EXPECT_LT(level({0, 0.55f, 0}), DARK);
}

TEST_F(BeamPictureTest, WireBeamsFadeAndEndAtTheFloor)
{
    options.eye = {0, 2, 14};
    options.lookAt = {0, 1, 0};
    image = picture.drawWire(options);
    const auto brightest = [&](float height) {
        int level = 0;
        // The lines are thin and their places aren't known exactly, so a whole row is searched in
        // steps of 1 cm.
        for (float x = -1.5f; x < 1.5f; x += 0.01f)
            level = std::max(level, qGray(image.pixel(picture.pixelOf({x, height, 0}))));
        return level;
    };
    EXPECT_GT(brightest(4), BRIGHT);
    EXPECT_GT(brightest(4), brightest(1));
    EXPECT_GT(brightest(1), BRIGHT);
    // Below the floor, so the lines must have ended.
    EXPECT_LT(brightest(-0.9f), DARK);
}

// ---- Cross-sections --------------------------------------------------------------------------------------

namespace
{

// The light at a place of the cross-section, which reaches from -1 to 1; y upwards.
int lightAt(const QImage &image, float x, float y)
{
    // The light is in the alpha channel. Image rows run downwards, hence 1 - y: y = 0.5 is a
    // quarter from the top. x = 1 or y = -1 would be just outside the image.
    return qAlpha(
        image.pixel(int((x + 1) / 2 * float(image.width())), int((1 - y) / 2 * float(image.height()))));
}

} // namespace

TEST_F(BeamPictureTest, GobosStack)
{
    picture.beam.gobos = {picture.gobo(HALF_DISC), picture.gobo(HALF_DISC, 90)};
    const QImage both = picture.drawCrossSection();
    int open = 0;
    for (const float x : {-0.4f, 0.4f}) {
        for (const float y : {-0.4f, 0.4f})
            open += lightAt(both, x, y) > 250;
    }
    EXPECT_EQ(open, 1); // the quarter that both leave open
}

TEST_F(BeamPictureTest, IsOpenWhereAGoboHasNoPicture)
{
    picture.beam.gobos = {picture.gobo(0x0AFFFFFF)};
    // A missing picture lets all light through, instead of making the beam vanish.
    EXPECT_EQ(lightAt(picture.drawCrossSection(), 0, 0), 255);
}

TEST_F(BeamPictureTest, IrisAndBladesCloseTheBeam)
{
    // A quarter of the area is half the radius, sqrt(0.25) = 0.5, so the edge lies between the two
    // samples.
    picture.shape.iris = 0.25f; // of the area
    QImage image = picture.drawCrossSection();
    EXPECT_EQ(lightAt(image, 0.45f, 0), 255);
    EXPECT_EQ(lightAt(image, 0.55f, 0), 0);

    // The iris has to open again, or it would also close the place at -0.8.
    picture.shape.iris = 1;
    // The number is where the blade's edge stands above the middle, not how far it has moved in:
    // 0.25 stays open and 0.35 is closed.
    picture.shape.blades[0] = 0.3f; // from above
    image = picture.drawCrossSection();
    EXPECT_EQ(lightAt(image, 0, 0.25f), 255);
    EXPECT_EQ(lightAt(image, 0, 0.35f), 0);
    EXPECT_EQ(lightAt(image, 0, -0.8f), 255);
}

TEST_F(BeamPictureTest, PrismsCopyTheBeamAndShareItsLight)
{
    // One copy goes up and two go down to the sides, so there is a gap straight below the middle.
    const BeamPrism three{{{0, 1, 1, 1}, {0.866f, -0.5f, 1, 1}, {-0.866f, -0.5f, 1, 1}}, 0.5f};
    picture.beam.prismCount = 1;
    picture.beam.prisms[0] = three;
    QImage image = picture.drawCrossSection();
    // A third of the light, 255 / 3 = 85.
    EXPECT_NEAR(lightAt(image, 0, 0.7f), 85, 1);
    EXPECT_NEAR(lightAt(image, 0.6f, -0.35f), 85, 1);
    EXPECT_EQ(lightAt(image, 0, -0.7f), 0);

    picture.beam.prismAngles[0] = 180;
    image = picture.drawCrossSection();
    // Half a turn brings the upper copy to where the gap was.
    EXPECT_NEAR(lightAt(image, 0, -0.7f), 85, 1);
    EXPECT_EQ(lightAt(image, 0, 0.7f), 0);

    // The second prism copies what the first one made: nine beams, each with a ninth of the light.
    picture.beam.prismAngles[0] = 0;
    picture.beam.prismCount = 2;
    picture.beam.prisms[1] = three;
    image = picture.drawCrossSection();
    // 255 / 9 = 28.3.
    EXPECT_NEAR(lightAt(image, 0, 0.9f), 28, 2);
}
