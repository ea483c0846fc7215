// Fixtures and lights without a housing: both show lenses, in three passes.
#include "sceniva/render/batch/render_batch.h"

#include "sceniva/render/prepare/beam_placement.h"
#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/scene/fixture/fixture_render_object.h"

#include <QOpenGLFunctions_3_3_Core>

namespace
{

constexpr QVector3D HOUSING_COLOUR{0.05f, 0.05f, 0.05f}, EMITTER_COLOUR{0.2f, 0.2f, 0.2f};
constexpr float WHITE_LAYER = 10; // of the lens textures

// The layer of the lens textures with the part of the image that a lens of several shows.
float lensLayer(uint32_t image)
{
    constexpr uint32_t FIRST_RING = 6, LAST_RING = 14, WHITE = 26;
    if (image == WHITE) {
        return WHITE_LAYER;
    }
    return image >= FIRST_RING && image <= LAST_RING ? float(image - FIRST_RING + 1) : 0;
}

// One of the three passes over the lenses of a batch.
struct LensPass {
    const LensDrawing &drawing;
    const ObjectBlock &block;

    LensPass(const LensDrawing &drawing, uint32_t record, const QMatrix4x4 &model, UniformSlot matrix)
        : drawing(drawing), block(drawing.blocks.block<ObjectBlock>(record))
    {
        const QMatrix4x4 place = drawing.vpMatrix * model;
        drawing.gl->glUniformMatrix4fv(uniform(matrix), 1, GL_FALSE, place.constData());
    }

    int uniform(UniformSlot slot) const { return drawing.programs.uniform(slot); }

    void setLayer(float layer) const { drawing.gl->glUniform1f(uniform(UNIFORM_LENS_GOBO), layer); }

    void setSelectId(UniformSlot slot, const auto &lens) const
    {
        drawing.gl->glUniform4ui(uniform(slot), block.selectId[0], block.selectId[1], lens.lensId,
                                 selectModeOf(lens.stateFlags));
    }

    void drawFace(const auto &lens) const
    {
        const QVector3D &colour = lens.colour;
        drawing.gl->glUniform4f(uniform(UNIFORM_LENS_COLOUR), colour.x(), colour.y(), colour.z(), 1);
        setSelectId(UNIFORM_LENS_SELECT_ID, lens);
        drawing.gl->glDrawElements(GL_TRIANGLES, GLsizei(lens.range.indexCount), GL_UNSIGNED_INT,
                                   reinterpret_cast<const void *>(lens.range.indexOffset));
    }

    void drawOutline(const auto &lens) const
    {
        drawing.gl->glDrawElements(GL_LINES, GLsizei(lens.range.edgeCount), GL_UNSIGNED_INT,
                                   reinterpret_cast<const void *>(lens.range.edgeOffset));
    }
};

void drawOutlineIds(const LensPass &pass, const auto &lenses)
{
    for (const auto &lens : lenses) {
        pass.setSelectId(UNIFORM_LENS_SELECT_SELECT_ID, lens);
        pass.drawOutline(lens);
    }
}

void drawOutlineModes(const LensPass &pass, const auto &lenses)
{
    for (const auto &lens : lenses) {
        pass.drawing.gl->glUniform1ui(pass.uniform(UNIFORM_LENS_WIRE_SELECT_ID),
                                      selectModeOf(lens.stateFlags));
        pass.drawOutline(lens);
    }
}

} // namespace

// ---- Fixtures --------------------------------------------------------------------------------------------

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
        lens.lensId = uint32_t(lenses.size()) + 1;
        lenses.push_back(lens);
    }
    lensRange = all;
    blocks.block<ObjectBlock>(recordIndex).lensTriangles = {all.indexCount, 0, all.indexOffset};
}

void FixtureRenderBatch::updateFrame(ObjectUniformBlock &blocks, const RenderObject &item)
{
    moveTo(static_cast<const FixtureRenderObject &>(item).lensMatrix);
    blocks.block<ObjectBlock>(recordIndex).selectId[3] = selectModeOf(item.selectionFlags());
}

void FixtureRenderBatch::placeBeams(RenderObject &item, const BeamPlacing &placing)
{
    placeFixtureBeams(static_cast<FixtureRenderObject &>(item), lenses, placing);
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
    pass.setLayer(0);
    for (const LensEntry &lens : lenses) {
        if (numberedLenses) {
            pass.setLayer(lensLayer(lens.lensKind));
        }
        pass.drawFace(lens);
    }
}

// ---- Emitters --------------------------------------------------------------------------------------------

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
    pass.setLayer(WHITE_LAYER);
    for (const EmitterEntry &emitter : emitters) {
        pass.drawFace(emitter);
    }
}
