/*
 * Draws the fixed base and the yoke that turns on it, each with its own ObjectBlock. The base uses
 * the inherited record and model; the yoke adds a turn to that model. turnYoke only notes a new
 * turn, so updateMatrices has to follow before drawing.
 */
#include "sceniva/render/batch/yoke_render_batch.h"

#include "sceniva/scene/fixture/moving_head_render_object.h"

YokeRenderBatch::YokeRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId)
    : RenderBatch(blocks, itemId, true), extraRecordIndex(appendRecord(blocks, itemId, true))
{
}

YokeRenderBatch::YokeRenderBatch(const YokeRenderBatch &source)
    : RenderBatch(source), extraRanges(source.extraRanges), extraRecordIndex(source.extraRecordIndex),
      extraTransform(source.extraTransform)
{
}

void YokeRenderBatch::setYoke(ObjectUniformBlock &blocks, const std::vector<MeshRange> &ranges,
                              const MeshRange &all)
{
    // Kept apart for draw, as their textures differ; the block can hold only one range.
    extraRanges = ranges;
    writeRange(blocks, extraRecordIndex, all);
}

void YokeRenderBatch::turnYoke(const QMatrix4x4 &turn)
{
    if (turn != extraTransform) {
        extraTransform = turn;
        extraDirty = true;
    }
}

void YokeRenderBatch::updateMatrices(ObjectUniformBlock &blocks, bool force, const QMatrix4x4 &view,
                                     const QMatrix4x4 &viewProjection)
{
    // Has to be read first, because the base class clears matrixDirty.
    const bool moved = force || matrixDirty || extraDirty; // it follows the base
    RenderBatch::updateMatrices(blocks, force, view, viewProjection);
    if (moved) {
        // The turn applies first, in the space of the base, and then the base's own place.
        writeMatrices(blocks.block<ObjectBlock>(extraRecordIndex), model * extraTransform, view,
                      viewProjection);
        extraDirty = false;
    }
}

void YokeRenderBatch::updateFrame(ObjectUniformBlock &blocks, const RenderObject &item)
{
    RenderBatch::updateFrame(blocks, item);
    blocks.block<ObjectBlock>(extraRecordIndex).selectId[3] = selectModeOf(item.selectionFlags());
}

void YokeRenderBatch::draw(const BatchDrawing &drawing)
{
    RenderBatch::draw(drawing);
    // One bind is enough for all the yoke's ranges, as they move together.
    bindRecord(drawing, extraRecordIndex);
    for (const MeshRange &mesh : extraRanges) {
        drawRange(drawing, mesh);
    }
}
