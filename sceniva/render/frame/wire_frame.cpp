// A frame of lines, for views from the top, the front and the side.
#include "sceniva/render/frame/room_renderer.h"

#include "sceniva/render/frame/shared_render_data.h"
#include "sceniva/render/textures/texture_store.h"

#include <QOpenGLFunctions_3_3_Core>

using Gl = QOpenGLFunctions_3_3_Core;

namespace Vis
{

// Two passes share the depth state set here: drawSelectIds fills the objects, then drawWires and
// drawBeamWires add lines on top of the depth it leaves. With an alternativeTarget of 0 the lines
// go to the output, which is taken and released around them. Returns false without counting a
// frame when beginFrame refuses or there is no vertex array.
bool RoomRenderer::renderWireframe(Gl *gl, SharedRenderDataGL3 &shared, uint32_t alternativeTarget)
{
    const Frame frame{gl, shared};
    if (!beginFrame(frame) || !vertexArray) {
        return false;
    }
    gl->glFlush();
    gl->glActiveTexture(GL_TEXTURE0);
    shared.textures().loadPendingTextures(gl); // the axes have textures
    gl->glBindVertexArray(vertexArray);
    uploadFrameData(frame);
    gl->glDisable(GL_BLEND);
    gl->glDisable(GL_CULL_FACE);
    gl->glEnable(GL_DEPTH_TEST);
    gl->glDepthMask(GL_TRUE);
    // Equal depth passes too, so lines that lie in the same place, such as an edge shared by two
    // faces, don't depend on which is drawn first.
    gl->glDepthFunc(GL_LEQUAL);
    drawSelectIds(frame);

    if (!alternativeTarget) {
        waitForView(frame);
        takeOutput(frame);
    }
    bindFramebuffer(frame, framebuffers[FBO_WIRE]);
    if (alternativeTarget) {
        // The wire framebuffer is only lent to the caller's texture. The attachment is put back
        // after the last line is drawn, while this framebuffer is still bound.
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, alternativeTarget, 0);
    }
    drawWires(frame);
    drawBeamWires(frame);
    if (alternativeTarget) {
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, outputTexture, 0);
    }
    bindFramebuffer(frame, 0);
    gl->glBindVertexArray(0);
    if (!alternativeTarget) {
        releaseOutput(frame);
    }
    shared.countFrame();
    return true;
}

// Objects are filled here, and pushed back a little, so that the lines on them stay visible and hidden ones
// don't.
void RoomRenderer::drawSelectIds(const Frame &frame)
{
    Gl *gl = frame.gl;
    const GLuint noIds[4] = {};
    const float farthest = 1;
    bindFramebuffer(frame, framebuffers[FBO_SELECT]);
    // The ids are unsigned integers, so the clear has to be the uiv form: a float clear leaves an
    // integer attachment undefined.
    gl->glClearBufferuiv(GL_COLOR, 0, noIds);
    gl->glClearBufferfv(GL_DEPTH, 0, &farthest);
    // The first number scales with the slope of a face and the second adds the smallest step that
    // the depth buffer can tell apart, so steep and flat faces alike fall behind their own edges.
    gl->glPolygonOffset(1, 1);
    gl->glEnable(GL_POLYGON_OFFSET_FILL);
    frame.shared.useProgram(gl, PROGRAM_OBJECT_SELECT);
    // A stopped worker breaks off between objects and batches only. The code after the loops still
    // runs, so the state and the output are handed back as after a whole frame.
    for (uint32_t i = 0; i < objectBlocks->count() && !frame.shared.isStopped(); i++) {
        bindObject(frame, i);
        drawBlockRange(frame, objectBlocks->block<ObjectBlock>(i).triangles, GL_TRIANGLES);
    }
    frame.shared.useProgram(gl, PROGRAM_LENS_SELECT);
    const LensDrawing drawing = lensDrawing(frame);
    for (const auto &batch : batches) {
        if (batch && !frame.shared.isStopped()) {
            batch->drawSelectLenses(drawing);
        }
    }
    gl->glDisable(GL_POLYGON_OFFSET_FILL);
}

// Clears the colour but not the depth, since the depth of the filled objects is what hides the
// lines behind them.
void RoomRenderer::drawWires(const Frame &frame)
{
    Gl *gl = frame.gl;
    const float black[4] = {0, 0, 0, 1};
    gl->glClearBufferfv(GL_COLOR, 0, black);
    frame.shared.useProgram(gl, PROGRAM_OBJECT_WIRE);
    for (uint32_t i = 0; i < objectBlocks->count() && !frame.shared.isStopped(); i++) {
        bindObject(frame, i);
        drawBlockRange(frame, objectBlocks->block<ObjectBlock>(i).edges, GL_LINES);
    }
    frame.shared.useProgram(gl, PROGRAM_LENS_WIRE);
    const LensDrawing drawing = lensDrawing(frame);
    for (const auto &batch : batches) {
        if (batch && !frame.shared.isStopped()) {
            batch->drawSelectLensLines(drawing);
        }
    }
    drawDatum(frame);
    drawGizmos(frame);
    gl->glBindBufferBase(GL_UNIFORM_BUFFER, BINDING_OBJECT, 0);
}

// Ends with blending on and with depth writes and the depth test off. renderWireframe sets all
// three again before the next ids are drawn.
void RoomRenderer::drawBeamWires(const Frame &frame)
{
    Gl *gl = frame.gl;
    gl->glDepthMask(GL_FALSE);
    gl->glEnable(GL_BLEND);
    // Colours count as already multiplied by their alpha: the source is added whole, and with an
    // alpha of 0.25 three quarters of what lies beneath remain.
    gl->glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    uploadStaticBeamData(frame);
    frame.shared.useProgram(gl, PROGRAM_BEAM_WIRE);
    const MeshRange &prism = meshStore.nonagonPrism;
    for (const auto &[item, records] : beams) {
        for (const BeamRecord &beam : records) {
            if (beam.visible && beam.drawBeam) {
                bindBeam(frame, beam);
                // The one prism in the store serves all beams; only its edges are drawn, and what
                // differs between beams comes from bindBeam.
                drawBlockRange(frame, {prism.edgeCount, 0, prism.edgeOffset}, GL_LINES);
            }
        }
    }
    gl->glDisable(GL_DEPTH_TEST); // what the user works with shows through objects
    if (renderData.focusLine.active) {
        frame.shared.useProgram(gl, PROGRAM_WIRE_LINE);
        drawFocusLineWire(gl, focusLineSetup(frame), renderData.focusLine);
    }
    if (renderData.calibrationRectangle.active) {
        frame.shared.useProgram(gl, PROGRAM_WIRE_LINE);
        drawCalibrationRectangleWire(gl, focusLineSetup(frame), renderData.calibrationRectangle);
    }
    gl->glEnable(GL_DEPTH_TEST);
    frame.shared.useProgram(gl, PROGRAM_TRACKER_ZONE);
    drawTrackerZones(frame);
    gl->glDisable(GL_DEPTH_TEST);
}

} // namespace Vis
