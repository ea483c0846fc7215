/*
 * Checks a GammaCurve with the sRGB constants in both directions, and that alpha passes through
 * unchanged.
 */
#include "sceniva/scene/gamma_curve.h"

#include <gtest/gtest.h>

TEST(GammaCurve, GivesTheLevelsOfSrgb)
{
    const GammaCurve srgb{1.055f, 0.0031308f, 2.4f, 12.92f, 0.04045f};
    // The first two lie on the straight part: 0.002 * 12.92 = 0.02584.
    const struct {
        float linear, encoded;
    } cases[] = {{-0.01f, -0.1292f}, {0.002f, 0.02584f}, {0.01f, 0.09985f}, {0.21404f, 0.5f}, {1, 1}};
    for (const auto &c : cases) {
        EXPECT_NEAR(srgb.encode({c.linear}).level, c.encoded, 1e-5);
        EXPECT_NEAR(srgb.decode({c.encoded}).level, c.linear, 1e-5);
    }
    EXPECT_EQ(srgb.encode({0.5f, 0.25f}).alpha, 0.25f);
    EXPECT_EQ(srgb.decode({0.5f, 0.25f}).alpha, 0.25f);
}
