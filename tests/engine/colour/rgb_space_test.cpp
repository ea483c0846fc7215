/*
 * Checks the conversions between xyY, RGB and HSI in each RGB space, the hash of a space's
 * coordinates, stacked filters, clipping to a space's triangle, and the sampling of spectra. A
 * null space stands for the default one, sRGB. In converted colours Y is the level of the
 * strongest component, while in a space's primaries it is the share of white's luminance.
 */
#include "engine/colour/rgb_space.h"

#include <gtest/gtest.h>

#include "engine/colour/spectrum.h"

static void expectNear(XyYColour a, XyYColour b, double tolerance = 1e-5)
{
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.Y, b.Y, tolerance);
}

TEST(RgbSpace, SrgbGivesItsKnownLuminanceShares)
{
    RgbSpacePtr space = rgbspace_default();
    // The three shares add up to 1, the luminance of white.
    EXPECT_NEAR(space->red.Y, 0.21264, 1e-4);
    EXPECT_NEAR(space->green.Y, 0.71517, 1e-4);
    EXPECT_NEAR(space->blue.Y, 0.07219, 1e-4);
    RgbColour white = colour_xyY_to_rgb({0.3127f, 0.3290f, 1}, nullptr);
    EXPECT_NEAR(white.r, 1, 1e-5);
    EXPECT_NEAR(white.g, 1, 1e-5);
    EXPECT_NEAR(white.b, 1, 1e-5);
}

TEST(RgbSpace, ColoursComeBackFromEverySpace)
{
    for (int type = 0; type < 4; ++type) {
        RgbSpacePtr space = rgbspace_for_type(type);
        XyYColour colour = colour_rgb_to_xyY({0.2f, 0.4f, 0.1f}, space);
        // Y is the largest component, here green's 0.4, and not a weighted luminance.
        EXPECT_EQ(colour.Y, 0.4f);
        RgbColour back = colour_xyY_to_rgb(colour, space);
        EXPECT_NEAR(back.r, 0.2, 1e-5);
        EXPECT_NEAR(back.b, 0.1, 1e-5);
        expectNear(colour_hsi_to_xyY(colour_xyY_to_hsi(colour, space), space), colour);
    }
    // A y of 0 and a black without chromaticity would both lead to a division by zero. They give
    // zeros instead.
    EXPECT_EQ(colour_xyY_to_rgb({0.3f, 0, 1}, nullptr).r, 0);
    EXPECT_EQ(colour_rgb_to_xyY({0, 0, 0}, nullptr).x, 0);
    // An unknown type falls back to the default space, but has no name.
    EXPECT_EQ(rgbspace_for_type(7), rgbspace_default());
    EXPECT_EQ(rgbspace_name(3), "UHDTV (BT.2020)");
    EXPECT_EQ(rgbspace_name(7), "");
}

TEST(RgbSpace, HashFollowsTheCoordinates)
{
    // MurmurHash64A with seed 0xc70f6907 of "0.64,0.33:0.3,0.6:0.15,0.06:0.3127,0.329".
    XyPair r = {0.64f, 0.33f}, g = {0.3f, 0.6f}, b = {0.15f, 0.06f}, w = {0.3127f, 0.329f};
    // The hash is taken over the coordinates as text, in the order red, green, blue, white.
    // Swapping two primaries therefore changes it.
    EXPECT_EQ(rgbspace_hash(r, g, b, w), colour_text_hash("0.64,0.33:0.3,0.6:0.15,0.06:0.3127,0.329"));
    EXPECT_NE(rgbspace_hash(r, g, b, w), rgbspace_hash(r, b, g, w));
}

TEST(RgbSpace, FiltersMultiply)
{
    XyYColour filter = colour_rgb_to_xyY({0.9f, 0.5f, 0.3f}, rgbspace_wide());
    expectNear(colour_filter_stack(std::vector{filter}), filter);
    // Filters multiply component by component in the wide space: 0.9 * 0.9 = 0.81, 0.5 * 0.5 =
    // 0.25 and 0.3 * 0.3 = 0.09.
    expectNear(colour_filter_stack(std::vector{filter, filter}),
               colour_rgb_to_xyY({0.81f, 0.25f, 0.09f}, rgbspace_wide()));
    // No filter at all lets everything through, which is white at full level.
    expectNear(colour_filter_stack({}), {0.3127f, 0.3290f, 1});
}

TEST(RgbSpace, ColoursOutsideMoveToTheNearestEdgeOrCorner)
{
    XyYColour inside = {0.35f, 0.35f, 0.7f};
    expectNear(colour_clip_to_space(inside, nullptr), inside);
    // Beyond the red corner the nearest point is the corner itself, and Y is kept.
    expectNear(colour_clip_to_space({0.8f, 0.2f, 0.7f}, nullptr), {0.64f, 0.33f, 0.7f});
    // (0.47, 0.465) is the middle of the edge from red to green. The offset is at right angles to
    // that edge, since 0.34 * 0.027 = 0.27 * 0.034, so clipping must lead back to the middle.
    expectNear(colour_clip_to_space({0.47f + 0.027f, 0.465f + 0.034f, 1}, nullptr), {0.47f, 0.465f, 1}, 1e-4);
}

TEST(Spectrum, SamplesBetweenAndBeyondItsPoints)
{
    // The points lie at 400, 410 and 420. At 415 the sample is halfway between 2 and 4, and beyond
    // either end the last point holds.
    Spectrum s = {"", 400, 10, {1, 2, 4}};
    EXPECT_EQ(spectrum_sample(s, 410), 2);
    EXPECT_FLOAT_EQ(spectrum_sample(s, 415), 3);
    EXPECT_EQ(spectrum_sample(s, 300), 1);
    EXPECT_EQ(spectrum_sample(s, 900), 4);
    // A single point gives no interval to sample in, so the result is 0.
    EXPECT_EQ(spectrum_sample({"", 400, 10, {1}}, 400), 0);
}

TEST(Spectrum, FlatLightIsNearlyWhite)
{
    Spectrum flat = {"", 380, 320, {1, 1}};
    // Equal energy at all wavelengths has x = y = 1/3. The tolerance allows for the summing in
    // steps.
    XyPair xy = spectrum_to_xy(flat, flat);
    EXPECT_NEAR(xy.x, 1.0 / 3, 0.005);
    EXPECT_NEAR(xy.y, 1.0 / 3, 0.005);
    EXPECT_EQ(spectrum_to_xy(flat, {}).x, 0);
}
