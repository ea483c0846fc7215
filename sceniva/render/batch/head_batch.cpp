// Heads of fixtures: a housing, and lenses where the beams start.
#include "sceniva/render/batch/batch_builders.h"

#include "sceniva/render/batch/emitter_render_batch.h"
#include "sceniva/render/batch/fixture_render_batch.h"
#include "sceniva/render/mesh/primitives.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/scene/fixture/emitter_fixture_render_object.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"

#include <algorithm>

namespace
{

float firstLensRadius(const FixtureRenderObject &fixture)
{
    // A fixture without lenses gives 0.
    return fixture.lenses.empty() ? 0 : fixture.lenses[0].lensRadius;
}

// Meshes are built along z. This frame stands them on the head, at its first lens; a cell (x, y, z) of the
// head lies at (x, -z, y) in it.
QMatrix4x4 cellPlace(const FixtureRenderObject &fixture, const QVector3D &cell)
{
    QMatrix4x4 place;
    place.translate(fixture.firstElementOffset);
    place.rotate(-90, 1, 0, 0);
    // The turn above takes (x, -z, y) back to (x, y, z). A cell at (1, 2, 3) is written as (1, -3,
    // 2) and ends at the first element's offset plus (1, 2, 3), so the turn changes only the
    // direction of the mesh.
    place.translate(cell.x(), -cell.z(), cell.y());
    return place;
}

// A lens face looks out of the head's front.
void faceOutwards(QMatrix4x4 &place)
{
    // Reverses the mesh's z axis. In the frame of cellPlace, where z points up, the face then
    // looks down.
    place.rotate(180, 1, 0, 0);
}

MeshRange buildLens(const FixtureRenderObject &fixture, const FixtureElement &lens, MeshStore &meshes)
{
    std::vector<MeshRange> faces;
    for (size_t i = 0; i < lens.cellPositions.size(); i++) {
        // There may be fewer vectors than cells; a cell without one isn't tilted.
        const QVector3D angles = i < lens.cellVectors.size() ? lens.cellVectors[i] : QVector3D();
        QMatrix4x4 place = cellPlace(fixture, lens.cellPositions[i]);
        // Each call is applied to the mesh before those above it. The face is thus first turned
        // outwards, then spun about its own axis by angles.y(), and then tilted by angles.x() and
        // angles.z().
        place.rotate(-angles.z(), 0, 1, 0);
        place.rotate(angles.x(), 1, 0, 0);
        place.rotate(angles.y(), 0, 0, 1);
        faceOutwards(place);
        if (lens.cellFlag == CELL_RECTANGULAR) {
            // The first entry of cellLens holds the half width and half height for all cells of
            // the lens. Without an entry, the cell is a square with the radius as its half side.
            const QVector2D half =
                lens.cellLens.empty() ? QVector2D(lens.lensRadius, lens.lensRadius) : lens.cellLens[0];
            faces.push_back(buildLensRectMesh(meshes, place, half.x(), half.y()));
        } else {
            faces.push_back(buildLensDiscMesh(meshes, place, lens.lensRadius));
        }
    }
    // However many cells a lens has, they become one range, so they are drawn with one colour and
    // one id.
    return meshes.combineRanges(faces);
}

FixtureBodyMeshes buildHousing(const FixtureRenderObject &fixture, MeshStore &meshes)
{
    return buildFixtureBodyMesh(meshes, uint32_t(fixture.templateType), fixture.headSize,
                                firstLensRadius(fixture));
}

void buildLenses(const FixtureRenderObject &fixture, MeshStore &meshes, FixtureBodyMeshes &head)
{
    // Drops the lens ranges that came with the housing.
    head.lensRanges.clear();
    for (const FixtureElement &lens : fixture.lenses) {
        // One range for each lens, in the fixture's order, so that a position in this list is also
        // the position of the lens.
        head.lensRanges.push_back(buildLens(fixture, lens, meshes));
    }
}

// Builds the meshes that all fixtures of one personality share.
FixtureBodyMeshes buildOwnHead(const FixtureRenderObject &fixture, MeshStore &meshes)
{
    // If the fixture has no lenses, the ranges that come with the housing stay.
    FixtureBodyMeshes head = buildHousing(fixture, meshes);
    if (fixture.templateType == TEMPLATE_SCANNER && !fixture.lenses.empty()) {
        head.lensRanges.clear(); // a scanner has a mirror in place of lenses
    } else if (!fixture.lenses.empty()) {
        buildLenses(fixture, meshes, head);
    }
    head.lensRange = meshes.combineRanges(head.lensRanges);
    return head;
}

// Builds the meshes that all fixtures with a body of this type share, whatever their personality.
FixtureBodyMeshes buildCommonHead(const FixtureRenderObject &fixture, MeshStore &meshes)
{
    FixtureBodyMeshes head = buildHousing(fixture, meshes);
    // Unlike buildOwnHead, this replaces the housing's lens ranges even for a fixture without
    // lenses.
    buildLenses(fixture, meshes, head);
    head.lensRange = meshes.combineRanges(head.lensRanges);
    return head;
}

// Builds the meshes for a fixture with several heads. The heads share them, and each has one round lens.
FixtureBodyMeshes buildTiltingHead(const FixtureRenderObject &fixture, MeshStore &meshes)
{
    FixtureBodyMeshes head = buildHousing(fixture, meshes);
    // The lens is placed by its first cell, so both lists must have an entry. Otherwise the
    // housing's lens ranges stay.
    if (!fixture.lenses.empty() && !fixture.lenses[0].cellPositions.empty()) {
        QMatrix4x4 place = cellPlace(fixture, fixture.lenses[0].cellPositions[0]);
        faceOutwards(place);
        head.lensRanges = {buildLensDiscMesh(meshes, place, firstLensRadius(fixture))};
    }
    head.lensRange = meshes.combineRanges(head.lensRanges);
    return head;
}

std::unique_ptr<FixtureRenderBatch> headBatch(const FixtureRenderObject &fixture,
                                              const FixtureBodyMeshes &head, ObjectUniformBlock &blocks)
{
    // The batch takes its ranges from the head, which stays in the cache for other fixtures. What
    // differs from one fixture to the next, such as colours and flags, belongs in the batch.
    auto batch = std::make_unique<FixtureRenderBatch>(blocks, fixture.id);
    batch->setRange(blocks, head.bodyRange);
    batch->setLenses(blocks, head.lensRanges, head.lensRange);
    batch->numberedLenses = fixture.templateType == TEMPLATE_RINGS;
    return batch;
}

} // namespace

std::unique_ptr<FixtureRenderBatch> buildFixtureBatch(const FixtureRenderObject &fixture, MeshStore &meshes,
                                                      FixtureMeshCache &fixtureMeshes,
                                                      BodyMeshCache &bodyMeshes, ObjectUniformBlock &blocks)
{
    const FixtureBodyMeshes *head;
    // These fixtures share their meshes by body type: personality 0 would otherwise be one key for
    // unlike bodies, and a fixed type doesn't follow the personality.
    if (fixture.personalityId == 0 || fixture.templateTypeFixed) {
        // Adds an empty entry only if the type has none. The first fixture of a type therefore
        // supplies the shape for those that follow.
        const auto [entry, isNew] = bodyMeshes.entries.try_emplace(uint32_t(fixture.templateType));
        if (isNew) {
            entry->second = buildCommonHead(fixture, meshes);
        }
        head = &entry->second;
    } else {
        // The tilting heads and the strings of lights keep their meshes in this same slot, so a
        // personality must go through just one of the three builders.
        auto &own = fixtureMeshes.entryFor(uint32_t(fixture.personalityId)).head;
        if (!own) {
            own = buildOwnHead(fixture, meshes);
        }
        head = &*own;
    }
    return headBatch(fixture, *head, blocks);
}

std::unique_ptr<FixtureRenderBatch> buildTiltingHeadBatch(const MultiTiltRenderObject &fixture,
                                                          uint32_t number, MeshStore &meshes,
                                                          FixtureMeshCache &fixtureMeshes,
                                                          ObjectUniformBlock &blocks)
{
    auto &head = fixtureMeshes.entryFor(uint32_t(fixture.personalityId)).head;
    // The first head builds the meshes, and later heads and fixtures of this personality reuse
    // them.
    if (!head) {
        head = buildTiltingHead(fixture, meshes);
    }
    auto batch = headBatch(fixture, *head, blocks);
    // A click on any part of the head picks this head.
    blocks.block<ObjectBlock>(batch->recordIndex).selectId[2] = number;
    // setLenses has counted the lenses from 1. They take the head's number instead, so that lens
    // and housing report the same one.
    for (LensEntry &lens : batch->lenses) {
        lens.lensId = number;
    }
    return batch;
}

// ---- Lights on a string ----------------------------------------------------------------------------------

static FixtureBodyMeshes buildString(const FixtureRenderObject &fixture, MeshStore &meshes)
{
    constexpr int STRING_SIDES = 6, LIGHT_SEGMENTS = 20;
    const float radius = firstLensRadius(fixture), length = fixture.size.z();
    QMatrix4x4 place;
    // Centres the string on the origin: a length of 10 runs from -5 to 5 along z.
    place.translate(0, 0, -length / 2);
    FixtureBodyMeshes string;
    string.bodyRange =
        buildFrustumMesh(meshes, STRING_SIDES, place, QMatrix4x4(), radius / 8, radius / 8, length);
    string.bodyRange.textureId = TEXTURE_GREY15;
    for (const FixtureElement &lens : fixture.lenses) {
        std::vector<MeshRange> lights;
        for (const QVector3D &cell : lens.cellPositions) {
            place = {};
            // Takes only the position from cellPlace. A light is a sphere, so the direction of the
            // frame doesn't matter.
            place.translate(cellPlace(fixture, cell).map(QVector3D()));
            lights.push_back(
                buildSphereMesh(meshes, LIGHT_SEGMENTS, place, QMatrix4x4(), radius, radius, radius));
        }
        // An entry for each lens, even one without cells, keeps the ranges in step with the
        // fixture's lenses.
        string.lensRanges.push_back(meshes.combineRanges(lights));
    }
    return string;
}

BatchPtr buildEmitterFixtureBatch(const EmitterFixtureRenderObject &fixture, MeshStore &meshes,
                                  FixtureMeshCache &fixtureMeshes, ObjectUniformBlock &blocks)
{
    auto &string = fixtureMeshes.entryFor(uint32_t(fixture.personalityId)).head;
    if (!string) {
        string = buildString(fixture, meshes);
    }
    auto batch = std::make_unique<EmitterRenderBatch>(blocks, fixture.id);
    batch->setRange(blocks, string->bodyRange);
    // The string may have been built for another fixture of this personality with a different
    // number of lenses. The smaller count keeps both lists within bounds.
    const size_t count = std::min(fixture.lenses.size(), string->lensRanges.size());
    for (size_t i = 0; i < count; i++) {
        EmitterEntry emitter;
        emitter.range = string->lensRanges[i];
        // Ids count from 1: the lens at index 0 gets id 1.
        emitter.lensId = uint32_t(i) + 1;
        batch->emitters.push_back(emitter);
    }
    return batch;
}
