// Cuts triangles and quads of the scene off at the sides of a pyramid, and tells where between its opposite
// sides what is left lies.
#pragma once

#include <QVector2D>
#include <QVector3D>
#include <QVector4D>
#include <array>
#include <cstdint>
#include <vector>

struct ClipPolygon {
    static constexpr int MOST_POINTS = 12; // a quad gains one at most with each plane

    std::array<QVector3D, MOST_POINTS> points;
    int32_t count = 0;
    std::array<QVector2D, MOST_POINTS> texCoords;
};

class PolygonClipper
{
public:
    enum TexCoord { TEX_U = 1, TEX_V = 2 };

    std::vector<ClipPolygon> polygons; // those behind polygonCount are spare
    int32_t polygonCount = 0;

    // From now on, polygons that turn their back to the eye are dropped.
    void setViewer(const QVector3D &eye);
    // All sides go through the apex; their normals look inside. Only x, y and z count.
    void setVolume(const QVector3D &apex, const QVector4D &uLow, const QVector4D &uHigh,
                   const QVector4D &vLow, const QVector4D &vHigh);
    void clear();

    void addTriangle(const QVector3D &a, const QVector3D &b, const QVector3D &c);
    void addQuad(const QVector3D &a, const QVector3D &b, const QVector3D &c, const QVector3D &d);
    // These two add the polygon cut to the volume, with texture coordinates from 0 to 1 between its sides. A
    // polygon of which nothing is left stays in the list without points.
    void addTriangleClipped(const QVector3D &a, const QVector3D &b, const QVector3D &c);
    void addQuadClipped(const QVector3D &a, const QVector3D &b, const QVector3D &c, const QVector3D &d);

    void clipPolygon(int index, const QVector3D &point, const QVector3D &normal);
    void clipAll(const QVector3D &point, const QVector3D &normal);
    // Texture coordinates are 0 on the first plane, 1 on the second.
    void setTexCoord(int index, const QVector3D &originA, const QVector3D &normalA, const QVector3D &originB,
                     const QVector3D &normalB, int which);
    void setTexCoords(const QVector3D &originA, const QVector3D &normalA, const QVector3D &originB,
                      const QVector3D &normalB, int which);

    // Corners 0 to 3 go round one face, 4 to 7 stand opposite in the same order.
    bool boxInVolume(const std::array<QVector3D, 8> &corners);

private:
    using Points = std::initializer_list<QVector3D>;
    void add(Points points, bool clipped);
    void store(int index, Points points);
    void clipToVolume(int index);

    bool cullBackFaces = false;
    QVector3D viewer;
    QVector3D apex;
    std::vector<QVector3D> planeNormals; // u low, u high, v low, v high
};
