/*
 * Keeps an item's place and mesh range and hands them to the shaders through an ObjectBlock.
 * updateFrame takes changes over from the item, updateMatrices then writes the matrices that
 * follow from them, and draw binds the block and draws the mesh. seenRevision and matrixDirty
 * spare items at rest the copying and multiplying.
 */
#include "sceniva/render/batch/render_batch.h"

#include "sceniva/render/textures/texture_store.h"

#include <QOpenGLFunctions_3_3_Core>

namespace
{

constexpr float FIXTURE_GREY = 0.7f, OTHER_GREY = 0.4f;

} // namespace

uint32_t selectModeOf(uint32_t selectionFlags)
{
    // ELEMENT_ACTIVE is tested first, so it wins when both flags are set.
    return selectionFlags & ELEMENT_ACTIVE ? 1 : selectionFlags & ELEMENT_SELECTED ? 2 : 0;
}

RenderBatch::RenderBatch(ObjectUniformBlock &blocks, uint32_t itemId, bool isFixture)
    : recordIndex(appendRecord(blocks, itemId, isFixture))
{
}

std::unique_ptr<RenderBatch> RenderBatch::clone() const
{
    // The copy constructor is protected, so make_unique can't call it.
    return std::unique_ptr<RenderBatch>(new RenderBatch(*this));
}

uint32_t RenderBatch::appendRecord(ObjectUniformBlock &blocks, uint32_t itemId, bool isFixture)
{
    const uint32_t index = blocks.append();
    auto &block = blocks.block<ObjectBlock>(index);
    const float grey = isFixture ? FIXTURE_GREY : OTHER_GREY;
    // The id is split above its low byte: item 4660 gives 18 and 52, as 18 * 256 + 52 = 4660.
    block.selectId[0] = itemId >> 8;
    block.selectId[1] = itemId & 0xff;
    block.wireColour = {grey, grey, grey};
    block.isFixture = isFixture;
    return index;
}

void RenderBatch::setRange(ObjectUniformBlock &blocks, const MeshRange &mesh)
{
    range = mesh;
    writeRange(blocks, recordIndex, mesh);
}

void RenderBatch::moveTo(const QMatrix4x4 &place)
{
    // An equal place must not set the flag, or a part at rest would get new matrices each frame.
    if (place != model) {
        model = place;
        matrixDirty = true;
    }
}

void RenderBatch::writeRange(ObjectUniformBlock &blocks, uint32_t record, const MeshRange &mesh)
{
    auto &block = blocks.block<ObjectBlock>(record);
    block.triangles = {mesh.indexCount, 0, mesh.indexOffset};
    block.edges = {mesh.edgeCount, 0, mesh.edgeOffset};
}

void RenderBatch::writeMatrices(ObjectBlock &block, const QMatrix4x4 &model, const QMatrix4x4 &view,
                                const QMatrix4x4 &viewProjection)
{
    block.modelMatrix = model;
    block.mvMatrix = view * model;
    block.mvpMatrix = viewProjection * model;
}

void RenderBatch::updateMatrices(ObjectUniformBlock &blocks, bool force, const QMatrix4x4 &view,
                                 const QMatrix4x4 &viewProjection)
{
    // force is for a changed view: mvMatrix and mvpMatrix depend on it even when the model hasn't
    // moved.
    if (force || matrixDirty) {
        writeMatrices(blocks.block<ObjectBlock>(recordIndex), model, view, viewProjection);
        matrixDirty = false;
    }
}

void RenderBatch::updateFrame(ObjectUniformBlock &blocks, const RenderObject &item)
{
    // seenRevision starts at 0, so an item still at version 0 leaves the batch's model and corners
    // as they are.
    if (item.cornersVersion != seenRevision) {
        model = item.worldMatrix;
        localCorners = item.localCorners;
        worldCorners = item.worldCorners;
        matrixDirty = true;
        seenRevision = item.cornersVersion;
    }
    auto &block = blocks.block<ObjectBlock>(recordIndex);
    // A negative x means no override. Then only w is cleared, and the old colour stays beside it.
    if (item.colourOverride.x() >= 0) {
        block.attachColour = QVector4D(item.colourOverride, 1);
    } else {
        block.attachColour.setW(0);
    }
    block.selectId[3] = selectModeOf(item.selectionFlags());
}

void RenderBatch::bindRecord(const BatchDrawing &drawing, uint32_t record)
{
    // Records lie recordStride bytes apart, since OpenGL wants aligned offsets, but only the size
    // of one ObjectBlock is bound.
    drawing.gl->glBindBufferRange(GL_UNIFORM_BUFFER, BINDING_OBJECT, drawing.objectBuffer,
                                  GLintptr(record) * drawing.blocks.recordStride, sizeof(ObjectBlock));
}

void RenderBatch::drawRange(const BatchDrawing &drawing, const MeshRange &mesh)
{
    drawing.gl->glBindTexture(GL_TEXTURE_2D, drawing.textures.texture(mesh.textureId, drawing.gl));
    drawTriangles(drawing, mesh);
}

void RenderBatch::drawTriangles(const BatchDrawing &drawing, const MeshRange &mesh)
{
    // With an index buffer bound, the pointer is a byte offset into that buffer, not an address.
    drawing.gl->glDrawElements(GL_TRIANGLES, GLsizei(mesh.indexCount), GL_UNSIGNED_INT,
                               reinterpret_cast<const void *>(mesh.indexOffset));
}

void RenderBatch::draw(const BatchDrawing &drawing)
{
    bindRecord(drawing, recordIndex);
    drawRange(drawing, range);
}

std::unique_ptr<RenderBatch> NullRenderBatch::clone() const
{
    return std::make_unique<NullRenderBatch>(*this);
}
