/*
 * Turns four blades into the quad that they leave open and back again, which has to keep
 * insertions and angles. Clipping the quad and edits of linked blades are checked on the same
 * types. The rotation tests stand apart: the closest point of two lines, Euler angles through a
 * rotation vector, and the tilt that follows a line between two pan and tilt positions.
 */
#include "engine/colour/framing.h"

#include <cmath>

#include <gtest/gtest.h>

#include "engine/colour/rotation.h"

static void expectCorner(const FramingPoint &corner, double x, double y)
{
    EXPECT_NEAR(corner.x, x, 1e-6);
    EXPECT_NEAR(corner.y, y, 1e-6);
}

TEST(Framing, BladesCutTheBeamAndCanBeReadBack)
{
    FramingBlades open;
    FramingQuad quad = framing_quad_from_blades(open);
    expectCorner(quad.corners[0], -1, 1);
    expectCorner(quad.corners[1], 1, 1);
    expectCorner(quad.corners[2], 1, -1);
    expectCorner(quad.corners[3], -1, -1);
    EXPECT_TRUE(framing_blades_equal(framing_blades_from_quad(quad), open));

    FramingBlades cut;
    // Insertion counts in parts of the whole beam, which is 2 wide: 1 - 2 * 0.25 = 0.5.
    cut.blades[0] = {0.25f, 0};
    expectCorner(framing_quad_from_blades(cut).corners[1], 1, 0.5);

    FramingBlades skewed = {{{0.1f, 10}, {0.2f, -20}, {0.3f, 5}, {0.05f, 30}}, 0};
    FramingBlades back = framing_blades_from_quad(framing_quad_from_blades(skewed));
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(back.blades[i].insertion, skewed.blades[i].insertion, 1e-5) << i;
        EXPECT_NEAR(back.blades[i].angle, skewed.blades[i].angle, 1e-3) << i;
    }
}

// Each side in turn runs the other way round once its neighbours have passed each other.
TEST(Framing, BladesThatCrossKeepTheirAngles)
{
    // Two opposite blades are in by 0.7 + 0.6 = 1.3 beams together, so they have passed each
    // other.
    const FramingBlades crossed[] = {{{{0.1f, -10}, {0.7f, 0}, {0.2f, 5}, {0.6f, 0}}, 0},
                                     {{{0.7f, 0}, {0.1f, -10}, {0.6f, 0}, {0.2f, 5}}, 0}};
    for (const FramingBlades &blades : crossed) {
        const FramingBlades back = framing_blades_from_quad(framing_quad_from_blades(blades));
        for (int i = 0; i < 4; ++i) {
            EXPECT_NEAR(back.blades[i].insertion, blades.blades[i].insertion, 1e-5) << i;
            EXPECT_NEAR(back.blades[i].angle, blades.blades[i].angle, 1e-3) << i;
        }
    }
}

TEST(Framing, ParallelBladesMeetNowhere)
{
    FramingBlades blades;
    // At 90 degrees the first blade runs parallel to both its neighbours, so neither corner on it
    // exists, and both fall back to the centre.
    blades.blades[0].angle = 90;
    FramingQuad quad = framing_quad_from_blades(blades);
    expectCorner(quad.corners[1], 0, 0);
    expectCorner(quad.corners[0], 0, 0);
}

TEST(Framing, ClippingKeepsTheQuadInTheBeam)
{
    FramingQuad quad = {{{0.5, 0.5}, {1.5, 0.5}, {1, -1}, {-1, -1}}};
    expectCorner(framing_quad_clip(quad).corners[1], 1, 0.5);

    // One side outside as a whole, upright or not, and a corner without a place.
    const FramingQuad odd[] = {{{{2, 1}, {2, 0.5}, {2, -1}, {2, 0}}},
                               {{{-3, 2}, {0, 4}, {0.5, 3}, {-0.5, 1.5}}},
                               {{{NAN, 0.5}, {0.5, NAN}, {1, -1}, {-1, -1}}}};
    for (const FramingQuad &q : odd)
        for (const FramingPoint &corner : framing_quad_clip(q).corners) {
            // A comparison with NaN fails, so this also wants a real place for the corners that
            // had none.
            EXPECT_LE(std::fabs(corner.x), 1);
            EXPECT_LE(std::fabs(corner.y), 1);
        }
}

TEST(Framing, EditsReachTheOppositeBladeOrAll)
{
    FramingBlades b = {{{0.1f, 1}, {0.2f, 2}, {0.3f, 3}, {0.4f, 4}}, 0};
    // Field 1 is the angle and 0 the insertion. The opposite blade takes over both, 0.1 in place
    // of its own 0.3, with the sign of the angle turned.
    framing_set_value(b.blades, 0, 1, FRAMING_OPPOSITE, 10);
    EXPECT_EQ(b.blades[0].angle, 10);
    EXPECT_EQ(b.blades[2].insertion, 0.1f);
    EXPECT_EQ(b.blades[2].angle, -10);
    framing_adjust(b.blades, 0, 1, FRAMING_OPPOSITE, 5);
    EXPECT_EQ(b.blades[2].angle, -15);
    framing_adjust(b.blades, 3, 0, FRAMING_ONE_BLADE, 0.1f);
    EXPECT_EQ(b.blades[3].insertion, 0.5f);
    EXPECT_EQ(b.blades[1].insertion, 0.2f);
    framing_set_value(b.blades, 0, 0, FRAMING_ALL_BLADES, 0.7f);
    EXPECT_EQ(b.blades[3].insertion, 0.7f);
    EXPECT_EQ(b.blades[3].angle, 4);

    // The last blade's values move to the first; with true they go back.
    framing_rotate_blades(b, false);
    EXPECT_EQ(b.blades[0].angle, 4);
    framing_rotate_blades(b, true);
    EXPECT_EQ(b.blades[3].angle, 4);
}

TEST(Rotation, LinesPassClosestInTheMiddle)
{
    // The first line is the x axis and the second crosses above it at (0, 0, 1), so the middle is
    // at z 0.5.
    ClosestPoint p = line_closest_midpoint({0, 0, 0}, {1, 0, 0}, {0, 1, 1}, {0, 1, 0});
    ASSERT_TRUE(p.valid);
    EXPECT_FLOAT_EQ(p.point.z, 0.5f);
    EXPECT_FLOAT_EQ(p.point.y, 0);
    // Parallel lines have no single closest point, and a zero direction makes no line.
    EXPECT_FALSE(line_closest_midpoint({0, 0, 0}, {0.6f, 0.8f, 0}, {0, 1, 1}, {0.6f, 0.8f, 0}).valid);
    EXPECT_FALSE(line_closest_midpoint({0, 0, 0}, {0, 0, 0}, {0, 1, 1}, {0, 1, 0}).valid);
}

TEST(Rotation, EulerAnglesGoThroughTheRotationVector)
{
    for (Vector3 euler :
         {Vector3{0, 0, 0}, {10, 20, 30}, {-80, 170, -120}, {0, 180, 0}, {0, 0, 180}, {90, 40, 0}}) {
        Vector3 back = rotation_vector_to_euler(euler_to_rotation_vector(euler));
        EXPECT_NEAR(back.x, euler.x, 0.02);
        // remainder folds the difference into -180 to 180, so that 180 and -180 count as the same
        // angle.
        EXPECT_NEAR(std::remainder(back.y - euler.y, 360), 0, 0.02) << euler.x << " " << euler.y;
        EXPECT_NEAR(std::remainder(back.z - euler.z, 360), 0, 0.02);
    }
    // Half a turn ends the same either way round, so the sign is left open.
    EXPECT_NEAR(std::fabs(euler_to_rotation_vector({0, 180, 0}).y), M_PI, 1e-5);
    EXPECT_EQ(euler_to_rotation_vector({360, 0, 0}).x, 0); // a whole turn is none
}

TEST(Rotation, TiltFollowsTheStraightLine)
{
    PanTiltLine line;
    pan_tilt_line_setup(line, 20000, 50000, 30000, 50000, {540, 270});
    ASSERT_TRUE(line.valid);
    // Positions are 16-bit with the middle at 0x8000, and the result counts from there: 50000 -
    // 32768 = 17232.
    EXPECT_NEAR(pan_tilt_line_tilt(line, 20000, 50000), 50000 - 0x8000, 1); // at the ends as set
    EXPECT_NEAR(pan_tilt_line_tilt(line, 30000, 50000), 50000 - 0x8000, 1);
    EXPECT_LT(pan_tilt_line_tilt(line, 25000, 50000), 50000 - 0x8000);

    pan_tilt_line_setup(line, 20000, 50000, 30000, 20000, {540, 270}); // over the top
    // Here the tilt comes back as it was given, without the middle taken off.
    EXPECT_EQ(pan_tilt_line_tilt(line, 25000, 50000), 50000);
}
