// Beams in the haze, and the light that they throw on surfaces. Both add up in their targets; what is in
// front of a beam is found in the surface positions.
//
// To change the target costs more than to draw a beam, so beams are drawn in runs: first the shadow maps of
// many, then the light of some on surfaces, then the haze of the same ones.
#include "sceniva/render/frame/room_renderer.h"

#include "sceniva/render/cross_section.h"
#include "sceniva/render/frame/gl_textures.h"
#include "sceniva/render/frame/shared_render_data.h"
#include "sceniva/render/gl_turn.h"

#include <QOpenGLFunctions_3_3_Core>
#include <algorithm>
#include <utility>

using Gl = QOpenGLFunctions_3_3_Core;

namespace Vis
{

namespace
{

constexpr size_t LONGEST_RUN = 16; // beams drawn in a row, before other threads get their turn

// The program that lights surfaces, and its uniform for the beam's part of the shadow texture.
std::pair<ShaderProgram, UniformSlot> surfaceProgram(RenderOptions options, bool coarseShadows)
{
    if (options & NoShadows) {
        return {PROGRAM_PROJECTION, UNIFORM_SLOT_COUNT};
    }
    if (options & NoSmoothShadows) {
        return {PROGRAM_PROJECTION_SHADOWS, UNIFORM_PROJECTION_SHADOW_TILE};
    }
    return coarseShadows ? std::pair(PROGRAM_PROJECTION_COARSE_SHADOWS, UNIFORM_COARSE_SHADOW_TILE)
                         : std::pair(PROGRAM_PROJECTION_SMOOTH_SHADOWS, UNIFORM_SMOOTH_SHADOW_TILE);
}

// Sets the filter of the texture that is bound to the active unit.
void setFilter(Gl *gl, GLint filter)
{
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
}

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
    gl->glDisable(GL_DEPTH_TEST);

    paintedBeam = nullptr;
    std::vector<LitBeam> lit = litBeams();
    if (renderData.renderOptions & NoShadows) {
        drawRuns(frame, lit);
    } else {
        shadowCasters.collect(*objectBlocks, meshStore, renderData.renderOptions & FixturesCastShadows);
        for (std::span<LitBeam> rest = lit; !rest.empty() && !shared.isStopped();) {
            const size_t round = drawShadowMaps(frame, rest);
            bindTextureUnit(gl, 1, GL_TEXTURE_2D, shared.texture(FRAME_SHADOW_MAP));
            drawRuns(frame, rest.first(round));
            rest = rest.subspan(round);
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

std::vector<RoomRenderer::LitBeam> RoomRenderer::litBeams() const
{
    std::vector<LitBeam> lit;
    for (const auto &[item, records] : beams) {
        for (const BeamRecord &beam : records) {
            if (beam.visible && (beam.drawBeam || lightsSurfaces(beam))) {
                lit.push_back({&beam, {}});
            }
        }
    }
    return lit;
}

// ---- Shadows ---------------------------------------------------------------------------------------------

// Draws the shadow maps of as many beams as there is room for, and gives their number.
size_t RoomRenderer::drawShadowMaps(const Frame &frame, std::span<LitBeam> lit)
{
    Gl *gl = frame.gl;
    ShadowTiles &tiles = frame.shared.shadowTiles;
    tiles.beginRound();
    gl->glEnable(GL_SCISSOR_TEST);
    gl->glEnable(GL_DEPTH_TEST);
    gl->glDepthMask(GL_TRUE);
    gl->glCullFace(GL_FRONT);
    bindFramebuffer(frame, framebuffers[FBO_SHADOW]);
    frame.shared.useProgram(gl, PROGRAM_SHADOW_MAP);
    size_t done = 0, drawn = 0;
    for (; done < lit.size() && !frame.shared.isStopped(); done++) {
        const BeamRecord &beam = *lit[done].beam;
        const std::vector<uint32_t> &seen = shadowCasters.seenBy(beam.lightVpMatrix);
        const ShadowTiles::Tile *tile = tiles.take(shadowContent(beam, seen));
        if (!tile) {
            break;
        }
        lit[done].shadowTile = tiles.placeOf(*tile);
        if (!tile->isDrawn) {
            drawShadowMap(frame, beam, seen, *tile);
            if (++drawn % LONGEST_RUN == 0) {
                letOthersDraw(frame);
            }
        }
    }
    gl->glDepthMask(GL_FALSE);
    gl->glDisable(GL_DEPTH_TEST);
    gl->glDisable(GL_SCISSOR_TEST);
    return done;
}

size_t RoomRenderer::shadowContent(const BeamRecord &beam, const std::vector<uint32_t> &seen) const
{
    ContentHash content;
    // A rebuilt room and other options can change the meshes.
    content.add(roomVersion, renderData.renderOptions);
    content.addBytes(beam.lightVpMatrix.constData(), 16 * sizeof(float));
    for (const uint32_t index : seen) {
        const auto &block = objectBlocks->block<ObjectBlock>(index);
        content.add(block.modelMatrix, block.triangles.offset, block.triangles.count);
    }
    return content.sum;
}

// Draws what the lamp sees. Front faces are culled: the map holds the far sides of things, which then need no
// margin to keep their lit sides free of shadow.
void RoomRenderer::drawShadowMap(const Frame &frame, const BeamRecord &beam,
                                 const std::vector<uint32_t> &seen, const ShadowTiles::Tile &tile) const
{
    Gl *gl = frame.gl;
    const float farthest = 1;
    const int side = frame.shared.shadowTiles.side();
    gl->glViewport(tile.x, tile.y, side, side);
    gl->glScissor(tile.x, tile.y, side, side);
    gl->glClearBufferfv(GL_DEPTH, 0, &farthest);
    gl->glUniformMatrix4fv(frame.shared.uniform(UNIFORM_SHADOW_MAP_VP), 1, GL_FALSE,
                           beam.lightVpMatrix.constData());
    for (const uint32_t block : seen) {
        bindObject(frame, block);
        drawBlockRange(frame, objectBlocks->block<ObjectBlock>(block).triangles, GL_TRIANGLES);
    }
}

// ---- Light -----------------------------------------------------------------------------------------------

// Fixtures of one kind mostly show the same, and come one after the other: they share the cross-section.
void RoomRenderer::drawRuns(const Frame &frame, std::span<const LitBeam> lit)
{
    const size_t longest = splitDrawsA ? 1 : LONGEST_RUN;
    while (!lit.empty() && !frame.shared.isStopped()) {
        const BeamRecord &first = *lit.front().beam;
        const auto end =
            std::find_if(lit.begin(), lit.begin() + std::min(lit.size(), longest), [&](auto &next) {
                return !sameCrossSection(first, *next.beam, *beamBlocks, *crossSections);
            });
        const auto run = lit.first(std::max<size_t>(size_t(end - lit.begin()), 1));
        paintCrossSection(frame, first);
        drawLightOnSurfaces(frame, run);
        drawHaze(frame, run);
        letOthersDraw(frame);
        lit = lit.subspan(run.size());
    }
}

void RoomRenderer::paintCrossSection(const Frame &frame, const BeamRecord &beam)
{
    SharedRenderDataGL3 &shared = frame.shared;
    if (!paintedBeam || !sameCrossSection(*paintedBeam, beam, *beamBlocks, *crossSections)) {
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
        crossSection = renderCrossSection(frame.gl, setup, beam);
        paintedBeam = &beam;
    }
    bindTextureUnit(frame.gl, 0, GL_TEXTURE_2D, crossSection);
}

// The far side of a beam's mesh is filled, since the camera may be inside. What lies behind that isn't lit,
// and the depth test spares it.
void RoomRenderer::drawLightOnSurfaces(const Frame &frame, std::span<const LitBeam> run)
{
    Gl *gl = frame.gl;
    const auto [program, shadowTile] = surfaceProgram(renderData.renderOptions, frame.shared.coarseShadows());
    setViewport(gl, renderData.viewSize);
    frame.shared.useProgram(gl, program);
    bindFramebuffer(frame, framebuffers[FBO_ROOM]);
    gl->glBlendFunc(GL_ONE, GL_ONE);
    gl->glEnable(GL_DEPTH_TEST);
    gl->glEnable(GL_DEPTH_CLAMP); // the mesh may reach out of what the camera sees
    gl->glDepthFunc(GL_GEQUAL);
    for (const LitBeam &lit : run) {
        if (lightsSurfaces(*lit.beam) && !frame.shared.isStopped()) {
            drawBeamMesh(frame, lit, shadowTile);
        }
    }
    gl->glDepthFunc(GL_LEQUAL);
    gl->glDisable(GL_DEPTH_CLAMP);
    gl->glDisable(GL_DEPTH_TEST);
}

void RoomRenderer::drawHaze(const Frame &frame, std::span<const LitBeam> run)
{
    Gl *gl = frame.gl;
    setViewport(gl, frame.shared.beamTextureSize());
    frame.shared.useProgram(gl, renderData.renderOptions & NoShadows ? PROGRAM_BEAM : PROGRAM_BEAM_SHADOWS);
    bindFramebuffer(frame, framebuffers[FBO_BEAM]);
    gl->glBlendFunc(GL_ONE, GL_ONE);
    // Interpolating texels takes most of the haze's time when there is no GPU. Nobody misses that: the haze
    // is blurred later.
    const bool coarse = frame.shared.drawsOnProcessor;
    if (coarse) {
        setFilter(gl, GL_NEAREST);
    }
    for (const LitBeam &lit : run) {
        if (lit.beam->drawBeam && !frame.shared.isStopped()) {
            drawBeamMesh(frame, lit, UNIFORM_BEAM_SHADOW_TILE);
        }
    }
    if (coarse) {
        setFilter(gl, GL_LINEAR);
    }
}

void RoomRenderer::drawBeamMesh(const Frame &frame, const LitBeam &lit, UniformSlot shadowTile) const
{
    bindBeam(frame, *lit.beam);
    if (!(renderData.renderOptions & NoShadows)) {
        const QVector4D &tile = lit.shadowTile;
        frame.gl->glUniform4f(frame.shared.uniform(shadowTile), tile.x(), tile.y(), tile.z(), tile.w());
    }
    if (!splitDrawsA) {
        drawMesh(frame, meshStore.nonagonPrismInward, GL_TRIANGLES);
        return;
    }
    for (const MeshRange &quarter : meshStore.nonagonPrismInwardQuarters) {
        drawMesh(frame, quarter, GL_TRIANGLES);
        letOthersDraw(frame);
    }
}

// The window can be painted only after all drawing that was sent before. Without a GPU that drawing is slow,
// so it is finished here and other threads get a turn.
void RoomRenderer::letOthersDraw(const Frame &frame) const
{
    if (frame.shared.drawsOnProcessor) {
        frame.gl->glFinish();
        GlTurn::letOthersIn();
    } else if (splitDrawsA) {
        frame.gl->glFlush();
    }
}

} // namespace Vis
