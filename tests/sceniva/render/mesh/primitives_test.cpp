/*
 * Builds primitives and fixture housings into a MeshStore and checks the resulting ranges by
 * geometry as well as by counts. The helpers follow a range's byte offsets into the shared index
 * list and from there to the vertices, to find facing, bounds and stray lines. The housing tests
 * use the same helpers and add closedness, lens places and the dependence on head size. Ranges
 * only mean something together with the store they were built in.
 */
#include "sceniva/render/mesh/fixture_body.h"
#include "sceniva/scene/fixture/body_geometry.h"
#include "sceniva/render/mesh/primitives.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <set>
#include <tuple>

namespace
{

// How many triangles of a range show their face to where their normals point. Those without an area show
// none.
struct Facing {
    // A triangle whose face is at right angles to its normals counts as inwards, since only a
    // positive product is outwards.
    int outwards = 0, inwards = 0;
};

Facing facing(const MeshStore &store, const MeshRange &range)
{
    Facing count;
    for (uint32_t i = 0; i < range.indexCount; i += 3) {
        // Offsets are in bytes and an index takes four, so the division gives the place in the
        // list.
        const uint32_t *corner = &store.indices[range.indexOffset / 4 + i];
        const MeshVertex &a = store.vertices[corner[0]], &b = store.vertices[corner[1]],
                         &c = store.vertices[corner[2]];
        const QVector3D face = QVector3D::crossProduct(b.position - a.position, c.position - a.position);
        // The length is twice the triangle's area. Slivers, as at a pole, have no reliable
        // direction and are left out.
        if (face.length() > 1e-7f)
            ++(QVector3D::dotProduct(face, a.normal + b.normal + c.normal) > 0 ? count.outwards
                                                                               : count.inwards);
    }
    return count;
}

struct Box {
    // Low starts above high, so the first point sets both. The bounds of an empty range stay
    // inside out.
    QVector3D low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};
};

Box bounds(const MeshStore &store, const MeshRange &range)
{
    Box box;
    for (const QVector3D &point : store.rangePositions(range))
        for (int axis = 0; axis < 3; ++axis) {
            box.low[axis] = std::min(box.low[axis], point[axis]);
            box.high[axis] = std::max(box.high[axis], point[axis]);
        }
    return box;
}

void expect_near(const QVector3D &found, const QVector3D &expected)
{
    EXPECT_LT((found - expected).length(), 1e-5f) << found.x() << " " << found.y() << " " << found.z();
}

// Lines that are no side of a triangle: they may run inside the solid, where they can't be seen.
int loose_lines(const MeshStore &store, const MeshRange &range)
{
    const auto point = [&store](uint32_t index) {
        // Compared by place, to a ten-thousandth, and not by index: a line may use other vertices
        // than the triangles at the same corner, for instance where normals differ.
        const QVector3D &p = store.vertices[store.indices[index]].position;
        return std::tuple(std::lround(p.x() * 1e4f), std::lround(p.y() * 1e4f), std::lround(p.z() * 1e4f));
    };
    std::set<std::pair<decltype(point(0)), decltype(point(0))>> sides;
    for (uint32_t i = 0; i < range.indexCount; ++i) {
        // The third corner leads back to the first: for i = 5 the next one is that of i = 3.
        const uint32_t first = range.indexOffset / 4 + i, next = i % 3 == 2 ? first - 2 : first + 1;
        sides.insert({point(first), point(next)});
        // Both directions go in, so a line matches whichever way it was drawn.
        sides.insert({point(next), point(first)});
    }
    int loose = 0;
    for (uint32_t i = range.edgeOffset / 4; i < range.edgeOffset / 4 + range.edgeCount; i += 2)
        loose += point(i) != point(i + 1) && !sides.contains({point(i), point(i + 1)});
    return loose;
}

const QMatrix4x4 unturned;

} // namespace

TEST(Primitives, HaveTheirSizeAndFaceOutwards)
{
    struct Case {
        const char *name;
        std::function<MeshRange(MeshStore &)> build;
        size_t vertices;
        uint32_t triangleIndices, edgeIndices;
        QVector3D low, high;
    };
    // The counts follow from the steps. A box has 6 * 4 vertices, 12 triangles and 12 lines of two
    // indices. The tube's 180 degrees at 360 / 72 = 5 each make 36 steps; with six sides that is
    // 36 * 6 * 2 * 3 = 1296 indices and 37 rings of 7 vertices, 259. Its outer reach is 8 / 2 +
    // 0.5 * cos(30°) = 4.433, as a flat side of the hexagon faces outwards. A disc has its rim and
    // one vertex in the middle, 12 + 1.
    const Case cases[] = {
        {"box",
         [](MeshStore &s) {
             return buildBoxMesh(s, {2, 4, 6}, unturned);
         },
         24,
         36,
         24,
         {-1, -2, -3},
         {1, 2, 3}},
        {"sphere",
         [](MeshStore &s) { return buildSphereMesh(s, 20, unturned, unturned, 1, 2, 3); },
         273,
         1440,
         480,
         {-1, -2, -3},
         {1, 2, 3}},
        {"dome",
         [](MeshStore &s) { return buildDomeMesh(s, 20, unturned, unturned, 1, 1, 3); },
         220,
         1200,
         800,
         {-1, -1, 0},
         {1, 1, 3}},
        {"bent tube",
         [](MeshStore &s) { return buildBentTubeMesh(s, 6, 72, unturned, unturned, 8, 180, 0.5f); },
         259,
         1296,
         1296,
         {-4.4330127f, -0.5f, -4.4330127f},
         {4.4330127f, 0.5f, 0}},
        {"disc",
         [](MeshStore &s) { return buildDiscMesh(s, 12, unturned, unturned, 2); },
         13,
         36,
         24,
         {-2, -2, 0},
         {2, 2, 0}},
        {"frustum",
         [](MeshStore &s) { return buildFrustumMesh(s, 20, unturned, unturned, 2, 1, 3); },
         42,
         120,
         100,
         {-2, -2, 0},
         {2, 2, 3}},
        {"lens disc",
         [](MeshStore &s) { return buildLensDiscMesh(s, unturned, 1); },
         21,
         60,
         40,
         {-1, -1, 0},
         {1, 1, 0.01f}},
        {"lens",
         [](MeshStore &s) { return buildLensRectMesh(s, unturned, 1, 2); },
         5,
         12,
         0,
         {-1, -2, 0},
         {1, 2, 0.005f}},
    };
    for (const Case &test : cases) {
        SCOPED_TRACE(test.name);
        MeshStore store;
        // Taken before building, so that whatever a new store already holds doesn't enter the
        // counts.
        const size_t vertices = store.vertices.size(), indices = store.indices.size();
        const MeshRange range = test.build(store);
        EXPECT_EQ(store.vertices.size() - vertices, test.vertices);
        EXPECT_EQ(range.indexCount, test.triangleIndices);
        EXPECT_EQ(range.edgeCount, test.edgeIndices);
        EXPECT_EQ(range.edgeOffset, indices * 4);
        // The lines' indices come first and the triangles' right behind them, both in the one
        // list.
        EXPECT_EQ(range.indexOffset, (indices + range.edgeCount) * 4);
        EXPECT_EQ(store.indices.size(), indices + range.edgeCount + range.indexCount);
        // An index past the last vertex would make the draw call read outside the vertex buffer.
        EXPECT_LT(*std::max_element(store.indices.begin(), store.indices.end()), store.vertices.size());
        EXPECT_EQ(facing(store, range).inwards, 0);
        EXPECT_EQ(loose_lines(store, range), 0);
        expect_near(bounds(store, range).low, test.low);
        expect_near(bounds(store, range).high, test.high);
    }
}

TEST(Primitives, KeepTheirOddSteps)
{
    MeshStore store;
    // Whole degrees leave an opening round the pole.
    const MeshRange dome = buildDomeMesh(store, 14, unturned, unturned, 1, 1, 1);
    // 14 gives seven bands up to the pole; 90 / 7 = 12.86 is cut to 12 degrees, and 7 * 12 = 84.
    // With 20, as in the table above, 10 * 9 reaches 90 and the dome closes.
    EXPECT_NEAR(bounds(store, dome).high.z(), std::sin(84 * 0.0174532925), 1e-5);
    // 52 degrees take eleven steps of at most five, 50 ten.
    EXPECT_EQ(buildBentTubeMesh(store, 6, 72, unturned, unturned, 8, 52, 0.5f).indexCount, 11u * 36);
    // A step has six sides of two triangles, so 36 indices.
    EXPECT_EQ(buildBentTubeMesh(store, 6, 72, unturned, unturned, 8, 50, 0.5f).indexCount, 10u * 36);
    EXPECT_EQ(buildBentTubeMesh(store, 6, 72, unturned, unturned, 8, 0, 0.5f).indexCount, 0u);

    QMatrix4x4 quarterTurn;
    quarterTurn.rotate(90, 0, 0, 1);
    const size_t first = store.vertices.size();
    buildBoxMesh(store, {2, 4, 6}, quarterTurn);
    // The matrix moves the corner (-1, 2, -3) to (-2, -1, -3), but the normal stays that of the
    // unturned side towards +y. Turned as well, it would be (-1, 0, 0).
    EXPECT_EQ(store.vertices[first + 8].normal, QVector3D(0, 1, 0));
    expect_near(store.vertices[first + 8].position, {-2, -1, -3});
}

TEST(FixtureBody, BuildsEveryTemplateType)
{
    for (uint32_t type = 0; type <= 16; ++type) {
        SCOPED_TRACE(type);
        MeshStore store;
        const FixtureBodyMeshes body = buildFixtureBodyMesh(store, type, {0.4f, 0.5f, 0.3f}, 0.05f);
        // These types have no housing, yet their empty range still carries the texture id. They
        // can't have lens ranges either: the bounds of an empty body stay at 1e9, and the
        // comparison below would fail.
        const bool bare = type == 0 || type == 8 || type == 9 || type == 16;
        EXPECT_EQ(body.bodyRange.indexCount == 0, bare);
        EXPECT_EQ(body.bodyRange.textureId, 22u);
        EXPECT_EQ(facing(store, body.bodyRange).inwards, 0);
        EXPECT_LT(*std::max_element(store.indices.begin(), store.indices.end()), store.vertices.size());
        for (const MeshRange &lens : body.lensRanges) { // just in front of the housing
            EXPECT_EQ(facing(store, lens).inwards, 0);
            // The front is towards -y, so the lens's highest point must lie 0.0005 below the
            // housing's lowest. On the same plane the two would flicker.
            EXPECT_NEAR(bounds(store, lens).high.y(), bounds(store, body.bodyRange).low.y() - 0.0005, 1e-5);
        }
    }
}

// One never looks into a housing: the areas of a closed surface cancel each other out.
TEST(FixtureBody, IsClosedOnAllSides)
{
    for (uint32_t type = 1; type <= 15; ++type) {
        MeshStore store;
        const MeshRange body = buildFixtureBodyMesh(store, type, {0.4f, 0.5f, 0.4f}, 0.05f).bodyRange;
        const std::vector<QVector3D> corners = store.rangePositions(body);
        QVector3D sum;
        // Each product is twice a triangle's area, along its normal. A missing side leaves its own
        // area in the sum; a type without a housing sums to zero by itself.
        for (size_t i = 0; i < corners.size(); i += 3)
            sum += QVector3D::crossProduct(corners[i + 1] - corners[i], corners[i + 2] - corners[i]);
        EXPECT_LT(sum.length(), 1e-5f) << type;
    }
}

TEST(FixtureBody, FollowsTheHeadsSize)
{
    MeshStore store;
    const size_t empty = store.vertices.size();
    const FixtureBodyMeshes none = buildFixtureBodyMesh(store, 1, {}, 0.05f);
    // A head without a size gives the default range, without the texture id, and adds no vertices.
    EXPECT_EQ(none.bodyRange, MeshRange());
    EXPECT_EQ(store.vertices.size(), empty);
    // A lens radius of zero leaves out the lenses but not the call's other work.
    EXPECT_TRUE(buildFixtureBodyMesh(store, 1, {1, 1, 1}, 0).lensRanges.empty());

    // A lens wider than a third of the head doesn't narrow the front.
    const Box spot = bounds(store, buildFixtureBodyMesh(store, 3, {1, 2, 1}, 0.4f).bodyRange);
    expect_near(spot.low, {-0.5f, -1, -0.5f});
    const Box waisted = bounds(store, buildFixtureBodyMesh(store, 10, {1, 2, 1}, 0.4f).bodyRange);
    // The head itself runs from -1 to 1; this type reaches 0.14 past its front and ends 0.16
    // before its rear.
    EXPECT_NEAR(waisted.low.y(), -1.14, 1e-5);
    EXPECT_NEAR(waisted.high.y(), 0.84, 1e-5);

    const auto lenses = buildFixtureBodyMesh(store, 15, {2, 2, 1}, 0.1f).lensRanges;
    ASSERT_EQ(lenses.size(), 4u);
    // The order matters to callers that pair lenses with elements: +x before -x, then the next row
    // in z. The rows aren't centred, -0.1 and 0.3. Position 0 of a lens range is its middle.
    const QVector3D centres[] = {
        {0.5f, -1.007f, -0.1f}, {-0.5f, -1.007f, -0.1f}, {0.5f, -1.007f, 0.3f}, {-0.5f, -1.007f, 0.3f}};
    for (int i = 0; i < 4; ++i)
        expect_near(store.rangePositions(lenses[i])[0], centres[i]);
}

TEST(FixtureBody, GivesElementsTheirBeamImages)
{
    using Ids = std::vector<uint32_t>;
    using FixtureTemplate::modelPartIds;
    // Type 3 gives a single id although four are asked for; type 7 below gives as many ids as
    // asked, from another group for each count.
    EXPECT_EQ(modelPartIds(3, 4, false), Ids{1});
    EXPECT_EQ(modelPartIds(5, 1, false), Ids{3});
    EXPECT_EQ(modelPartIds(0, 1, false), Ids{2});
    EXPECT_EQ(modelPartIds(16, 1, false), Ids{});
    EXPECT_EQ(modelPartIds(7, 1, true), Ids{3});
    EXPECT_EQ(modelPartIds(7, 2, false), (Ids{13, 14}));
    // With the flag set the three ids come in falling order.
    EXPECT_EQ(modelPartIds(7, 3, true), (Ids{12, 11, 10}));
    EXPECT_EQ(modelPartIds(7, 4, false), (Ids{6, 7, 8, 9}));
}
