/*
 * Checks the grid that a keystone gives, from corners in 0 to 1 to points in -1 to 1. The first
 * index of a point goes across, the second up.
 */
#include "media/src/render/keystone/keystone_mesh.h"

#include <gtest/gtest.h>

static void expect_near(const QPointF &point, double x, double y)
{
    EXPECT_NEAR(point.x(), x, 1e-5);
    EXPECT_NEAR(point.y(), y, 1e-5);
}

TEST(KeystoneMesh, KeepsAnUntouchedPictureEven)
{
    KeystoneMesh mesh;
    mesh.setKeystone(0, 1, 0, 0, 1, 1, 1, 0);
    for (int i = 0; i <= 32; ++i) {
        for (int j = 0; j <= 32; ++j)
            expect_near(mesh.grid.points[i][j], i / 16.0 - 1, j / 16.0 - 1);
    }
}

TEST(KeystoneMesh, CrowdsRowsWhereThePictureIsNarrow)
{
    KeystoneMesh mesh;
    mesh.setKeystone(0.25f, 1, 0, 0, 0.75f, 1, 1, 0);
    const auto &points = mesh.grid.points;
    // The diagonals from (0, 0) to (0.75, 1) and from (1, 0) to (0.25, 1) meet at height 2/3,
    // which is 2 * 2/3 - 1 = 1/3 here.
    expect_near(points[16][16], 0, 1.0 / 3); // where the diagonals cross
    expect_near(points[0][8], -0.8, -0.2);   // a quarter of the way up, seen from below
    EXPECT_NEAR(points[32][8].y(), points[0][8].y(), 1e-5);

    const auto before = points;
    // The two upper corners have changed sides. Such a shape is refused and the last good mesh
    // stays.
    mesh.setKeystone(1, 1, 0, 0, 0, 1, 1, 0); // crossed
    EXPECT_EQ(points, before);
}
