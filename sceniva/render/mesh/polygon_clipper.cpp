/*
 * Collects triangles and quads in a list and, once a viewer is set, drops those facing away from
 * it. Polygons added as clipped are cut to the four planes of the volume, then get texture
 * coordinates from their distances to opposite planes. All this happens while a polygon is added,
 * so viewer and volume have to be set first; a later change doesn't reach stored polygons. The
 * slot at `polygonCount` is scratch space until the count goes up, which lets the box test borrow
 * it.
 */
#include "sceniva/render/mesh/polygon_clipper.h"

#include <algorithm>

void PolygonClipper::setViewer(const QVector3D &eye)
{
    cullBackFaces = true;
    viewer = eye;
}

void PolygonClipper::setVolume(const QVector3D &newApex, const QVector4D &uLow, const QVector4D &uHigh,
                               const QVector4D &vLow, const QVector4D &vHigh)
{
    apex = newApex;
    planeNormals = {uLow.toVector3D(), uHigh.toVector3D(), vLow.toVector3D(), vHigh.toVector3D()};
}

// Viewer, culling and volume stay set for the next polygons.
void PolygonClipper::clear()
{
    polygons.clear();
    polygonCount = 0;
}

void PolygonClipper::store(int index, Points points)
{
    if (index >= int(polygons.size()))
        polygons.resize(index + 1);
    std::copy(points.begin(), points.end(), polygons[index].points.begin());
    polygons[index].count = int32_t(points.size());
}

void PolygonClipper::clipToVolume(int index)
{
    for (const QVector3D &normal : planeNormals)
        clipPolygon(index, apex, normal);
}

void PolygonClipper::add(Points points, bool clipped)
{
    const QVector3D *p = points.begin();
    // The cross product points to the side from which the corners run counter-clockwise: (0,0,0),
    // (1,0,0), (0,1,0) give +z. Only the first three corners count, and a polygon seen edge-on is
    // kept.
    if (cullBackFaces &&
        QVector3D::dotProduct(QVector3D::crossProduct(p[2] - p[1], p[0] - p[1]), viewer - p[0]) < 0)
        return;
    store(polygonCount, points);
    // Without a volume the polygon is stored whole and gets no texture coordinates.
    if (clipped && !planeNormals.empty()) {
        clipToVolume(polygonCount);
        setTexCoord(polygonCount, apex, planeNormals[0], apex, planeNormals[1], TEX_U);
        setTexCoord(polygonCount, apex, planeNormals[2], apex, planeNormals[3], TEX_V);
    }
    ++polygonCount;
}

void PolygonClipper::addTriangle(const QVector3D &a, const QVector3D &b, const QVector3D &c)
{
    add({a, b, c}, false);
}

void PolygonClipper::addQuad(const QVector3D &a, const QVector3D &b, const QVector3D &c, const QVector3D &d)
{
    add({a, b, c, d}, false);
}

void PolygonClipper::addTriangleClipped(const QVector3D &a, const QVector3D &b, const QVector3D &c)
{
    add({a, b, c}, true);
}

void PolygonClipper::addQuadClipped(const QVector3D &a, const QVector3D &b, const QVector3D &c,
                                    const QVector3D &d)
{
    add({a, b, c, d}, true);
}

// Walks round the polygon, keeps the corners inside and adds one wherever an edge crosses the plane.
void PolygonClipper::clipPolygon(int index, const QVector3D &point, const QVector3D &normal)
{
    ClipPolygon &polygon = polygons[index];
    // The loop reads this copy, because `keep` overwrites the polygon's corners from the front.
    const ClipPolygon whole = polygon;
    polygon.count = 0;
    const auto keep = [&polygon](const QVector3D &corner) {
        // Corners beyond the array's end are dropped. A quad cut by four planes has 8 at most, but
        // `clipAll` can add further cuts.
        if (polygon.count < ClipPolygon::MOST_POINTS)
            polygon.points[polygon.count++] = corner;
    };
    for (int i = 0; i < whole.count; ++i) {
        const QVector3D &here = whole.points[i], &next = whole.points[(i + 1) % whole.count];
        const float hereInside = QVector3D::dotProduct(normal, here - point);
        const float nextInside = QVector3D::dotProduct(normal, next - point);
        if (hereInside >= 0)
            keep(here);
        // With distances 3 and -1 the new corner lies 3/4 of the way to `next`. The signs differ
        // here, so the divisor isn't 0.
        if ((hereInside >= 0) != (nextInside >= 0))
            keep(here + (next - here) * (hereInside / (hereInside - nextInside)));
    }
}

void PolygonClipper::clipAll(const QVector3D &point, const QVector3D &normal)
{
    for (int i = 0; i < polygonCount; ++i)
        clipPolygon(i, point, normal);
}

void PolygonClipper::setTexCoord(int index, const QVector3D &originA, const QVector3D &normalA,
                                 const QVector3D &originB, const QVector3D &normalB, int which)
{
    if (which != TEX_U && which != TEX_V)
        return;
    ClipPolygon &polygon = polygons[index];
    for (int i = 0; i < polygon.count; ++i) {
        const float fromA = QVector3D::dotProduct(polygon.points[i] - originA, normalA);
        const float fromB = QVector3D::dotProduct(polygon.points[i] - originB, normalB);
        // Distances 1 and 3 give 0.25.
        polygon.texCoords[i][which == TEX_U ? 0 : 1] = fromA / (fromB + fromA);
    }
}

void PolygonClipper::setTexCoords(const QVector3D &originA, const QVector3D &normalA,
                                  const QVector3D &originB, const QVector3D &normalB, int which)
{
    for (int i = 0; i < polygonCount; ++i)
        setTexCoord(i, originA, normalA, originB, normalB, which);
}

// Testing the faces is enough even if all corners lie outside: the pyramid has no far end, so it
// leaves the box through a face.
bool PolygonClipper::boxInVolume(const std::array<QVector3D, 8> &corners)
{
    static constexpr int faces[6][4] = {{0, 1, 2, 3}, {4, 5, 6, 7}, {0, 1, 5, 4},
                                        {2, 3, 7, 6}, {0, 4, 7, 3}, {1, 5, 6, 2}};
    bool inside = false;
    for (const auto &face : faces) { // all use the same spare polygon
        store(polygonCount, {corners[face[0]], corners[face[1]], corners[face[2]], corners[face[3]]});
        clipToVolume(polygonCount);
        inside |= polygons[polygonCount].count > 0;
    }
    return inside;
}
