/*
 * Draws a fixture's housing together with its lenses. setLenses fills the lens list from finished
 * mesh ranges, the per-frame calls bring in the position, selection mode and beams, and the three
 * lens passes then walk the list.
 */
#include "sceniva/render/batch/fixture_render_batch.h"

#include "sceniva/render/batch/lens_pass.h"
#include "sceniva/render/prepare/beam_placement.h"
#include "sceniva/scene/fixture/fixture_render_object.h"

static constexpr QVector3D HOUSING_COLOUR{0.05f, 0.05f, 0.05f};

// The layer of the lens textures with the part of the image that a lens of several shows.
static float lensLayer(uint32_t image)
{
    constexpr uint32_t FIRST_RING = 6, LAST_RING = 14, WHITE = 26;
    if (image == WHITE) {
        return WHITE_LAYER;
    }
    // Image 6 gives layer 1 and image 14 gives layer 9. A number outside this range, other than
    // 26, falls back to layer 0.
    return image >= FIRST_RING && image <= LAST_RING ? float(image - FIRST_RING + 1) : 0;
}

FixtureRenderBatch::FixtureRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId)
    : RenderBatch(blocks, itemId, true)
{
    baseColour = HOUSING_COLOUR;
}

std::unique_ptr<RenderBatch> FixtureRenderBatch::clone() const
{
    return std::make_unique<FixtureRenderBatch>(*this);
}

void FixtureRenderBatch::setLenses(ObjectUniformBlock &blocks, const std::vector<MeshRange> &ranges,
                                   const MeshRange &all)
{
    lenses.clear();
    for (const MeshRange &mesh : ranges) {
        LensEntry lens;
        lens.range = mesh;
        // The size is read before the entry is added, so the ids run 1, 2, 3 in the order of the
        // ranges.
        lens.lensId = uint32_t(lenses.size()) + 1;
        lenses.push_back(lens);
    }
    lensRange = all;
    blocks.block<ObjectBlock>(recordIndex).lensTriangles = {all.indexCount, 0, all.indexOffset};
}

void FixtureRenderBatch::updateFrame(ObjectUniformBlock &blocks, const RenderObject &item)
{
    moveTo(static_cast<const FixtureRenderObject &>(item).lensMatrix);
    // Only the fourth part changes here; the ids in the other parts stay as they are.
    blocks.block<ObjectBlock>(recordIndex).selectId[3] = selectModeOf(item.selectionFlags());
}

void FixtureRenderBatch::placeBeams(RenderObject &item, const BeamPlacing &placing)
{
    placeFixtureBeams(static_cast<FixtureRenderObject &>(item), lenses, placing);
}

void FixtureRenderBatch::addContent(ContentHash &content) const
{
    for (const LensEntry &lens : lenses) {
        content.add(lens.colour, lens.lensKind, lens.stateFlags);
    }
}

void FixtureRenderBatch::drawSelectLenses(const LensDrawing &drawing)
{
    drawOutlineIds({drawing, recordIndex, model, UNIFORM_LENS_SELECT_MVP}, lenses);
}

void FixtureRenderBatch::drawSelectLensLines(const LensDrawing &drawing)
{
    drawOutlineModes({drawing, recordIndex, model, UNIFORM_LENS_WIRE_MVP}, lenses);
}

void FixtureRenderBatch::drawLenses(const LensDrawing &drawing)
{
    const LensPass pass(drawing, recordIndex, model, UNIFORM_LENS_MVP);
    // Without numbered lenses this is the only layer set. Leaving it out would let the layer of
    // the batch drawn before show through.
    pass.setLayer(0);
    for (const LensEntry &lens : lenses) {
        if (numberedLenses) {
            pass.setLayer(lensLayer(lens.lensKind));
        }
        pass.drawFace(lens);
    }
}
