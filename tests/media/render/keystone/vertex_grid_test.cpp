/*
 * Checks the points of a grid of two cells by one and the flat list of x and y values for its
 * triangles.
 */
#include "media/src/render/keystone/vertex_grid.h"

#include <gmock/gmock.h>

TEST(VertexGrid, CoversARectangleWithTriangles)
{
    VertexGrid grid(2, 1);
    grid.setRect(-1, -1, 2, 2);
    const std::vector<std::vector<QPointF>> points = {
        {{-1, -1}, {-1, 1}}, {{0, -1}, {0, 1}}, {{1, -1}, {1, 1}}};
    EXPECT_EQ(grid.points, points);
    // 2 cells * 2 triangles * 3 corners * 2 coordinates. The first 12 are the left cell.
    ASSERT_EQ(grid.triangles.size(), 24u);
    grid.triangles.resize(12);
    EXPECT_THAT(grid.triangles, testing::ElementsAre(-1, -1, -1, 1, 0, -1, 0, -1, -1, 1, 0, 1));
}
