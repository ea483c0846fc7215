// Puts the parts of a frame with light together in the output texture.
#include "sceniva/render/frame/room_renderer.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/frame/gl_textures.h"
#include "sceniva/render/frame/shared_render_data.h"

#include <QOpenGLFunctions_3_3_Core>
#include <algorithm>
#include <cmath>

using Gl = QOpenGLFunctions_3_3_Core;

namespace Vis
{

// Puts the frame's parts together in the output texture. False while another thread has taken that texture.
bool RoomRenderer::composeOutput(const Frame &frame, uint32_t alternativeTarget)
{
    const uint32_t target = alternativeTarget ? alternativeTarget : framebuffers[FBO_OUTPUT];
    if (!alternativeTarget) {
        waitForView(frame);
        if (!takeOutput(frame)) {
            host_log_file_error("Renderer target sync not set");
            releaseOutput(frame); // sets the fence that the next frame needs
            return false;
        }
    }
    mergeLenses(frame, target);
    if (selectionGlow) {
        mergeSelection(frame, target);
    }
    mergeBeams(frame, target);
    bindFramebuffer(frame, 0);
    if (alternativeTarget) {
        frame.gl->glFlush();
    } else {
        releaseOutput(frame);
    }
    return true;
}

// The lit room with the lenses and their glow on top: the first to fill the whole target.
void RoomRenderer::mergeLenses(const Frame &frame, uint32_t target)
{
    constexpr int BLUR_ITERATIONS = 2;
    Gl *gl = frame.gl;
    SharedRenderDataGL3 &shared = frame.shared;
    const uint32_t glow = shared.blurReduced(gl, shared.texture(FRAME_LENSES), renderData.viewSize,
                                             meshStore.quad, BLUR_ITERATIONS);
    uint32_t scene = shared.texture(FRAME_SCENE);
    if (!(renderData.renderOptions & NoBlurEdges)) {
        bindFramebuffer(frame, framebuffers[FBO_SMOOTH]);
        shared.useProgram(gl, PROGRAM_SMOOTH_EDGES);
        bindTextureUnit(gl, 0, GL_TEXTURE_2D, scene);
        drawMesh(frame, meshStore.quad, GL_TRIANGLE_STRIP);
        scene = shared.texture(FRAME_SMOOTHED);
    }
    bindFramebuffer(frame, target);
    shared.useProgram(gl, PROGRAM_LENS_MERGE);
    bindTextureUnit(gl, 2, GL_TEXTURE_2D, scene);
    bindTextureUnit(gl, 1, GL_TEXTURE_2D, shared.texture(FRAME_LENSES));
    bindTextureUnit(gl, 0, GL_TEXTURE_2D, glow);
    drawMesh(frame, meshStore.quad, GL_TRIANGLE_STRIP);
}

void RoomRenderer::mergeSelection(const Frame &frame, uint32_t target)
{
    constexpr int MOST_ITERATIONS = 9;
    Gl *gl = frame.gl;
    SharedRenderDataGL3 &shared = frame.shared;
    const QSize size = shared.reducedSize();
    gl->glViewport(0, 0, size.width(), size.height());
    bindFramebuffer(frame, framebuffers[FBO_GLOW]);
    shared.useProgram(gl, PROGRAM_SELECT_GLOW);
    bindTextureUnit(gl, 0, GL_TEXTURE_2D, selectTexture);
    drawMesh(frame, meshStore.quad, GL_TRIANGLE_STRIP);

    const uint32_t sharp = shared.texture(FRAME_SELECT_GLOW);
    // Rings round selected items look as wide on screens with smaller pixels: for n times as many pixels the
    // blur needs n * n passes.
    const float ratio = renderData.devicePixelRatio;
    const int iterations = std::clamp(int(std::lround(ratio * ratio)), 1, MOST_ITERATIONS);
    const uint32_t blurred = shared.blurReduced(gl, sharp, size, meshStore.quad, iterations);
    gl->glEnable(GL_BLEND);
    gl->glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    bindFramebuffer(frame, target);
    shared.useProgram(gl, PROGRAM_SELECT_MERGE);
    bindTextureUnit(gl, 1, GL_TEXTURE_2D, sharp);
    bindTextureUnit(gl, 0, GL_TEXTURE_2D, blurred);
    drawMesh(frame, meshStore.quad, GL_TRIANGLE_STRIP);
    gl->glDisable(GL_BLEND);
}

void RoomRenderer::mergeBeams(const Frame &frame, uint32_t target)
{
    Gl *gl = frame.gl;
    SharedRenderDataGL3 &shared = frame.shared;
    const uint32_t beams =
        shared.blurFullSize(gl, shared.texture(FRAME_BEAMS), shared.beamTextureSize(), meshStore.quad, 1);
    bindTextureUnit(gl, 0, GL_TEXTURE_2D, beams);
    gl->glEnable(GL_BLEND);
    gl->glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ZERO);
    bindFramebuffer(frame, target);
    shared.useProgram(gl, PROGRAM_BEAM_MERGE);
    drawMesh(frame, meshStore.quad, GL_TRIANGLE_STRIP);
    gl->glDisable(GL_BLEND);
    bindTextureUnit(gl, 5, GL_TEXTURE_3D, 0);
}

} // namespace Vis
