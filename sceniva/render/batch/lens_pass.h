// Fixtures and lights without a housing both show lenses, in three passes.
#pragma once

#include "sceniva/render/batch/render_batch.h"
#include "sceniva/render/shaders/shader_programs.h"

#include <QOpenGLFunctions_3_3_Core>

constexpr float WHITE_LAYER = 10; // of the lens textures

// One of the three passes over the lenses of a batch.
struct LensPass {
    // Both members are references, so a pass must not outlive the drawing or the uniform blocks.
    // It is meant to live for one batch.
    const LensDrawing &drawing;
    const ObjectBlock &block;

    LensPass(const LensDrawing &drawing, uint32_t record, const QMatrix4x4 &model, UniformSlot matrix)
        : drawing(drawing), block(drawing.blocks.block<ObjectBlock>(record))
    {
        // Read from right to left: the model matrix is applied first, then view and projection.
        const QMatrix4x4 place = drawing.vpMatrix * model;
        // glUniform calls act on the program in use, so the program of this pass must be bound
        // before a LensPass is made.
        drawing.gl->glUniformMatrix4fv(uniform(matrix), 1, GL_FALSE, place.constData());
    }

    int uniform(UniformSlot slot) const { return drawing.programs.uniform(slot); }

    void setLayer(float layer) const { drawing.gl->glUniform1f(uniform(UNIFORM_LENS_GOBO), layer); }

    void setSelectId(UniformSlot slot, const auto &lens) const
    {
        // The first two parts come from the batch's record and are the same for all its lenses.
        // The lens adds its own id and selection mode.
        drawing.gl->glUniform4ui(uniform(slot), block.selectId[0], block.selectId[1], lens.lensId,
                                 selectModeOf(lens.stateFlags));
    }

    void drawFace(const auto &lens) const
    {
        const QVector3D &colour = lens.colour;
        drawing.gl->glUniform4f(uniform(UNIFORM_LENS_COLOUR), colour.x(), colour.y(), colour.z(), 1);
        setSelectId(UNIFORM_LENS_SELECT_ID, lens);
        // With an element buffer bound, OpenGL reads the last argument as a byte offset into it
        // and not as an address.
        drawing.gl->glDrawElements(GL_TRIANGLES, GLsizei(lens.range.indexCount), GL_UNSIGNED_INT,
                                   reinterpret_cast<const void *>(lens.range.indexOffset));
    }

    void drawOutline(const auto &lens) const
    {
        // edgeCount counts indices, two for each line.
        drawing.gl->glDrawElements(GL_LINES, GLsizei(lens.range.edgeCount), GL_UNSIGNED_INT,
                                   reinterpret_cast<const void *>(lens.range.edgeOffset));
    }
};

void drawOutlineIds(const LensPass &pass, const auto &lenses)
{
    for (const auto &lens : lenses) {
        // The id must be set before the draw, which uses the uniforms as they stand at that
        // moment.
        pass.setSelectId(UNIFORM_LENS_SELECT_SELECT_ID, lens);
        pass.drawOutline(lens);
    }
}

void drawOutlineModes(const LensPass &pass, const auto &lenses)
{
    for (const auto &lens : lenses) {
        // This pass needs no ids, only the selection mode of each lens.
        pass.drawing.gl->glUniform1ui(pass.uniform(UNIFORM_LENS_WIRE_SELECT_ID),
                                      selectModeOf(lens.stateFlags));
        pass.drawOutline(lens);
    }
}
