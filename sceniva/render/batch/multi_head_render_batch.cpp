/*
 * Passes the updates and drawing of a fixture with several heads on to a batch for each head, and
 * to the base class for base and yoke. In a frame, updateFrame and placeBeams set where heads and
 * yoke are; updateMatrices must come after them, as it writes this to the blocks that drawing
 * reads. The heads are owned here and copied along with the batch.
 */
#include "sceniva/render/batch/multi_head_render_batch.h"

#include "sceniva/render/prepare/beam_placement.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"

#include <algorithm>

MultiHeadRenderBatch::MultiHeadRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId,
                                           std::vector<std::unique_ptr<FixtureRenderBatch>> heads)
    : YokeRenderBatch(blocks, itemId), heads(std::move(heads))
{
}

MultiHeadRenderBatch::MultiHeadRenderBatch(const MultiHeadRenderBatch &source) : YokeRenderBatch(source)
{
    // A unique_ptr can't be copied, so the copy gets heads of its own, with their own matrices and
    // dirty flags.
    for (const auto &head : source.heads) {
        heads.push_back(std::make_unique<FixtureRenderBatch>(*head));
    }
}

std::unique_ptr<RenderBatch> MultiHeadRenderBatch::clone() const
{
    // make_unique can't reach the private copy constructor.
    return std::unique_ptr<RenderBatch>(new MultiHeadRenderBatch(*this));
}

void MultiHeadRenderBatch::updateMatrices(ObjectUniformBlock &blocks, bool force, const QMatrix4x4 &view,
                                          const QMatrix4x4 &viewProjection)
{
    YokeRenderBatch::updateMatrices(blocks, force, view, viewProjection);
    for (const auto &head : heads) {
        head->updateMatrices(blocks, force, view, viewProjection);
    }
}

void MultiHeadRenderBatch::updateFrame(ObjectUniformBlock &blocks, const RenderObject &item)
{
    YokeRenderBatch::updateFrame(blocks, item);
    const auto &fixture = static_cast<const MultiTiltRenderObject &>(item);
    // The shortest list decides: with 4 heads but 3 tilts, the fourth head keeps its place and
    // select mode.
    const size_t count = std::min({heads.size(), fixture.tilts.size(), fixture.lenses.size()});
    for (size_t i = 0; i < count; i++) {
        heads[i]->moveTo(fixture.tilts[i].lensMatrix);
        // A head shows the selection of its own lens, while base and yoke show that of the item.
        blocks.block<ObjectBlock>(heads[i]->recordIndex).selectId[3] =
            selectModeOf(fixture.lenses[i].selectionFlags);
    }
}

void MultiHeadRenderBatch::placeBeams(RenderObject &item, const BeamPlacing &placing)
{
    auto &fixture = static_cast<MultiTiltRenderObject &>(item);
    turnYoke(fixture.yokeRotation);
    for (uint32_t i = 0; i < heads.size(); i++) {
        placeHeadBeam(fixture, i, heads[i]->lenses, placing);
    }
}

void MultiHeadRenderBatch::addContent(ContentHash &content) const
{
    for (const auto &head : heads) {
        head->addContent(content);
    }
}

void MultiHeadRenderBatch::draw(const BatchDrawing &drawing)
{
    for (const auto &head : heads) {
        head->draw(drawing);
    }
    YokeRenderBatch::draw(drawing);
}

void MultiHeadRenderBatch::drawLenses(const LensDrawing &drawing)
{
    for (const auto &head : heads) {
        head->drawLenses(drawing);
    }
}
