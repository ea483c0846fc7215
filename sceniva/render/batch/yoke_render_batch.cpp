// What hangs in a yoke: one head, or several that tilt on their own.
#include "sceniva/render/batch/render_batch.h"

#include "sceniva/render/prepare/beam_placement.h"
#include "sceniva/scene/fixture/moving_head_render_object.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"

#include <algorithm>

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
    const bool moved = force || matrixDirty || extraDirty; // it follows the base
    RenderBatch::updateMatrices(blocks, force, view, viewProjection);
    if (moved) {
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
    bindRecord(drawing, extraRecordIndex);
    for (const MeshRange &mesh : extraRanges) {
        drawRange(drawing, mesh);
    }
}

// ---- One head --------------------------------------------------------------------------------------------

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
    turnYoke(static_cast<const MovingHeadRenderObject &>(item).yokeRotation);
    inner->placeBeams(item, placing);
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

// ---- Several heads ---------------------------------------------------------------------------------------

MultiHeadRenderBatch::MultiHeadRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId,
                                           std::vector<std::unique_ptr<FixtureRenderBatch>> heads)
    : YokeRenderBatch(blocks, itemId), heads(std::move(heads))
{
}

MultiHeadRenderBatch::MultiHeadRenderBatch(const MultiHeadRenderBatch &source) : YokeRenderBatch(source)
{
    for (const auto &head : source.heads) {
        heads.push_back(std::make_unique<FixtureRenderBatch>(*head));
    }
}

std::unique_ptr<RenderBatch> MultiHeadRenderBatch::clone() const
{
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
    const size_t count = std::min({heads.size(), fixture.tilts.size(), fixture.lenses.size()});
    for (size_t i = 0; i < count; i++) {
        heads[i]->moveTo(fixture.tilts[i].lensMatrix);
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
