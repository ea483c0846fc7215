#pragma once

#include "sceniva/render/batch/render_batch.h"

struct LensEntry {
    MeshRange range;
    QVector3D colour;
    uint32_t lensKind = 0;   // the image it shows: a number of the texture store
    uint32_t stateFlags = 0; // RenderElement::selectionFlags
    uint32_t lensId = 0;     // from 1
};

// A fixture's housing with its lenses; also one head of several.
class FixtureRenderBatch : public RenderBatch
{
public:
    std::vector<LensEntry> lenses;
    bool numberedLenses = false; // each lens shows its own image
    MeshRange lensRange;         // all lenses

    FixtureRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId);
    std::unique_ptr<RenderBatch> clone() const override;
    void setLenses(ObjectUniformBlock &blocks, const std::vector<MeshRange> &ranges, const MeshRange &all);

    void updateFrame(ObjectUniformBlock &blocks, const RenderObject &item) override;
    void placeBeams(RenderObject &item, const BeamPlacing &placing) override;
    void addContent(ContentHash &content) const override;
    void drawSelectLenses(const LensDrawing &drawing) override;
    void drawSelectLensLines(const LensDrawing &drawing) override;
    void drawLenses(const LensDrawing &drawing) override;
};
