/*
 * Turns four corners into a grid in perspective. The corners go into the grid's own corner points,
 * then quarters of quarters are filled in by crossing lines until neighbouring points are reached.
 * Crossings serve where midpoints would not, since perspective moves midpoints but keeps lines and
 * where they meet. The triangles are rebuilt last, because they are copies of the points.
 */
#include "media/src/render/keystone/keystone_mesh.h"

#include "media/src/base/keystone_quad.h"

#include <QLineF>
#include <cmath>
#include <optional>

// The point where two lines cross, wherever they end. Nothing for parallel lines.
static std::optional<QPointF> crossing(const QLineF &one, const QLineF &other)
{
    // Tiny differences count as 0. Otherwise nearly parallel edges would cross far away, and anywhere.
    const auto snap = [](const QPointF &p) {
        constexpr double least = 1e-6f;
        return QPointF(std::abs(p.x()) < least ? 0 : p.x(), std::abs(p.y()) < least ? 0 : p.y());
    };
    // The crossing is one.p1() + s * a, with s from Cramer's rule. For the diagonals (-1, 1) to
    // (1, -1) and (-1, -1) to (1, 1) the determinant is 8 and s is 4 / 8, which gives (0, 0).
    const QPointF a = snap(one.p2() - one.p1());
    const QPointF b = snap(other.p1() - other.p2());
    const QPointF between = snap(one.p1() - other.p1());
    const double determinant = b.x() * a.y() - a.x() * b.y();
    if (determinant == 0 || !std::isfinite(determinant))
        return {};
    return one.p1() + (b.y() * between.x() - b.x() * between.y()) / determinant * a;
}

// The line through `centre` that seems parallel to both edges: to their vanishing point when they have one.
static QLineF middle_line(const QPointF &centre, const QLineF &edge, const QLineF &opposite)
{
    if (const auto vanishing_point = crossing(edge, opposite))
        return {*vanishing_point, centre};
    return edge.translated(centre - edge.center());
}

void KeystoneMesh::setKeystone(float a, float b, float c, float d, float e, float f, float g, float h)
{
    const auto corner = [](float x, float y) { return QPointF(2 * x - 1, 2 * y - 1); };
    const KeystoneQuad quad(corner(a, b), corner(e, f), corner(g, h), corner(c, d));
    // Returning before a point is written keeps points and triangles in step.
    if (!quad.anglesValid())
        return;
    const uint32_t n = grid.columns;
    grid.points[0][n] = quad.P0;
    grid.points[n][n] = quad.P1;
    grid.points[n][0] = quad.P2;
    grid.points[0][0] = quad.P3;
    subdivide(0, 0, n);
    grid.buildTriangles();
}

void KeystoneMesh::subdivide(uint32_t i, uint32_t j, uint32_t size)
{
    auto &p = grid.points;
    const uint32_t half = size / 2;
    const QPointF bottom_left = p[i][j], bottom_right = p[i + size][j];
    const QPointF top_left = p[i][j + size], top_right = p[i + size][j + size];
    const QLineF bottom(bottom_left, bottom_right), top(top_left, top_right);
    const QLineF left(bottom_left, top_left), right(bottom_right, top_right);

    const auto centre = crossing({top_left, bottom_right}, {bottom_left, top_right});
    if (!centre)
        return;
    const QLineF across = middle_line(*centre, top, bottom);
    const QLineF upwards = middle_line(*centre, left, right);
    // Where the lines run parallel there is no crossing, and the edge's own middle stands in.
    p[i][j + half] = crossing(left, across).value_or(left.center());
    p[i + size][j + half] = crossing(right, across).value_or(right.center());
    p[i + half][j + size] = crossing(top, upwards).value_or(top.center());
    p[i + half][j] = crossing(bottom, upwards).value_or(bottom.center());
    p[i + half][j + half] = *centre;
    // A size of 2 has just set the points next to its corners, so nothing is left between them.
    // From 32 the sizes go 16, 8, 4, 2.
    if (half < 2)
        return;
    subdivide(i, j, half);
    subdivide(i + half, j, half);
    subdivide(i + half, j + half, half);
    subdivide(i, j + half, half);
}
