// Beams in the haze, and the light that they throw on surfaces. Both add up in their targets; what is in
// front of a beam is found in the surface positions.
#include "sceniva/render/frame/room_renderer.h"

#include "sceniva/render/cross_section.h"
#include "sceniva/render/frame/gl_textures.h"
#include "sceniva/render/frame/shared_render_data.h"
#include "sceniva/render/gl_turn.h"

#include <QOpenGLFunctions_3_3_Core>

using Gl = QOpenGLFunctions_3_3_Core;

namespace Vis
{

namespace
{

void setViewport(Gl *gl, QSize size)
{
    gl->glViewport(0, 0, size.width(), size.height());
}

} // namespace

void RoomRenderer::drawBeams(const Frame &frame)
{
    Gl *gl = frame.gl;
    SharedRenderDataGL3 &shared = frame.shared;
    uploadStaticBeamData(frame);
    bindTextureUnit(gl, 2, GL_TEXTURE_2D, shared.texture(FRAME_POSITIONS));
    bindTextureUnit(gl, 5, GL_TEXTURE_3D, shared.texture(FRAME_NOISE));
    bindFramebuffer(frame, framebuffers[FBO_BEAM]);
    const float nothing[4] = {};
    gl->glClearBufferfv(GL_COLOR, 0, nothing);

    const CrossSectionSetup setup{
        shared,
        shared.textures(),
        framebuffers[FBO_CROSS_SECTION],
        {shared.texture(FRAME_CROSS_SECTION_A), shared.texture(FRAME_CROSS_SECTION_B)},
        shared.buffer(BUFFER_BEAM),
        beamBlocks->recordStride,
        shared.buffer(BUFFER_CROSS_SECTION),
        crossSections->recordStride,
        meshStore.disc,
        meshStore.quad};
    gl->glDisable(GL_DEPTH_TEST);
    const bool shadows = !(renderData.renderOptions & NoShadows);
    if (shadows) {
        shadowCasters.collect(*objectBlocks, meshStore, renderData.renderOptions & FixturesCastShadows);
    }
    // Fixtures of one kind mostly show the same, and come one after the other.
    const BeamRecord *painted = nullptr;
    uint32_t crossSection = 0;
    for (const auto &[item, records] : beams) {
        for (const BeamRecord &beam : records) {
            if (shared.isStopped()) {
                return;
            }
            if (!beam.visible || !(beam.drawBeam || lightsSurfaces(beam))) {
                continue;
            }
            if (!painted || !sameCrossSection(*painted, beam, *beamBlocks, *crossSections)) {
                crossSection = renderCrossSection(gl, setup, beam);
                painted = &beam;
            }
            if (shadows) {
                drawBeamWithShadows(frame, beam, crossSection);
            } else {
                drawBeam(frame, beam, crossSection);
            }
        }
    }
    setViewport(gl, renderData.viewSize);
    gl->glCullFace(GL_BACK);
    gl->glDisable(GL_BLEND);
    gl->glDisable(GL_CULL_FACE);
}

bool RoomRenderer::lightsSurfaces(const BeamRecord &beam) const
{
    return beam.drawProjection && (beam.drawBeam || !(renderData.renderOptions & HideProjIfNoBeam));
}

void RoomRenderer::drawBeam(const Frame &frame, const BeamRecord &beam, uint32_t crossSection)
{
    Gl *gl = frame.gl;
    bindTextureUnit(gl, 0, GL_TEXTURE_2D, crossSection);
    bindBeam(frame, beam);
    if (beam.drawBeam) {
        setViewport(gl, frame.shared.beamTextureSize());
        frame.shared.useProgram(gl, PROGRAM_BEAM);
        bindFramebuffer(frame, framebuffers[FBO_BEAM]);
        gl->glBlendFunc(GL_ONE, GL_ONE);
        drawBeamMesh(frame);
    }
    if (lightsSurfaces(beam)) {
        setViewport(gl, renderData.viewSize);
        frame.shared.useProgram(gl, PROGRAM_PROJECTION);
        bindFramebuffer(frame, framebuffers[FBO_PROJECTION]);
        gl->glBlendFunc(GL_SRC_ALPHA, GL_ONE);
        drawBeamMesh(frame);
    }
}

void RoomRenderer::drawBeamWithShadows(const Frame &frame, const BeamRecord &beam, uint32_t crossSection)
{
    Gl *gl = frame.gl;
    drawShadowMap(frame, beam);
    bindTextureUnit(gl, 0, GL_TEXTURE_2D, crossSection);
    bindTextureUnit(gl, 1, GL_TEXTURE_2D, frame.shared.texture(FRAME_SHADOW_MAP));
    bindBeam(frame, beam);
    gl->glBlendFunc(GL_ONE, GL_ONE);
    if (lightsSurfaces(beam)) {
        setViewport(gl, renderData.viewSize);
        frame.shared.useProgram(gl, renderData.renderOptions & NoSmoothShadows
                                        ? PROGRAM_PROJECTION_SHADOWS
                                        : PROGRAM_PROJECTION_SMOOTH_SHADOWS);
        bindFramebuffer(frame, framebuffers[FBO_PROJECTION]);
        drawBeamMesh(frame);
    }
    if (beam.drawBeam) {
        setViewport(gl, frame.shared.beamTextureSize());
        frame.shared.useProgram(gl, PROGRAM_BEAM_SHADOWS);
        bindFramebuffer(frame, framebuffers[FBO_BEAM]);
        drawBeamMesh(frame);
    }
}

// What the lamp sees. Front faces are culled: it holds the far sides of things, which then need no margin to
// keep their lit sides free of shadow.
void RoomRenderer::drawShadowMap(const Frame &frame, const BeamRecord &beam)
{
    Gl *gl = frame.gl;
    const float farthest = 1;
    gl->glEnable(GL_DEPTH_TEST);
    gl->glDepthMask(GL_TRUE);
    bindFramebuffer(frame, framebuffers[FBO_SHADOW]);
    gl->glClearBufferfv(GL_DEPTH, 0, &farthest);
    frame.shared.useProgram(gl, PROGRAM_SHADOW_MAP);
    setViewport(gl, frame.shared.shadowMapSize());
    gl->glUniformMatrix4fv(frame.shared.uniform(UNIFORM_SHADOW_MAP_VP), 1, GL_FALSE,
                           beam.lightVpMatrix.constData());
    for (const uint32_t block : shadowCasters.seenBy(beam.lightVpMatrix)) {
        bindObject(frame, block);
        drawBlockRange(frame, objectBlocks->block<ObjectBlock>(block).triangles, GL_TRIANGLES);
    }
    gl->glDepthMask(GL_FALSE);
    gl->glDisable(GL_DEPTH_TEST);
}

// Only its far side is filled: the camera may be inside. The window is painted by the same GPU, behind all
// that waits there: when the processor stands in for one, little may wait.
void RoomRenderer::drawBeamMesh(const Frame &frame) const
{
    if (!splitDrawsA) {
        drawMesh(frame, meshStore.nonagonPrismInward, GL_TRIANGLES);
        if (frame.shared.drawsOnProcessor) {
            frame.gl->glFinish();
            GlTurn::letOthersIn();
        }
        return;
    }
    for (const MeshRange &quarter : meshStore.nonagonPrismInwardQuarters) {
        drawMesh(frame, quarter, GL_TRIANGLES);
        if (frame.shared.drawsOnProcessor) {
            frame.gl->glFinish();
            GlTurn::letOthersIn();
        } else {
            frame.gl->glFlush();
        }
    }
}

} // namespace Vis
