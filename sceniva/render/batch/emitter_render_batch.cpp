/*
 * Runs the lens passes for lights that consist of emitters alone. Beam placing, content hash and
 * drawing all work on the one emitters list, in its order. Both outline passes and the filled pass
 * go through the helpers of LensPass, which set the matrix once per batch and the ids or colours
 * per emitter.
 */
#include "sceniva/render/batch/emitter_render_batch.h"

#include "sceniva/render/batch/lens_pass.h"
#include "sceniva/render/prepare/beam_placement.h"
#include "sceniva/scene/fixture/fixture_render_object.h"

static constexpr QVector3D EMITTER_COLOUR{0.2f, 0.2f, 0.2f};

EmitterRenderBatch::EmitterRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId)
    : RenderBatch(blocks, itemId, true)
{
    baseColour = EMITTER_COLOUR;
}

std::unique_ptr<RenderBatch> EmitterRenderBatch::clone() const
{
    return std::make_unique<EmitterRenderBatch>(*this);
}

void EmitterRenderBatch::placeBeams(RenderObject &item, const BeamPlacing &)
{
    placeEmitters(static_cast<const FixtureRenderObject &>(item), emitters);
}

void EmitterRenderBatch::addContent(ContentHash &content) const
{
    for (const EmitterEntry &emitter : emitters) {
        content.add(emitter.colour, emitter.stateFlags);
    }
}

void EmitterRenderBatch::drawSelectLenses(const LensDrawing &drawing)
{
    drawOutlineIds({drawing, recordIndex, model, UNIFORM_LENS_SELECT_MVP}, emitters);
}

void EmitterRenderBatch::drawSelectLensLines(const LensDrawing &drawing)
{
    drawOutlineModes({drawing, recordIndex, model, UNIFORM_LENS_WIRE_MVP}, emitters);
}

void EmitterRenderBatch::drawLenses(const LensDrawing &drawing)
{
    const LensPass pass(drawing, recordIndex, model, UNIFORM_LENS_MVP);
    // An emitter carries no image number, so one layer serves them all. The uniform keeps its
    // value over the draws.
    pass.setLayer(WHITE_LAYER);
    for (const EmitterEntry &emitter : emitters) {
        pass.drawFace(emitter);
    }
}
