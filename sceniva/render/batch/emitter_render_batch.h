/*
 * Declares a render batch whose lenses are a plain list of emitters, each with its own mesh range,
 * colour, selection state and id. The code that builds the batch fills the list, and the overrides
 * then walk it to hash or draw it.
 */
#pragma once

#include "sceniva/render/batch/render_batch.h"

struct EmitterEntry {
    MeshRange range;
    QVector3D colour;
    uint32_t stateFlags = 0; // RenderElement::selectionFlags
    uint32_t lensId = 0;     // from 1
};

// Lights without a housing that glow and send no beams.
class EmitterRenderBatch : public RenderBatch
{
public:
    std::vector<EmitterEntry> emitters;

    EmitterRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId);
    std::unique_ptr<RenderBatch> clone() const override;

    void placeBeams(RenderObject &item, const BeamPlacing &placing) override;
    void addContent(ContentHash &content) const override;
    void drawSelectLenses(const LensDrawing &drawing) override;
    void drawSelectLensLines(const LensDrawing &drawing) override;
    void drawLenses(const LensDrawing &drawing) override;
};
