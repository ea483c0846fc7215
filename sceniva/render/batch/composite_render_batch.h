/*
 * Declares a batch that owns another one and passes each call on to it, adding the yoke's share
 * where there is one. It can be copied only through clone.
 */
#pragma once

#include "sceniva/render/batch/yoke_render_batch.h"

// One head on its base and yoke, or behind a mirror.
class CompositeRenderBatch : public YokeRenderBatch
{
public:
    // Must not be null: clone and all the overrides below call it.
    std::unique_ptr<RenderBatch> inner;

    CompositeRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId, std::unique_ptr<RenderBatch> inner);
    std::unique_ptr<RenderBatch> clone() const override;

    void updateMatrices(ObjectUniformBlock &blocks, bool force, const QMatrix4x4 &view,
                        const QMatrix4x4 &viewProjection) override;
    void updateFrame(ObjectUniformBlock &blocks, const RenderObject &item) override;
    void placeBeams(RenderObject &item, const BeamPlacing &placing) override;
    void addContent(ContentHash &content) const override;
    void draw(const BatchDrawing &drawing) override;
    void drawLenses(const LensDrawing &drawing) override;

private:
    CompositeRenderBatch(const CompositeRenderBatch &source);
};
