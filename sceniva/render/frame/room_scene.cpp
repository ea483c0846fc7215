// The renderer's copy of a room.
#include "sceniva/render/frame/room_renderer.h"

#include "sceniva/render/mesh/primitives.h"
#include "sceniva/render/textures/texture_store.h"

namespace Vis
{

namespace
{

QMatrix4x4 moved(float x, float y, float z)
{
    QMatrix4x4 place;
    place.translate(x, y, z);
    return place;
}

} // namespace

// The store, the caches and the lists built from it are emptied together, so the next filling
// starts from nothing. Each block container is checked first because it doesn't exist before
// initialise().
void RoomRenderer::clear()
{
    meshStore.reset();
    meshesLoaded = false;
    // Boxes are remembered by offset and count. After a refill the same pair may stand for another
    // mesh, and an old box could drop an object that throws a shadow.
    shadowCasters.forgetMeshes();
    fixtureMeshes.entries.clear();
    bodyMeshes.entries.clear();
    batches.clear();
    beams.clear();
    for (auto *blocks : {&objectBlocks, &beamBlocks, &crossSections}) {
        if (*blocks) {
            (*blocks)->bytes.clear();
        }
    }
    roomBox = {};
    renderData.generation = 0; // forces a copy of the next frame's data, whatever its generation
}

void RoomRenderer::buildRoomGeometry()
{
    const float width = roomSize.x(), height = roomSize.y(), depth = roomSize.z();
    // The floor is lowered by half its thickness, which puts its top at y = 0.
    roomBox =
        buildBoxMesh(meshStore, {width, ROOM_WALL_THICKNESS, depth}, moved(0, -ROOM_WALL_THICKNESS / 2, 0));
    // With a depth of 10 and a thickness of 0.2, the wall's middle is at z = -5.1 and its front at
    // -5, where the floor ends. Appending it to the floor's range lets one block describe both.
    meshStore.appendRange(roomBox, buildBoxMesh(meshStore, {width, height, ROOM_WALL_THICKNESS},
                                                moved(0, height / 2, -(depth + ROOM_WALL_THICKNESS) / 2)));
    roomBox.textureId = TEXTURE_WALL_BACK;
    if (!objectBlocks) {
        return;
    }
    roomBoxBlock = objectBlocks->append();
    auto &block = objectBlocks->block<ObjectBlock>(roomBoxBlock);
    block.modelMatrix = QMatrix4x4();
    block.wireColour = {0.5f, 0.5f, 0.5f};
    block.triangles = {roomBox.indexCount, 0, roomBox.indexOffset};
    block.edges = {roomBox.edgeCount, 0, roomBox.edgeOffset};
}

// Calling this again for the same id replaces the batch but adds the beams a second time, so
// clear() has to come before a new filling.
void RoomRenderer::prepareItem(const RenderObject &item, TextureStore &textureStore,
                               MediaServerPreviews &mediaPreviews)
{
    if (!objectBlocks || !beamBlocks || item.id == 0 || item.id > LAST_ITEM_ID) {
        return;
    }
    // Ids serve as indices: id 7 in an empty list makes 8 slots, and those without an item stay
    // null. The reference below is taken after the resize, which may move the slots.
    if (item.id >= batches.size()) {
        batches.resize(item.id + 1);
    }
    auto &batch = batches[item.id];
    if (renderData.renderOptions & NoUserModels && item.renderKind() == RENDER_MODEL) {
        batch = createHiddenModelBatch(item, *objectBlocks);
    } else {
        batch = createRenderBatch(item, meshStore, fixtureMeshes, bodyMeshes, *objectBlocks);
    }
    if (batch) {
        batch->imageTexture(textureStore, mediaPreviews);
    }

    constexpr int32_t WITHOUT_BEAMS = 5; // in the low byte of an item's type
    if (!item.hasElements() || (item.typeCode() & 0xff) == WITHOUT_BEAMS) {
        return;
    }
    for (uint32_t i = 0; i < item.registrationCount(); i++) {
        beams[item.id].emplace_back(*beamBlocks);
    }
}

// Drops all cross-sections but the first, which belongs to open beams and is neither moved nor turned.
void RoomRenderer::resetCrossSections()
{
    if (crossSections) {
        crossSections->bytes.clear();
        crossSections->block<CrossSectionBlock>(crossSections->append()).mvpMatrix = QMatrix4x4();
    }
}

void RoomRenderer::updateBatchMatrices()
{
    if (roomBox.indexCount && roomBoxBlock < objectBlocks->count()) {
        QMatrix4x4 model;
        // With a datum of (2, 0, 1) the box moves by (-2, 0, -1), so that the datum becomes the
        // origin.
        model.translate(-datum);
        auto &block = objectBlocks->block<ObjectBlock>(roomBoxBlock);
        block.modelMatrix = model;
        block.mvMatrix = renderData.viewMatrix * model;
        block.mvpMatrix = renderData.vpMatrix * model;
    }
    for (const auto &batch : batches) {
        if (batch) {
            batch->updateMatrices(*objectBlocks, renderData.cameraChanged, renderData.viewMatrix,
                                  renderData.vpMatrix);
        }
    }
}

} // namespace Vis
