/*
 * Tests the store that keeps all meshes in one vertex list and one index list, with a MeshRange
 * pointing at a mesh's triangles and edges. The helpers copy these runs of indices out, so tests
 * can compare meshes by content after joining or combining has moved them. The last test takes the
 * lists to GL buffers and reads them back.
 */
#include "sceniva/render/mesh/primitives.h"
#include "tests/support/gl_context.h"
#include "tests/support/log_capture.h"

#include <gtest/gtest.h>

namespace
{

using Indices = std::vector<uint32_t>;

// The indices at a byte offset.
Indices run(const MeshStore &store, uint64_t offset, uint32_t count)
{
    // Offsets count bytes and an index has four, so offset 40 is the tenth index after the first.
    const auto begin = store.indices.begin() + offset / 4;
    return {begin, begin + count};
}

Indices triangles(const MeshStore &store, const MeshRange &range)
{
    return run(store, range.indexOffset, range.indexCount);
}

Indices edges(const MeshStore &store, const MeshRange &range)
{
    return run(store, range.edgeOffset, range.edgeCount);
}

Indices joined(Indices a, const Indices &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

MeshRange add_box(MeshStore &store)
{
    return buildBoxMesh(store, {1, 1, 1}, QMatrix4x4());
}

} // namespace

TEST(MeshStore, BeginsWithTheFixedMeshes)
{
    MeshStore store;
    add_box(store);
    // The added box must be gone afterwards, leaving the counts of the fixed meshes alone.
    store.reset();
    EXPECT_EQ(store.vertices.size(), 1173u);
    EXPECT_EQ(store.indices.size(), 3310u);
    // No index may point past the last vertex.
    EXPECT_LT(*std::max_element(store.indices.begin(), store.indices.end()), 1173u);
    EXPECT_FALSE(store.fixedMeshesPending);

    EXPECT_EQ(store.disc, (MeshRange{4, 41, 0, 0, 0}));
    EXPECT_EQ(store.rangePositions(store.quad)[2], QVector3D(1, 1, 0));
    EXPECT_EQ(store.rangePositions(store.axisLines[1]),
              (std::vector<QVector3D>{{0, -0.3f, 0}, {0, 0.3f, 0}}));
    EXPECT_EQ(store.axisLines[1].textureId, 29u);
    MeshRange red = store.redCross[2];
    // With the texture made equal, the ranges must match whole: both crosses use the same geometry
    // and differ in colour only.
    red.textureId = store.greenCross[2].textureId;
    EXPECT_EQ(red, store.greenCross[2]);
    for (const QVector3D &corner : store.rangePositions(store.wireBox))
        for (int axis = 0; axis < 3; ++axis)
            EXPECT_NEAR(std::abs(corner[axis]), 0.5, 1e-6);
    for (const QVector3D &point : store.rangePositions(store.wireSphere))
        EXPECT_NEAR(point.length(), 0.5, 1e-6);
}

// The parts in their order must give the same triangles as the whole, so a beam can be drawn piece
// by piece. Reversing the whole index list turns each triangle's winding, which makes the faces
// point inward.
TEST(MeshStore, HasTheBeamPrismWholeInPartsAndFromInside)
{
    const MeshStore store;
    const Indices prism = triangles(store, store.nonagonPrism);
    Indices parts, inwardParts;
    for (const MeshRange &part : store.nonagonPrismThirds)
        parts = joined(parts, triangles(store, part));
    for (const MeshRange &part : store.nonagonPrismInwardQuarters)
        inwardParts = joined(inwardParts, triangles(store, part));
    EXPECT_EQ(parts, prism);
    EXPECT_EQ(triangles(store, store.nonagonPrismInward), Indices(prism.rbegin(), prism.rend()));
    EXPECT_EQ(inwardParts, Indices(prism.rbegin(), prism.rend()));
    // Nine edges above, nine below and nine between make 27, with two indices each.
    EXPECT_EQ(store.nonagonPrism.edgeCount, 54u);
}

TEST(MeshStore, JoinsNeighbours)
{
    MeshStore store;
    MeshRange whole;
    MeshRange first = add_box(store);
    first.textureId = 22;
    // Copied out beforehand, because joining may move the indices.
    const Indices firstTriangles = triangles(store, first), firstEdges = edges(store, first);
    // An empty range takes over the first one entirely, its texture included.
    store.appendRange(whole, first);
    EXPECT_EQ(whole, first);

    const MeshRange second = buildDiscMesh(store, 12, QMatrix4x4(), QMatrix4x4(), 1);
    const Indices secondTriangles = triangles(store, second), secondEdges = edges(store, second);
    store.appendRange(whole, second);
    // Triangles of both have to lie in one run and edges in another, though each mesh came with
    // its own pair.
    EXPECT_EQ(triangles(store, whole), joined(firstTriangles, secondTriangles));
    EXPECT_EQ(edges(store, whole), joined(firstEdges, secondEdges));
    EXPECT_EQ(whole.textureId, 22u);

    // This box stands between the range and the next one, so they are no neighbours and the append
    // must leave the range alone.
    add_box(store);
    const MeshRange before = whole;
    const Indices untouched = store.indices;
    store.appendRange(whole, add_box(store));
    store.appendRange(whole, MeshRange());
    EXPECT_EQ(whole, before);
    // The refused append may not disturb earlier indices; only the new box is added behind them.
    EXPECT_TRUE(std::equal(untouched.begin(), untouched.end(), store.indices.begin()));
}

TEST(MeshStore, CombinesPartsThatStayUsable)
{
    MeshStore store;
    std::vector<MeshRange> parts;
    EXPECT_EQ(store.combineRanges(parts), MeshRange());
    parts = {add_box(store)};
    parts[0].textureId = 5;
    // A single part is returned as it is, with its texture.
    EXPECT_EQ(store.combineRanges(parts), parts[0]);

    // The second time an empty part and a foreign mesh stand between them.
    for (bool apart : {false, true}) {
        parts = {buildLensRectMesh(store, QMatrix4x4(), 1, 1)};
        if (apart) {
            parts.push_back(MeshRange());
            add_box(store);
        }
        parts.push_back(buildDiscMesh(store, 12, QMatrix4x4(), QMatrix4x4(), 1));
        const Indices before = store.indices;
        const std::vector<MeshRange> old = parts;
        const MeshRange whole = store.combineRanges(parts);
        EXPECT_EQ(triangles(store, whole),
                  joined(triangles(store, parts.front()), triangles(store, parts.back())));
        for (size_t i = 0; i < parts.size(); ++i) {
            // Reads the old indices at the old offsets. Combining may change a part's offsets, but
            // the part must still name the same triangles and edges.
            const auto oldRun = [&](uint64_t offset, uint32_t count) {
                return Indices(before.begin() + offset / 4, before.begin() + offset / 4 + count);
            };
            EXPECT_EQ(triangles(store, parts[i]), oldRun(old[i].indexOffset, old[i].indexCount));
            EXPECT_EQ(edges(store, parts[i]), oldRun(old[i].edgeOffset, old[i].edgeCount));
        }
        // Neighbours are combined within the space they have. Parts that stand apart are copied to
        // the end, so the list grows and what was there stays as it was.
        EXPECT_EQ(store.indices.size() > before.size(), apart);
        EXPECT_TRUE(!apart || std::equal(before.begin(), before.end(), store.indices.begin()));
    }
}

TEST(MeshStore, MirrorsItselfOnTheGpu)
{
    LogCapture log;
    MeshStore store;
    // Without buffers the upload logs two lines and still counts as done.
    store.upload();
    EXPECT_TRUE(store.uploaded);
    EXPECT_EQ(log.lines(), (QStringList{"VBO not bound.", "VIBO not bound."}));

    GlContext render;
    store.createBuffers(true);
    store.createBuffers(false);
    // New buffers are empty, so creating them has to ask for another upload.
    EXPECT_FALSE(store.uploaded);
    add_box(store);
    store.upload();
    std::vector<MeshVertex> vertices(store.vertices.size());
    std::vector<uint32_t> indices(store.indices.size());
    ASSERT_TRUE(store.vertexBuffer->read(0, vertices.data(), int(vertices.size() * sizeof(MeshVertex))));
    ASSERT_TRUE(store.indexBuffer->read(0, indices.data(), int(indices.size() * 4)));
    EXPECT_EQ(indices, store.indices);
    EXPECT_EQ(vertices.back().position, store.vertices.back().position);
    store.destroyBuffers();
    EXPECT_FALSE(store.vertexBuffer || store.indexBuffer || store.uploaded);
    // Still the two lines from the start: nothing after the buffers existed was logged.
    EXPECT_EQ(log.lines().size(), 2);
    EXPECT_EQ(render.messages, QStringList());
}
