// A frame with light: lit objects, glowing lenses, beams in the haze and what they light.
#include "sceniva/render/frame/room_renderer.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/batch/media_server_previews.h"
#include "sceniva/render/frame/gl_textures.h"
#include "sceniva/render/frame/shared_render_data.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/render/textures/texture_store.h"

#include <QOpenGLFunctions_3_3_Core>

using Gl = QOpenGLFunctions_3_3_Core;

namespace Vis
{

namespace
{

const float NOTHING[4] = {};
// The far end of the depth range, so that the first surface at a pixel passes the test.
const float FARTHEST = 1;

void setObjectState(Gl *gl)
{
    gl->glBlendFunc(GL_SRC_ALPHA, GL_ONE);
    gl->glDisable(GL_BLEND);
    gl->glEnable(GL_CULL_FACE);
    gl->glCullFace(GL_BACK);
    gl->glEnable(GL_DEPTH_TEST);
    // The mask applies to clears too: drawOverlayLines turns it off, and without this line
    // drawDepths couldn't clear the depths of the next frame.
    gl->glDepthMask(GL_TRUE);
    // drawObjects paints surfaces whose depths drawDepths has already written. GL_LESS would
    // reject them for being equal.
    gl->glDepthFunc(GL_LEQUAL);
}

// The next frame may draw into one of these textures, which mustn't be bound for reading then.
void unbindTextures(Gl *gl)
{
    // Counts down so that unit 0 is the active one at the end, as after bindTextureUnit.
    for (int unit = 10; unit >= 0; unit--) {
        gl->glActiveTexture(GL_TEXTURE0 + GLenum(unit));
        gl->glBindTexture(GL_TEXTURE_2D, 0);
    }
}

} // namespace

bool RoomRenderer::renderFrame(Gl *gl, SharedRenderDataGL3 &shared, uint32_t alternativeTarget)
{
    const Frame frame{gl, shared};
    // The test of vertexArray comes first because crossSections is empty until initialise has
    // filled it.
    if (vertexArray && crossSections->count() == 0) {
        host_log_file_error("Open beam image not set");
    }
    if (!beginFrame(frame)) {
        return false;
    }
    gl->glActiveTexture(GL_TEXTURE0);
    shared.textures().loadPendingTextures(gl);
    shared.previews().createRequested();
    shared.previews().refresh(gl);
    gl->glBindTexture(GL_TEXTURE_2D, 0);
    // Takes effect only once drawLenses enables GL_POLYGON_OFFSET_FILL: it then draws surfaces
    // nearer by the smallest step that the depth buffer can tell apart.
    gl->glPolygonOffset(0, -1);

    bool composed = false;
    if (vertexArray) {
        gl->glBindVertexArray(vertexArray);
        setObjectState(gl);
        uploadFrameData(frame);
        // The order matters: drawObjects relies on the depths, shadeRoom reads the colours and
        // normals that drawObjects wrote, and drawOverlayLines draws into the framebuffer that
        // drawLenses leaves bound.
        for (const auto pass :
             {&RoomRenderer::drawDepths, &RoomRenderer::drawObjects, &RoomRenderer::shadeRoom,
              &RoomRenderer::drawLenses, &RoomRenderer::drawOverlayLines, &RoomRenderer::drawBeams}) {
            (this->*pass)(frame);
            GlTurn::letOthersIn();
        }
        // A stop makes the passes skip objects, so such a frame is not composed and the caller
        // gets false.
        composed = !shared.isStopped() && composeOutput(frame, alternativeTarget);
        unbindTextures(gl);
        gl->glBindVertexArray(0);
    }
    shared.countFrame();
    return composed;
}

// The depths are drawn first, alone, so that no hidden surface is painted.
void RoomRenderer::drawDepths(const Frame &frame)
{
    Gl *gl = frame.gl;
    const float farAway[4] = {0, 0, -999, 0};
    const GLuint noIds[4] = {};
    bindFramebuffer(frame, framebuffers[FBO_OBJECT]);
    // FBO_OBJECT and FBO_DEPTH share one depth texture, so this clear also serves the pass below.
    gl->glClearBufferfv(GL_DEPTH, 0, &FARTHEST);
    // Buffer numbers follow the list in attachTargets: 0 is selectTexture, 1 the colours, 3 the
    // positions. selectTexture holds unsigned integers, which need this form of the clear.
    gl->glClearBufferuiv(GL_COLOR, 0, noIds);
    gl->glClearBufferfv(GL_COLOR, 1, NOTHING);
    gl->glClearBufferfv(GL_COLOR, 3, farAway);

    bindFramebuffer(frame, framebuffers[FBO_DEPTH]);
    frame.shared.useProgram(gl, PROGRAM_DEPTH);
    for (uint32_t i = 0; i < objectBlocks->count() && !frame.shared.isStopped(); i++) {
        const auto &block = objectBlocks->block<ObjectBlock>(i);
        bindObject(frame, i);
        drawBlockRange(frame, block.triangles, GL_TRIANGLES);
        drawBlockRange(frame, block.lensTriangles, GL_TRIANGLES);
    }
}

void RoomRenderer::drawObjects(const Frame &frame)
{
    frame.shared.useProgram(frame.gl, PROGRAM_OBJECT);
    bindFramebuffer(frame, framebuffers[FBO_OBJECT]);
    const BatchDrawing drawing = batchDrawing(frame);
    for (const auto &batch : batches) {
        if (batch && !frame.shared.isStopped()) {
            batch->draw(drawing);
        }
    }
    drawRoomBox(frame);
}

void RoomRenderer::drawRoomBox(const Frame &frame)
{
    // Before any block has been built count() is 0, so no index passes and bindObject isn't called
    // with one out of range.
    if (roomBox.indexCount && roomBoxBlock < objectBlocks->count()) {
        bindObject(frame, roomBoxBlock);
        frame.gl->glBindTexture(GL_TEXTURE_2D, frame.shared.textures().texture(roomBox.textureId, frame.gl));
        drawMesh(frame, roomBox, GL_TRIANGLES);
    }
    frame.gl->glBindBufferBase(GL_UNIFORM_BUFFER, BINDING_OBJECT, 0);
}

void RoomRenderer::shadeRoom(const Frame &frame)
{
    Gl *gl = frame.gl;
    bindTextureUnit(gl, 3, GL_TEXTURE_2D, frame.shared.texture(FRAME_OBJECT_COLOUR));
    bindTextureUnit(gl, 6, GL_TEXTURE_2D, frame.shared.texture(FRAME_NORMALS));
    // FBO_ROOM carries the depths of the objects, against which the quad mustn't be tested. While
    // the test is off GL writes no depths either, so they are intact when the datum and the gizmos
    // are drawn.
    gl->glDisable(GL_DEPTH_TEST);
    gl->glDisable(GL_CULL_FACE);
    bindFramebuffer(frame, framebuffers[FBO_ROOM]);
    frame.shared.useProgram(gl, PROGRAM_OBJECT_SHADING);
    gl->glUniform1f(frame.shared.uniform(UNIFORM_SHADING_INTENSITY), renderData.roomBrightness);
    drawMesh(frame, meshStore.quad, GL_TRIANGLE_STRIP);
    gl->glEnable(GL_DEPTH_TEST);

    drawDatum(frame);
    drawGizmos(frame);
}

void RoomRenderer::drawLenses(const Frame &frame)
{
    Gl *gl = frame.gl;
    gl->glEnable(GL_CULL_FACE);
    gl->glEnable(GL_BLEND);
    // The source colour counts as already multiplied by its alpha: 0.3 with alpha 0.5 over 0.4
    // gives 0.3 + 0.5 * 0.4 = 0.5. GL doesn't blend integer targets, so selectTexture takes its
    // values unchanged.
    gl->glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    gl->glEnable(GL_POLYGON_OFFSET_FILL); // in front of the housing
    bindFramebuffer(frame, framebuffers[FBO_LENS]);
    // Only the lens texture is cleared. The other two attachments still hold what drawObjects
    // wrote.
    gl->glClearBufferfv(GL_COLOR, 0, NOTHING);
    frame.shared.useProgram(gl, PROGRAM_LENS);
    bindTextureUnit(gl, 0, GL_TEXTURE_2D_ARRAY, frame.shared.lensTextures());
    const LensDrawing drawing = lensDrawing(frame);
    for (const auto &batch : batches) {
        if (batch && !frame.shared.isStopped()) {
            batch->drawLenses(drawing);
        }
    }
    gl->glDisable(GL_POLYGON_OFFSET_FILL);
    bindTextureUnit(gl, 0, GL_TEXTURE_2D_ARRAY, 0);
}

// Focus line, calibration rectangle and tracker zones lie over the room like lenses.
void RoomRenderer::drawOverlayLines(const Frame &frame)
{
    Gl *gl = frame.gl;
    gl->glDisable(GL_DEPTH_TEST);
    // Stays off to the end of this pass, so the tracker zones are hidden by nearer objects but
    // leave no depths of their own.
    gl->glDepthMask(GL_FALSE);
    const uint32_t depths = frame.shared.texture(FRAME_DEPTH);
    bindTextureUnit(gl, 4, GL_TEXTURE_2D, depths);
    // Focus line and calibration rectangle read the depths, which can't belong to their target meanwhile.
    const bool readsDepths = renderData.focusLine.active || renderData.calibrationRectangle.active;
    if (readsDepths) {
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, 0, 0);
    }
    if (renderData.focusLine.active) {
        frame.shared.useProgram(gl, PROGRAM_LINE);
        drawFocusLine(gl, focusLineSetup(frame), renderData.focusLine);
    }
    if (renderData.calibrationRectangle.active) {
        frame.shared.useProgram(gl, PROGRAM_LINE);
        drawCalibrationRectangle(gl, focusLineSetup(frame), renderData.calibrationRectangle);
    }
    if (readsDepths) {
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depths, 0);
    }
    // Tracker zones are tested against the depths, so the texture has to be attached again by now.
    gl->glEnable(GL_DEPTH_TEST);
    frame.shared.useProgram(gl, PROGRAM_TRACKER_ZONE);
    drawTrackerZones(frame);
}

} // namespace Vis
