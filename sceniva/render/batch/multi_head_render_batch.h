/*
 * Adds a batch for each head to the base and yoke it inherits, so that one item of the room is
 * updated, copied and drawn as a whole.
 */
#pragma once

#include "sceniva/render/batch/fixture_render_batch.h"
#include "sceniva/render/batch/yoke_render_batch.h"

// Several heads in one yoke, one for each lens.
class MultiHeadRenderBatch : public YokeRenderBatch
{
public:
    // Head i takes its tilt and lens from index i of the fixture, so the order matters.
    std::vector<std::unique_ptr<FixtureRenderBatch>> heads;

    MultiHeadRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId,
                         std::vector<std::unique_ptr<FixtureRenderBatch>> heads);
    std::unique_ptr<RenderBatch> clone() const override;

    void updateMatrices(ObjectUniformBlock &blocks, bool force, const QMatrix4x4 &view,
                        const QMatrix4x4 &viewProjection) override;
    void updateFrame(ObjectUniformBlock &blocks, const RenderObject &item) override;
    void placeBeams(RenderObject &item, const BeamPlacing &placing) override;
    void addContent(ContentHash &content) const override;
    void draw(const BatchDrawing &drawing) override;
    void drawLenses(const LensDrawing &drawing) override;

private:
    // For clone, which has to copy the heads one by one.
    MultiHeadRenderBatch(const MultiHeadRenderBatch &source);
};
