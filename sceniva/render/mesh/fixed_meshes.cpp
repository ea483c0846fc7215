// The meshes that every room has, in the order in which they always stand in the store.
#include "sceniva/render/mesh/mesh_store.h"

#include <cmath>
#include <utility>

namespace
{

// These are texture ids as MeshRange carries them, fixed by number, so the textures behind them
// have to keep their places.
enum FixedTexture : uint32_t { TEXTURE_NONE = 0, TEXTURE_RED = 27, TEXTURE_GREEN = 29, TEXTURE_BLUE = 30 };

using Lines = std::vector<uint32_t>;

MeshVertex vertex_at(double x, double y, double z, double u = 0, double v = 0)
{
    return {QVector3D(float(x), float(y), float(z)), QVector2D(float(u), float(v)), QVector3D()};
}

void add_line(Lines &lines, uint32_t a, uint32_t b)
{
    lines.push_back(a);
    lines.push_back(b);
}

// A disc as one strip, which returns to the centre after each side through triangles without an area. The
// sides touch the unit circle.
std::pair<std::vector<MeshVertex>, Lines> disc_strip()
{
    constexpr int sides = 20;
    // The corners lie a little outside the unit circle so that the middles of the sides touch it:
    // with 20 sides, half a side spans 9 degrees and the radius is 1 / cos 9°, about 1.012.
    const double radius = 1 / std::cos(180.0 / sides * RADIANS_PER_DEGREE);
    std::vector<MeshVertex> vertices{vertex_at(0, 0, 0, 0.5, 0.5)};
    // The strip runs 1, 0, 2, 0, 3 and so on to 20, 0, 1, which makes 41 indices. Triangle 1-0-2
    // has an area, 0-2-0 has none, 2-0-3 has one again. The real ones stand at even places, so all
    // of them wind the same way.
    std::vector<uint32_t> strip{1};
    for (uint32_t k = 1; k <= sides; ++k) {
        const double angle = (k - 1) * 360.0 / sides * RADIANS_PER_DEGREE;
        const double x = radius * std::sin(angle), y = radius * std::cos(angle);
        // The unit circle maps to the circle that fills the texture, so the corners come out
        // slightly beyond 0 to 1, up to about 1.006.
        vertices.push_back(vertex_at(x, y, 0, 0.5 * x + 0.5, 0.5 * y + 0.5));
        if (k > 1)
            add_line(strip, 0, k);
    }
    add_line(strip, 0, 1);
    return {vertices, strip};
}

// An outer and an inner prism of height 1, the inner one with texCoord.x 0. While both lie at the same place,
// the lines between them have no length.
std::pair<std::vector<MeshVertex>, Lines> wire_prism(uint32_t sides, uint32_t sidesPerUpright)
{
    // The sides lie 0.5 from the axis. With 4 sides the radius is about 0.707 and the corners
    // stand at 45 degrees, which gives a box that reaches from -0.5 to 0.5 in x and z.
    const double radius = 0.5 / std::cos(180.0 / sides * RADIANS_PER_DEGREE);
    std::vector<MeshVertex> vertices;
    // Four rings follow one another: outer top, outer bottom, inner top, inner bottom. Corner s of
    // ring r is therefore vertex r * sides + s, which the lines below rely on.
    for (uint32_t i = 0; i < 4 * sides; ++i) {
        const double angle = (360.0 * i / sides + 180.0 / sides) * RADIANS_PER_DEGREE;
        const double y = i / sides % 2 == 0 ? 0.5 : -0.5;
        vertices.push_back(
            vertex_at(radius * std::cos(angle), y, radius * std::sin(angle), i < 2 * sides ? 1 : 0));
    }
    Lines lines;
    for (uint32_t side = 0; side < sides; ++side) {
        const uint32_t next = (side + 1) % sides;
        for (uint32_t ring = 0; ring < 4; ++ring)
            add_line(lines, ring * sides + side, ring * sides + next);
        // Every side has its piece of the four rings, but only some corners get uprights and links
        // between the prisms. The cylinder with 72 sides and 6 per upright gets them at 12
        // corners, the box at all 4.
        if (side % sidesPerUpright != 0)
            continue;
        add_line(lines, side, sides + side);
        add_line(lines, 2 * sides + side, 3 * sides + side);
        add_line(lines, side, 2 * sides + side);
        add_line(lines, sides + side, 3 * sides + side);
    }
    return {vertices, lines};
}

// All pairs of points that lie nearer together than `distance`.
std::vector<std::pair<uint32_t, uint32_t>> pairs_within(const std::vector<QVector3D> &points, float distance)
{
    std::vector<std::pair<uint32_t, uint32_t>> pairs;
    // j starts behind i, so a pair comes once, with the lower index first, and no point is paired
    // with itself.
    for (uint32_t i = 0; i < points.size(); ++i)
        for (uint32_t j = i + 1; j < points.size(); ++j)
            if (points[i].distanceToPoint(points[j]) < distance)
                pairs.emplace_back(i, j);
    return pairs;
}

// An icosahedron whose edges are halved once and then quartered, blown up to a sphere; in two copies, as the
// prisms.
std::pair<std::vector<MeshVertex>, Lines> wire_sphere()
{
    // The twelve corners lie on the unit sphere. Neighbours are 2 * x apart, about 1.051, and the
    // next nearest 2 * z, about 1.701, so the limit of 1.104 below picks out just the 30 edges.
    constexpr float x = 0.5257311f, z = 0.8506508f;
    std::vector<QVector3D> points{{0, z, x},   {0, z, -x}, {0, -z, x},  {0, -z, -x}, {-x, 0, z}, {x, 0, z},
                                  {-x, 0, -z}, {x, 0, -z}, {-z, -x, 0}, {z, -x, 0},  {-z, x, 0}, {z, x, 0}};
    // The pairs are complete before the first point is added, so the growing list doesn't disturb
    // the loop. The midpoints stay on the flat faces for now: that keeps all the halved edges
    // equally long, about 0.526, and lets a single distance find them.
    for (const auto &[a, b] : pairs_within(points, 1.1040353f))
        points.push_back((points[a] + points[b]) / 2);

    // 12 corners and 30 midpoints make 42 joints. The points added after them only round the arcs.
    const uint32_t joints = uint32_t(points.size());
    Lines arcs;
    for (const auto &[a, b] : pairs_within(points, 0.5520176f)) {
        // The index of the first of three points that are added further down; the four lines name
        // them before they exist.
        const uint32_t quarter = uint32_t(points.size());
        add_line(arcs, a, quarter);
        add_line(arcs, quarter, quarter + 1);
        add_line(arcs, quarter + 1, quarter + 2);
        add_line(arcs, quarter + 2, b);
        // These have to be copies, because push_back may move the points and would leave
        // references dangling.
        const QVector3D from = points[a], to = points[b];
        for (float part : {0.25f, 0.5f, 0.75f})
            points.push_back((1 - part) * from + part * to);
    }

    // 42 joints and three points on each of 120 halved edges make 402 points, so the second copy
    // of point i is vertex i + 402.
    const uint32_t copy = uint32_t(points.size());
    std::vector<MeshVertex> vertices;
    for (float flag : {1.0f, 0.0f})
        for (const QVector3D &point : points)
            vertices.push_back({point.normalized() * 0.5f, QVector2D(flag, flag), QVector3D()});
    Lines lines;
    for (size_t i = 0; i < arcs.size(); i += 2) {
        add_line(lines, arcs[i], arcs[i + 1]);
        add_line(lines, arcs[i] + copy, arcs[i + 1] + copy);
    }
    // Only the joints link the two copies. Links from the points between them would crowd the
    // sphere with lines.
    for (uint32_t joint = 0; joint < joints; ++joint)
        add_line(lines, joint, joint + copy);
    return {vertices, lines};
}

struct Prism {
    std::vector<MeshVertex> vertices;
    std::vector<uint32_t> triangles, edges;
};

// Vertex 0 is the centre of the end at z = -1 and the last vertex that at z = 1. Between them each
// corner has two, first the one at z = 1. The index arithmetic below depends on this order.
Prism nonagon_prism()
{
    constexpr uint32_t sides = 9;
    // A side spans 40 degrees, so dividing by the cosine of half of that puts the middles of the
    // sides on the unit circle.
    const double radius = 1 / std::cos(20 * RADIANS_PER_DEGREE);
    Prism prism;
    prism.vertices.push_back(vertex_at(0, 0, -1));
    for (uint32_t side = 0; side < sides; ++side) {
        const double angle = (45 + 40 * side) * RADIANS_PER_DEGREE;
        for (int z : {1, -1})
            prism.vertices.push_back(vertex_at(radius * std::cos(angle), radius * std::sin(angle), z));
    }
    prism.vertices.push_back(vertex_at(0, 0, 1));

    const uint32_t topCentre = 2 * sides + 1;
    for (uint32_t side = 0; side < sides; ++side) {
        // The remainder closes the ring: for side 8, low is 18 and high 17, while nextLow is 2 and
        // nextHigh 1.
        const uint32_t low = 2 + 2 * side, nextLow = 2 + 2 * ((side + 1) % sides);
        const uint32_t high = low - 1, nextHigh = nextLow - 1;
        // Twelve indices for each side: a triangle of the lower end, one of the wall, one of the
        // upper end and the other of the wall. Whole sides therefore stand together in the list,
        // which cut() makes use of.
        for (uint32_t corner :
             {0u, nextLow, low, low, nextLow, nextHigh, topCentre, high, nextHigh, high, low, nextHigh})
            prism.triangles.push_back(corner);
        add_line(prism.edges, low, nextLow);
        add_line(prism.edges, high, nextHigh);
        add_line(prism.edges, high, low);
    }
    return prism;
}

// Cuts a run of indices into equal ranges.
std::vector<MeshRange> cut(uint64_t offset, uint32_t count, uint32_t parts)
{
    // `count` should divide by three times `parts`, or ranges would split triangles and lose the
    // remainder. The prism's 108 indices give thirds of 36, three whole sides each, and quarters
    // of 27, nine triangles each.
    std::vector<MeshRange> ranges(parts);
    for (uint32_t i = 0; i < parts; ++i) {
        ranges[i].indexCount = count / parts;
        ranges[i].indexOffset = offset + i * ranges[i].indexCount * MESH_INDEX_SIZE;
    }
    return ranges;
}

// Takes the ranges by value, so one cross can be coloured several times without new vertices or
// indices.
std::array<MeshRange, 3> coloured(std::array<MeshRange, 3> axes, const std::array<uint32_t, 3> &textures)
{
    for (int axis = 0; axis < 3; ++axis)
        axes[axis].textureId = textures[axis];
    return axes;
}

} // namespace

// The list may be a strip or lines; it is only stored in the place of the triangles. append gives
// even an empty edge list an offset, which is cleared here as there are no edges.
MeshRange MeshStore::addFixed(const std::vector<MeshVertex> &meshVertices, const std::vector<uint32_t> &list)
{
    MeshRange range = append(meshVertices, list, {});
    range.edgeOffset = 0;
    return range;
}

std::array<MeshRange, 3> MeshStore::addCross(float halfLength)
{
    std::vector<MeshVertex> ends;
    for (int axis = 0; axis < 3; ++axis)
        for (float end : {-halfLength, halfLength}) {
            QVector3D point;
            point[axis] = end;
            ends.push_back({point, QVector2D(), QVector3D()});
        }
    const Lines lines{0, 1, 2, 3, 4, 5};
    const MeshRange whole = append(ends, lines, lines);

    std::array<MeshRange, 3> axes;
    for (uint64_t axis = 0; axis < 3; ++axis) {
        // Each axis takes two indices of the whole, so the y axis starts two places in. The lines
        // are stored as triangles and as edges, and an axis can be drawn from either run.
        axes[axis] = {whole.indexOffset + 2 * axis * MESH_INDEX_SIZE, 2,
                      whole.edgeOffset + 2 * axis * MESH_INDEX_SIZE, 2, TEXTURE_NONE};
    }
    return axes;
}

void MeshStore::addNonagonPrism()
{
    const Prism prism = nonagon_prism();
    const std::vector<uint32_t> &triangles = prism.triangles;
    // Reading the list backwards turns each triangle round, a-b-c into c-b-a, so that the faces
    // look inwards. The order of the triangles is reversed as well.
    const std::vector<uint32_t> inward(triangles.rbegin(), triangles.rend());
    // firstVertex has to be read before append adds the vertices. The further index lists then
    // refer to those same vertices instead of copies.
    const uint32_t firstVertex = uint32_t(vertices.size()), count = uint32_t(triangles.size());

    nonagonPrism = append(prism.vertices, triangles, prism.edges);
    nonagonPrismThirds = cut(appendIndices(triangles, firstVertex), count, 3);
    nonagonPrismInward = cut(appendIndices(inward, firstVertex), count, 1)[0];
    nonagonPrismInwardQuarters = cut(appendIndices(inward, firstVertex), count, 4);
}

void MeshStore::buildFixedMeshes()
{
    const auto add = [this](const std::pair<std::vector<MeshVertex>, Lines> &mesh) {
        return addFixed(mesh.first, mesh.second);
    };
    disc = add(disc_strip());
    quad = addFixed({vertex_at(-1, 1, 0, 0, 1), vertex_at(-1, -1, 0, 0, 0), vertex_at(1, 1, 0, 1, 1),
                     vertex_at(1, -1, 0, 1, 0)},
                    {0, 1, 2, 3});
    axisLines = coloured(addCross(0.3f), {TEXTURE_RED, TEXTURE_GREEN, TEXTURE_BLUE});
    const auto marker = addCross(0.3f);
    greenCross = coloured(marker, {TEXTURE_GREEN, TEXTURE_GREEN, TEXTURE_GREEN});
    redCross = coloured(marker, {TEXTURE_RED, TEXTURE_RED, TEXTURE_RED});
    plainCross = addCross(0.1f);
    addNonagonPrism();
    line = addFixed({vertex_at(-0.5, 0, 0), vertex_at(0.5, 0, 0)}, {0, 1});
    wireBox = add(wire_prism(4, 1));
    wireCylinder = add(wire_prism(72, 6));
    wireSphere = add(wire_sphere());
    fixedMeshesPending = false;
}
