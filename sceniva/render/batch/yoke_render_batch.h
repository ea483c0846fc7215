/*
 * Gives a batch a second group of mesh ranges with a record index and transform of its own. The
 * constructors and the turn itself are protected, so creating, copying and turning are left to
 * derived classes.
 */
#pragma once

#include "sceniva/render/batch/render_batch.h"

// A base, on which a yoke turns by itself.
class YokeRenderBatch : public RenderBatch
{
public:
    std::vector<MeshRange> extraRanges; // the yoke
    uint32_t extraRecordIndex;
    QMatrix4x4 extraTransform;
    bool extraDirty = true;

    void setYoke(ObjectUniformBlock &blocks, const std::vector<MeshRange> &ranges, const MeshRange &all);

    void updateMatrices(ObjectUniformBlock &blocks, bool force, const QMatrix4x4 &view,
                        const QMatrix4x4 &viewProjection) override;
    void updateFrame(ObjectUniformBlock &blocks, const RenderObject &item) override;
    void draw(const BatchDrawing &drawing) override;

protected:
    YokeRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId);
    YokeRenderBatch(const YokeRenderBatch &source);

    void turnYoke(const QMatrix4x4 &turn);
};
