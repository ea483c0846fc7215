// What carries heads that move: a base with a yoke, or the housing of a scanner.
#include "sceniva/render/batch/batch_builders.h"

#include "sceniva/render/batch/composite_render_batch.h"
#include "sceniva/render/batch/fixture_render_batch.h"
#include "sceniva/render/batch/multi_head_render_batch.h"
#include "sceniva/render/batch/yoke_render_batch.h"
#include "sceniva/render/mesh/primitives.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"

namespace
{

MeshRange boxAt(MeshStore &meshes, const QVector3D &size, const QVector3D &middle)
{
    QMatrix4x4 place;
    place.translate(middle);
    return buildBoxMesh(meshes, size, place);
}

// Builds base and yoke for the first fixture of a personality.
void hangInYoke(const FixtureYoke &yoke, float headWidth, MeshStore &meshes, FixtureMeshes &shared,
                ObjectUniformBlock &blocks, YokeRenderBatch &batch)
{
    // headWidth counts only while the entry is empty. Later fixtures with the same entry get the
    // yoke as it was first built, so a caller with another width must pass an entry of its own.
    if (shared.yokeRanges.empty()) {
        const float height = yoke.baseSize.y();
        // Everything hangs down from y = 0: the base takes the first baseSize.y, and the yoke
        // starts below it.
        shared.baseRange = boxAt(meshes, yoke.baseSize, {0, -height / 2, 0});
        shared.baseRange.textureId = TEXTURE_GREY15;
        shared.yokeRanges =
            addYokeMeshes(meshes, height, yoke.armWidth, yoke.armLength, yoke.yokeDepth, headWidth);
        // The single ranges are for drawing, as each has its own texture. The combined one goes
        // into the yoke's block.
        shared.yokeRange = meshes.combineRanges(shared.yokeRanges);
    }
    batch.setRange(blocks, shared.baseRange);
    batch.setYoke(blocks, shared.yokeRanges, shared.yokeRange);
}

// A roof and a lip over the mirror, which hangs in front of the rest.
MeshRange buildScannerHousing(MeshStore &meshes, const QVector3D &size, float mirrorDepth)
{
    // The front is at positive z. With depth 0.5 and mirrorDepth 0.2, the body reaches from -0.25
    // to 0.05 and the roof from there to 0.25. With height 0.3 the lip hangs down 0.1 from the top
    // and is 0.03 thick, flush with the front edge of the roof.
    const float width = size.x(), height = size.y(), depth = size.z();
    std::vector<MeshRange> parts{
        boxAt(meshes, {width, height, depth - mirrorDepth}, {0, -height / 2, -mirrorDepth / 2}),
        boxAt(meshes, {width, height / 10, mirrorDepth}, {0, -height / 20, (depth - mirrorDepth) / 2}),
        boxAt(meshes, {width, height / 3, height / 10}, {0, -height / 6, depth / 2 - height / 20}),
    };
    return meshes.combineRanges(parts);
}

} // namespace

// Builds a bar below the base with an arm down on each side of the head. The result is two ranges
// of one mesh, the outside and the faces towards the head, so that each can have its own grey.
std::vector<MeshRange> addYokeMeshes(MeshStore &meshes, float baseHeight, float armWidth, float armLength,
                                     float yokeDepth, float headWidth)
{
    // Head width 0.3 and arm width 0.05 give inner 0.15 and outer 0.2. With base height 0.1 and
    // arm length 0.4, top is -0.1, bar -0.15 and bottom -0.55.
    const float inner = headWidth / 2, outer = inner + armWidth, z = yokeDepth / 2;
    const float top = -baseHeight, bar = top - armWidth, bottom = bar - armLength;
    std::vector<MeshVertex> vertices;
    // Faces don't share vertices, even where corners coincide, because each needs its own normal
    // for sharp edges.
    const auto face = [&vertices](const QVector3D &normal, std::initializer_list<QVector3D> corners) {
        for (const QVector3D &corner : corners) {
            vertices.push_back({corner, {}, normal});
        }
    };
    // The corners come in the same order whichever way the face looks. The triangle list gives the
    // winding: 0, 3, 2 for a face towards -x, but 12, 13, 14 for one towards +x.
    const auto side = [&](float x, float from, float normal) {
        face({normal, 0, 0}, {{x, from, -z}, {x, from, z}, {x, bottom, z}, {x, bottom, -z}});
    };
    // The front or back as one shape with eight corners. It isn't convex, so a plain fan of
    // triangles would cover the gap for the head; the list below cuts it up by hand.
    const auto outline = [&](float at, float normal) {
        face({0, 0, normal}, {{-outer, top, at},
                              {-outer, bottom, at},
                              {-inner, bottom, at},
                              {-inner, bar, at},
                              {inner, bar, at},
                              {inner, bottom, at},
                              {outer, bottom, at},
                              {outer, top, at}});
    };
    // The number behind each call is that of its first vertex. Both lists below refer to vertices
    // by number, so a face that is added, dropped or moved here shifts them all.
    side(-outer, top, -1);                                                                      // 0
    side(-inner, bar, 1);                                                                       // 4
    side(inner, bar, -1);                                                                       // 8
    side(outer, top, 1);                                                                        // 12
    outline(z, 1);                                                                              // 16
    outline(-z, -1);                                                                            // 24
    face({0, -1, 0}, {{-inner, bar, z}, {-inner, bar, -z}, {inner, bar, -z}, {inner, bar, z}}); // 32
    face({0, 1, 0}, {{-outer, top, z}, {outer, top, z}, {outer, top, -z}, {-outer, top, -z}});  // 36
    face({0, -1, 0},
         {{-outer, bottom, z}, {-outer, bottom, -z}, {-inner, bottom, -z}, {-inner, bottom, z}}); // 40
    face({0, -1, 0},
         {{outer, bottom, z}, {inner, bottom, z}, {inner, bottom, -z}, {outer, bottom, -z}}); // 44

    // Three faces of two triangles each, so 3 * 2 * 3 indices. The ranges are split by this count,
    // so these faces must stay last in the list.
    constexpr uint32_t INNER_FACES = 18; // at the end of the list
    static const std::vector<uint32_t> triangles{
        0, 3, 2, 2, 1, 0, 36, 37, 38, 38, 39, 36, 12, 13, 14, 14, 15, 12, 16, 17, 18, 16, 18, 19, 19, 20, 16,
        20, 23, 16, 20, 21, 22, 22, 23, 20, 26, 25, 24, 24, 27, 26, 24, 28, 27, 24, 31, 28, 30, 29, 28, 28,
        31, 30, 40, 41, 42, 42, 43, 40, 44, 45, 46, 46, 47, 44,
        // towards the head
        4, 5, 6, 6, 7, 4, 32, 33, 34, 34, 35, 32, 8, 11, 10, 10, 9, 8};
    // The vertices of the four sides, 0 to 15, already include every corner of the yoke, so the
    // edges need no others. Each line is listed once, 24 in all.
    static const std::vector<uint32_t> edges{0, 1,  1, 2,  2,  3,  3,  0, 4,  5,  5,  6,  6,  7,  7,  4,
                                             8, 9,  9, 10, 10, 11, 11, 8, 12, 13, 13, 14, 14, 15, 15, 12,
                                             0, 12, 1, 13, 2,  6,  3,  7, 4,  8,  5,  9,  10, 14, 11, 15};
    MeshRange outside = meshes.append(vertices, triangles, edges), inside;
    // Must come before the next line, which starts the inner range where the outer one now ends.
    // Of 84 indices 66 stay outside, so inside begins 66 * 4 = 264 bytes further on. The edges all
    // stay with outside.
    outside.indexCount -= INNER_FACES;
    inside.indexOffset = outside.indexOffset + outside.indexCount * sizeof(uint32_t);
    inside.indexCount = INNER_FACES;
    outside.textureId = TEXTURE_GREY15;
    inside.textureId = TEXTURE_GREY20;
    return {outside, inside};
}

BatchPtr buildMovingHeadBatch(const MovingHeadRenderObject &fixture, MeshStore &meshes,
                              FixtureMeshCache &fixtureMeshes, BodyMeshCache &bodyMeshes,
                              ObjectUniformBlock &blocks)
{
    auto batch = std::make_unique<CompositeRenderBatch>(
        blocks, fixture.id, buildFixtureBatch(fixture, meshes, fixtureMeshes, bodyMeshes, blocks));
    const float width = fixture.headSize.x(), usualWidth = fixture.usualHeadSize.x();
    // own lives only for this call. That is enough, as the batch copies the ranges and the meshes
    // themselves lie in the MeshStore.
    FixtureMeshes &shared = fixtureMeshes.entryFor(uint32_t(fixture.personalityId)), own;
    // A wider head than usual gets a yoke of its own, so that it neither sticks in the shared one
    // nor widens that for others. With a usual width of 0.3, a head of 0.4 gets its own yoke, and
    // one of 0.25 hangs in the shared one made for 0.3.
    hangInYoke(fixture, std::max(width, usualWidth), meshes, width > usualWidth ? own : shared, blocks,
               *batch);
    return batch;
}

BatchPtr buildMirrorFixtureBatch(const MovingHeadRenderObject &fixture, MeshStore &meshes,
                                 FixtureMeshCache &fixtureMeshes, BodyMeshCache &bodyMeshes,
                                 ObjectUniformBlock &blocks)
{
    constexpr float MIRROR_THICKNESS = 0.005f;
    auto head = buildFixtureBatch(fixture, meshes, fixtureMeshes, bodyMeshes, blocks);
    FixtureMeshes &shared = fixtureMeshes.entryFor(uint32_t(fixture.personalityId));
    // Housing and mirror are built together, so an empty housing means that the mirror is missing
    // too. Later fixtures take both as built for the first, whatever their own baseSize.
    if (shared.baseRange.indexCount == 0) {
        const float width = fixture.baseSize.x(), depth = fixture.usualHeadSize.z();
        shared.baseRange = buildScannerHousing(meshes, fixture.baseSize, depth);
        shared.baseRange.textureId = TEXTURE_GREY15;
        // Centred on the origin, half as wide as the housing and half as deep as the space under
        // its roof.
        shared.mirrorRange = buildBoxMesh(meshes, {width / 2, MIRROR_THICKNESS, depth / 2}, QMatrix4x4());
    }
    // The mirror stands in where the head came without lenses; a head that has some keeps them.
    if (head->lenses.empty()) {
        head->setLenses(blocks, {shared.mirrorRange}, shared.mirrorRange);
    }
    auto batch = std::make_unique<CompositeRenderBatch>(blocks, fixture.id, std::move(head));
    batch->setRange(blocks, shared.baseRange);
    return batch;
}

BatchPtr buildMultiTiltFixtureBatch(const MultiTiltRenderObject &fixture, MeshStore &meshes,
                                    FixtureMeshCache &fixtureMeshes, ObjectUniformBlock &blocks)
{
    const uint32_t count = uint32_t(fixture.lenses.size());
    FixtureMeshes &shared = fixtureMeshes.entryFor(uint32_t(fixture.personalityId));
    // Without lenses and without a head mesh there is nothing to show, but the item still needs a
    // batch.
    if (count == 0 && !shared.head) {
        return std::make_unique<NullRenderBatch>(blocks, fixture.id, false);
    }
    std::vector<std::unique_ptr<FixtureRenderBatch>> heads;
    // Heads are numbered from 1, while their place in the list counts from 0: number 1 becomes
    // heads[0] and so belongs to the first tilt and lens.
    for (uint32_t number = 1; number <= count; number++) {
        heads.push_back(buildTiltingHeadBatch(fixture, number, meshes, fixtureMeshes, blocks));
    }
    auto batch = std::make_unique<MultiHeadRenderBatch>(blocks, fixture.id, std::move(heads));
    // The heads lie side by side between the arms: 5 heads of width 0.1 need a gap of 0.5.
    hangInYoke(fixture, fixture.headSize.x() * float(count), meshes, shared, blocks, *batch);
    return batch;
}
