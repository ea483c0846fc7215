/*
 * Computes the vertices, triangles and outline edges of boxes, round solids and lens faces. Each
 * builder fills a local `Solid` whose indices count from 0 and hands it to the store in one
 * append, which returns the range to draw; nothing is kept between calls. Round solids are laid
 * out as rows of vertices, so an index is row times row length plus column. Where a texture runs
 * round the solid, each row repeats its first vertex at the end, so that the coordinate can reach
 * 1 there instead of jumping back to 0.
 */
#include "sceniva/render/mesh/primitives.h"

#include <algorithm>
#include <cmath>

namespace
{

// One solid while it is being built. Its corners count from 0.
struct Solid {
    std::vector<MeshVertex> vertices;
    std::vector<uint32_t> triangles, edges;

    void triangle(uint32_t a, uint32_t b, uint32_t c) { triangles.insert(triangles.end(), {a, b, c}); }
    void edge(uint32_t a, uint32_t b) { edges.insert(edges.end(), {a, b}); }
    MeshRange appendTo(MeshStore &store) const { return store.append(vertices, triangles, edges); }
};

QVector3D vector(double x, double y, double z)
{
    return QVector3D(float(x), float(y), float(z));
}

// (0, y, z), turned counter-clockwise round the z axis.
QVector3D turned_round_z(double degrees, double y, double z = 0)
{
    // At 90 degrees (0, 1, 0) becomes (-1, 0, 0).
    return vector(-y * std::sin(degrees * RADIANS_PER_DEGREE), y * std::cos(degrees * RADIANS_PER_DEGREE), z);
}

QVector2D disc_tex_coord(double degrees)
{
    // The rim is a circle of radius 0.5 round the picture's middle: 0 degrees gives (0.5, 1), 90
    // degrees (0, 0.5).
    const QVector3D rim = turned_round_z(degrees, 0.5);
    return {0.5f + rim.x(), 0.5f + rim.y()};
}

// The direction that the transform gives the z axis, as long as it makes it.
QVector3D z_axis(const QMatrix4x4 &position)
{
    return position.mapVector(QVector3D(0, 0, 1));
}

} // namespace

MeshRange buildBoxMesh(MeshStore &store, const QVector3D &size, const QMatrix4x4 &position)
{
    struct Face {
        QVector3D normal;
        int corners[4]; // bits 1, 2, 4: the positive side of x, y, z
        // Opposite faces list their corners in the same sense, so one of the two has to be wound
        // backwards. That way all triangles run counter-clockwise seen from outside.
        bool reversed;
    };
    static const Face faces[] = {
        {{0, 0, -1}, {0, 2, 3, 1}, false}, {{0, 0, 1}, {4, 6, 7, 5}, true},
        {{0, 1, 0}, {2, 6, 7, 3}, false},  {{0, -1, 0}, {0, 4, 5, 1}, true},
        {{-1, 0, 0}, {0, 4, 6, 2}, false}, {{1, 0, 0}, {1, 5, 7, 3}, true},
    };
    static const QVector2D tex_coords[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};

    Solid box;
    for (const Face &face : faces) {
        // Every face has four vertices of its own, because normals and texture coordinates differ
        // between faces that share a corner.
        const uint32_t first = uint32_t(box.vertices.size());
        for (int i = 0; i < 4; ++i) {
            const int corner = face.corners[i];
            // Corner 6 has bits 2 and 4, so it lies at -x, +y, +z: for size (2, 4, 6) at (-1, 2,
            // 3).
            const QVector3D signs(corner & 1 ? 0.5f : -0.5f, corner & 2 ? 0.5f : -0.5f,
                                  corner & 4 ? 0.5f : -0.5f);
            box.vertices.push_back({position.map(size * signs), tex_coords[i], face.normal});
        }
        if (face.reversed) {
            box.triangle(first + 2, first + 1, first);
            box.triangle(first, first + 3, first + 2);
        } else {
            box.triangle(first, first + 1, first + 2);
            box.triangle(first + 2, first + 3, first);
        }
    }
    // The first eight vertices are the faces at -z and +z. Each gets a closed loop: 3 goes back to
    // 0, 7 to 4.
    for (uint32_t i = 0; i < 8; ++i)
        box.edge(i, i % 4 == 3 ? i - 3 : i + 1);
    // Joins the two loops. This needs both z faces to stay first in the table, with their corners
    // in matching order, so that vertex i + 4 lies opposite vertex i.
    for (uint32_t i = 0; i < 4; ++i)
        box.edge(i, i + 4);
    return box.appendTo(store);
}

MeshRange buildSphereMesh(MeshStore &store, int segments, const QMatrix4x4 &position,
                          const QMatrix4x4 &normals, float radiusX, float radiusY, float radiusZ)
{
    // The rings next to the poles stand at 10 degrees: there the picture on the sphere ends.
    const int lastRing = segments / 2 + 2;
    // 8 segments make `lastRing` 6 and put the rings at 0, 10, 60, 90, 120, 170 and 180 degrees.
    const auto polarAngle = [lastRing](int ring) {
        if (ring == 1)
            return 10.0;
        return ring == lastRing - 1 ? 170.0 : ring * 180.0 / lastRing;
    };

    Solid sphere;
    for (int ring = 0; ring <= lastRing; ++ring) {
        const double polar = polarAngle(ring) * RADIANS_PER_DEGREE;
        // The picture runs from 1 at 10 degrees to 0 at 170, with 0.5 at the equator. The clamp
        // gives both caps the value of the picture's border.
        const double v = 1 - std::clamp((polarAngle(ring) - 10) / 160, 0.0, 1.0);
        for (int column = 0; column <= segments; ++column) {
            const double azimuth = column * 360.0 / segments * RADIANS_PER_DEGREE;
            const QVector3D point =
                vector(std::sin(azimuth) * std::sin(polar) * radiusX, std::cos(polar) * radiusY,
                       std::cos(azimuth) * std::sin(polar) * radiusZ);
            sphere.vertices.push_back({position.map(point), QVector2D(float(column) / segments, float(v)),
                                       normals.map(point.normalized())});
        }
    }
    const uint32_t row = segments + 1;
    for (int ring = 0; ring < lastRing; ++ring)
        for (int column = 0; column < segments; ++column) {
            // A row has `segments` + 1 vertices, so `lower + 1` stays within its row even in the
            // last column.
            const uint32_t upper = ring * row + column, lower = upper + row;
            sphere.triangle(upper, lower, lower + 1);
            sphere.triangle(lower + 1, upper + 1, upper);
            // Edges are drawn along every second line of the grid, but from vertex to vertex: a longer edge
            // would run inside the sphere and be hidden.
            if (column % 2 == 0)
                sphere.edge(upper, lower);
            // Ring 0 is a pole, where these lines have no length; with 8 segments the visible
            // circles are rings 2 and 4.
            if (ring % 2 == 0)
                sphere.edge(upper, upper + 1);
        }
    return sphere.appendTo(store);
}

MeshRange buildDomeMesh(MeshStore &store, int segments, const QMatrix4x4 &position, const QMatrix4x4 &normals,
                        float radiusX, float radiusY, float radiusZ)
{
    const int bands = segments / 2;
    // Integer division, so the counts have to divide evenly for the dome to close: 12 segments
    // give 6 bands of 15 degrees and columns of 30. Fewer than 2 segments would make `bands` 0 and
    // divide by it.
    const int ringStep = 90 / bands, columnStep = 360 / segments; // whole degrees

    Solid dome;
    for (int ring = 0; ring <= bands; ++ring)
        for (int column = 0; column < segments; ++column) {
            const double elevation = ring * ringStep * RADIANS_PER_DEGREE,
                         azimuth = column * columnStep * RADIANS_PER_DEGREE;
            const QVector3D point =
                vector(std::sin(azimuth) * std::cos(elevation) * radiusX,
                       std::cos(azimuth) * std::cos(elevation) * radiusY, std::sin(elevation) * radiusZ);
            dome.vertices.push_back({position.map(point), QVector2D(), normals.map(point.normalized())});
        }
    for (int band = 0; band < bands; ++band)
        for (int column = 0; column < segments; ++column) {
            const uint32_t lower = band * segments, upper = lower + segments;
            // The dome has no picture, so its rows don't repeat the first vertex; the last column
            // joins column 0 instead.
            const uint32_t next = (column + 1) % segments;
            dome.triangle(lower + column, upper + column, upper + next);
            dome.triangle(upper + next, lower + next, lower + column);
            dome.edge(lower + column, upper + column);
            dome.edge(lower + column, lower + next);
        }
    return dome.appendTo(store);
}

MeshRange buildBentTubeMesh(MeshStore &store, int segments, int stepsPerTurn, const QMatrix4x4 &position,
                            const QMatrix4x4 &normals, float arcDiameter, float arcDegrees, float tubeRadius)
{
    // Rounded up, so that no step is longer than asked for: 100 degrees at 24 steps per turn need
    // 7 steps of about 14.3 degrees, not 15. An arc of 0 leaves a single ring without triangles.
    const int steps = int(std::ceil(arcDegrees / (360.0 / stepsPerTurn)));
    const double stepDegrees = steps > 0 ? double(arcDegrees) / steps : 0;
    const uint32_t row = segments + 1;

    Solid tube;
    for (int step = 0; step <= steps; ++step) {
        QMatrix4x4 turn;
        // Half of the steps lie on either side of the middle: 90 degrees in 6 steps run from -45
        // to 45.
        turn.rotate(float((step - steps / 2.0) * stepDegrees), 0, 1, 0);
        QMatrix4x4 outwards;
        outwards.translate(0, 0, -arcDiameter / 2);
        // Read from the right: `position` places the ring about its own centre, `outwards` moves
        // it to the arc, `turn` swings it round the y axis. Normals leave out the shift, which
        // would spoil their direction.
        const QMatrix4x4 ringPosition = turn * outwards * position, ringNormals = turn * normals;
        for (int i = 0; i <= segments; ++i) {
            const double angle = i * 360.0 / segments * RADIANS_PER_DEGREE;
            const QVector3D direction = vector(0, std::cos(angle), std::sin(angle));
            tube.vertices.push_back({ringPosition.map(direction * tubeRadius),
                                     QVector2D(float(i) / segments, 0), ringNormals.map(direction)});
        }
        // The first ring has none before it to be joined to.
        if (step == 0)
            continue;
        for (int i = 0; i < segments; ++i) {
            const uint32_t before = (step - 1) * row + i, here = before + row;
            tube.triangle(here, here + 1, before + 1);
            tube.triangle(before + 1, before, here);
            tube.edge(before, before + 1);
            tube.edge(here, here + 1);
            tube.edge(before, here);
        }
    }
    return tube.appendTo(store);
}

MeshRange buildDiscMesh(MeshStore &store, int segments, const QMatrix4x4 &position, const QMatrix4x4 &normals,
                        float radius)
{
    Solid disc;
    const QVector3D normal = normals.map(QVector3D(0, 0, 1));
    // The centre is pushed after the rim, so its index is known before it exists.
    const uint32_t centre = segments;
    for (int i = 0; i < segments; ++i) {
        const double degrees = i * 360.0 / segments;
        disc.vertices.push_back(
            {position.map(turned_round_z(degrees, radius)), disc_tex_coord(degrees), normal});
        const uint32_t next = (i + 1) % segments;
        disc.triangle(i, next, centre);
        disc.edge(i, next);
    }
    disc.vertices.push_back({position.map(QVector3D()), QVector2D(0.5f, 0.5f), normal});
    return disc.appendTo(store);
}

MeshRange buildFrustumMesh(MeshStore &store, int segments, const QMatrix4x4 &position,
                           const QMatrix4x4 &normals, float bottomRadius, float topRadius, float length)
{
    // The angle between the side and the base. Equal radii would divide by zero below, so the
    // upright side is set directly. Radii 2 and 1 with length 1 give 45 degrees, and a normal that
    // leans halfway to the top.
    double slant = 90 * RADIANS_PER_DEGREE;
    if (!qFuzzyCompare(bottomRadius, topRadius))
        slant = std::fabs(std::atan(double(length) / (double(bottomRadius) - topRadius)));

    Solid side;
    // The bottom ring is stored first, so vertex `row + i` stands above vertex i. `top` also
    // serves as the texture's v, 0 or 1.
    for (bool top : {false, true})
        for (int i = 0; i <= segments; ++i) {
            const double degrees = i * 360.0 / segments;
            const QVector3D point = turned_round_z(degrees, top ? topRadius : bottomRadius, top ? length : 0);
            const QVector3D normal = turned_round_z(degrees, std::sin(slant), std::cos(slant));
            side.vertices.push_back(
                {position.map(point), QVector2D(float(i) / segments, top), normals.map(normal)});
        }
    const uint32_t row = segments + 1;
    for (uint32_t i = 0; i < uint32_t(segments); ++i) {
        side.triangle(i + 1, row + i + 1, row + i);
        side.triangle(row + i, i, i + 1);
        side.edge(i, i + 1);
        side.edge(row + i, row + i + 1);
    }
    // Only every second column gets a line along the side.
    for (uint32_t i = 0; i < uint32_t(segments); i += 2)
        side.edge(i, row + i);
    return side.appendTo(store);
}

MeshRange buildLensDiscMesh(MeshStore &store, const QMatrix4x4 &position, float radius)
{
    constexpr uint32_t sides = 20;
    Solid lens;
    // No matrix for normals is passed in, so the direction comes from `position`. All vertices
    // share it, and the raised middle doesn't show in the normals.
    const QVector3D normal = z_axis(position);
    for (uint32_t i = 0; i < sides; ++i) {
        const double degrees = i * 360.0 / sides;
        lens.vertices.push_back(
            {position.map(turned_round_z(degrees, radius)), disc_tex_coord(degrees), normal});
        lens.edge(i, (i + 1) % sides);
        lens.triangle(i, (i + 1) % sides, sides);
    }
    // Vertex number `sides`, to which the triangles above refer.
    lens.vertices.push_back({position.map(QVector3D(0, 0, 0.01f)), QVector2D(0.5f, 0.5f), normal});
    return lens.appendTo(store);
}

MeshRange buildLensRectMesh(MeshStore &store, const QMatrix4x4 &position, float halfWidth, float halfHeight)
{
    const QVector3D normal = z_axis(position);
    Solid lens;
    // The corners run counter-clockwise seen from +z and take only the middle fifth of the picture
    // in each direction, from 0.4 to 0.6.
    lens.vertices = {
        {position.map(QVector3D(-halfWidth, halfHeight, 0)), QVector2D(0.4f, 0.6f), normal},
        {position.map(QVector3D(-halfWidth, -halfHeight, 0)), QVector2D(0.4f, 0.4f), normal},
        {position.map(QVector3D(halfWidth, -halfHeight, 0)), QVector2D(0.6f, 0.4f), normal},
        {position.map(QVector3D(halfWidth, halfHeight, 0)), QVector2D(0.6f, 0.6f), normal},
        {position.map(QVector3D(0, 0, 0.005f)), QVector2D(0.5f, 0.5f), normal},
    };
    // A fan round the raised middle, vertex 4; the last triangle goes from corner 3 back to corner
    // 0. No edges are made, so this lens has no outline.
    for (uint32_t i = 0; i < 4; ++i)
        lens.triangle(4, i, (i + 1) % 4);
    return lens.appendTo(store);
}
