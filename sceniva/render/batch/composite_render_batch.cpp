/*
 * Joins two batches into one: the yoke part inherited from YokeRenderBatch and the head held in
 * inner. Matrices and frame updates go to the yoke first, then to the head, with the same blocks.
 * Drawing takes the head first, while content and lenses come from the head alone.
 */
#include "sceniva/render/batch/composite_render_batch.h"

#include "sceniva/scene/fixture/moving_head_render_object.h"

CompositeRenderBatch::CompositeRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId,
                                           std::unique_ptr<RenderBatch> inner)
    : YokeRenderBatch(blocks, itemId), inner(std::move(inner))
{
}

CompositeRenderBatch::CompositeRenderBatch(const CompositeRenderBatch &source)
    : YokeRenderBatch(source), inner(source.inner->clone())
{
}

std::unique_ptr<RenderBatch> CompositeRenderBatch::clone() const
{
    // make_unique can't reach the private copy constructor, which clones the head too, so that no
    // two batches share one.
    return std::unique_ptr<RenderBatch>(new CompositeRenderBatch(*this));
}

void CompositeRenderBatch::updateMatrices(ObjectUniformBlock &blocks, bool force, const QMatrix4x4 &view,
                                          const QMatrix4x4 &viewProjection)
{
    YokeRenderBatch::updateMatrices(blocks, force, view, viewProjection);
    inner->updateMatrices(blocks, force, view, viewProjection);
}

void CompositeRenderBatch::updateFrame(ObjectUniformBlock &blocks, const RenderObject &item)
{
    YokeRenderBatch::updateFrame(blocks, item);
    inner->updateFrame(blocks, item);
}

void CompositeRenderBatch::placeBeams(RenderObject &item, const BeamPlacing &placing)
{
    // The cast needs an item with a yokeRotation, so only moving heads may come here.
    turnYoke(static_cast<const MovingHeadRenderObject &>(item).yokeRotation);
    inner->placeBeams(item, placing);
}

void CompositeRenderBatch::addContent(ContentHash &content) const
{
    inner->addContent(content);
}

void CompositeRenderBatch::draw(const BatchDrawing &drawing)
{
    inner->draw(drawing);
    YokeRenderBatch::draw(drawing);
}

void CompositeRenderBatch::drawLenses(const LensDrawing &drawing)
{
    inner->drawLenses(drawing);
}
