/*
 * Adds polygons to a PolygonClipper and reads back its polygon list to check facing, cutting and
 * texture coordinates. The pyramid's cross-section at z = 4 runs from -2 to 2 in x and y, and the
 * expected cuts follow from that. Box tests use the same volume but leave the list as it is.
 */
#include "sceniva/render/mesh/polygon_clipper.h"

#include <gtest/gtest.h>

namespace
{

// A pyramid that opens from the origin to +z, as wide and as high as it is long.
PolygonClipper pyramid()
{
    PolygonClipper clipper;
    // The side planes pass through the apex: at z = 4, -x + 0.5 * 4 = 0 puts one at x = 2. The 9
    // doesn't count as an offset, which would move that cut to x = 11.
    clipper.setVolume({}, {1, 0, 0.5f, 9}, {-1, 0, 0.5f, 9}, {0, 1, 0.5f, 9}, {0, -1, 0.5f, 9});
    return clipper;
}

std::array<QVector3D, 8> box_at(const QVector3D &place, float half)
{
    std::array<QVector3D, 8> corners;
    const QVector3D round[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
    for (int i = 0; i < 8; ++i)
        corners[i] = place + half * (round[i % 4] + QVector3D(0, 0, i < 4 ? -1 : 1));
    return corners;
}

} // namespace

TEST(PolygonClipper, DropsWhatTurnsItsBackToTheViewer)
{
    PolygonClipper clipper;
    const QVector3D a(0, 0, 0), b(1, 0, 0), c(0, 1, 0);
    // (c - a) x (b - a) points to -z, away from the later viewer at z = 5.
    clipper.addTriangle(a, c, b);
    EXPECT_EQ(clipper.polygonCount, 1);
    clipper.setViewer({0, 0, 5});
    clipper.addTriangle(a, c, b);
    EXPECT_EQ(clipper.polygonCount, 1);
    clipper.addTriangle(a, b, c);
    EXPECT_EQ(clipper.polygonCount, 2);
}

TEST(PolygonClipper, CutsToTheVolume)
{
    PolygonClipper clipper = pyramid();
    clipper.addQuadClipped({-1, -1, 4}, {1, -1, 4}, {1, 1, 4}, {-1, 1, 4}); // inside
    clipper.addQuadClipped({0, 0, 4}, {3, 0, 4}, {3, 1, 4}, {0, 1, 4});     // over the side at x = 2
    clipper.addQuadClipped({1, 0, 4}, {3, 0, 4}, {1.5f, 2, 4}, {0, 1, 4});  // loses one corner
    clipper.addTriangleClipped({9, 0, 4}, {9, 1, 4}, {8, 1, 4});
    ASSERT_EQ(clipper.polygonCount, 4);
    EXPECT_EQ(clipper.polygons[0].count, 4);
    // (-1 + 2) / 4 = 0.25 of the way across.
    EXPECT_EQ(clipper.polygons[0].texCoords[0], QVector2D(0.25f, 0.25f));
    EXPECT_EQ(clipper.polygons[1].count, 4);
    EXPECT_EQ(clipper.polygons[1].points[1], QVector3D(2, 0, 4));
    EXPECT_EQ(clipper.polygons[1].texCoords[1], QVector2D(1, 0.5f));
    EXPECT_EQ(clipper.polygons[2].count, 5);
    // A polygon wholly outside keeps its place in the list, without points.
    EXPECT_EQ(clipper.polygons[3].count, 0);

    clipper.clipAll({0, 0, 5}, {0, 0, 1});
    EXPECT_EQ(clipper.polygons[0].count, 0);
}

TEST(PolygonClipper, TellsWhetherABoxIsInTheVolume)
{
    PolygonClipper clipper = pyramid();
    clipper.addTriangle({0, 0, 1}, {1, 0, 1}, {0, 1, 1});
    EXPECT_TRUE(clipper.boxInVolume(box_at({0, 0, 4}, 0.5f)));
    // It reaches in: x starts at 1.8, and the side is at 2.25 where z = 4.5.
    EXPECT_TRUE(clipper.boxInVolume(box_at({2.3f, 0, 4}, 0.5f)));
    EXPECT_FALSE(clipper.boxInVolume(box_at({4, 0, 4}, 0.5f)));
    EXPECT_FALSE(clipper.boxInVolume(box_at({0, 0, -4}, 0.5f)));
    EXPECT_TRUE(PolygonClipper().boxInVolume(box_at({0, 0, -4}, 0.5f)));
    EXPECT_EQ(clipper.polygonCount, 1);
    EXPECT_EQ(clipper.polygons[0].count, 3);
}
