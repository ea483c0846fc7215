/*
 * Sets up and takes down the GL objects that a renderer draws with, and fits its own textures to
 * the view. initialise creates them with a small size and attaches them to the framebuffers; a
 * later resize replaces the storage behind the same names, so the attachments hold. loadMeshes
 * comes afterwards, from beginFrame, because it records its buffers in the vertex array made by
 * initialise. shutdown has to run before the destructor, which can only log what is left.
 */
#include "sceniva/render/frame/room_renderer.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/frame/gl_textures.h"
#include "sceniva/render/frame/shared_render_data.h"

#include <QOpenGLFunctions_3_3_Core>
#include <algorithm>

using Gl = QOpenGLFunctions_3_3_Core;

namespace Vis
{

RoomRenderer::RoomRenderer() : staticBeam{}, staticObject{{0, 0, 1, 0}, {0, 1, 0, 0}}
{
    staticBeam.viewPortFactor.setW(999);
}

RoomRenderer::~RoomRenderer()
{
    // Deleting needs the GL functions and a current context, and the destructor has neither, so it
    // only reports.
    if (meshStore.vertexBuffer) {
        host_log_file_error("Room Renderer was not shut down properly (VBO)");
    }
    if (std::any_of(std::begin(framebuffers), std::end(framebuffers),
                    [](uint32_t name) { return name != 0; })) {
        host_log_file_error("Room Renderer was not shut down properly (FBOs)");
    }
}

void RoomRenderer::initialise(Gl *gl, SharedRenderDataGL3 &shared)
{
    GLint clipDistances = 0;
    gl->glGetIntegerv(GL_MAX_CLIP_DISTANCES, &clipDistances);
    for (int i = 0; i < clipDistances; i++) {
        gl->glDisable(GL_CLIP_DISTANCE0 + GLenum(i));
    }
    for (const GLenum feature : {GL_DITHER, GL_POLYGON_SMOOTH, GL_SCISSOR_TEST, GL_STENCIL_TEST,
                                 GL_MULTISAMPLE, GL_POLYGON_OFFSET_FILL}) {
        gl->glDisable(feature);
    }
    gl->glFrontFace(GL_CCW);
    gl->glCullFace(GL_BACK);
    gl->glBlendEquation(GL_FUNC_ADD);
    gl->glPolygonOffset(0, -1);
    gl->glDepthRange(0, 1);

    GLint alignment = 1;
    gl->glGetIntegerv(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT, &alignment);
    // A uniform block bound by range has to start at a multiple of the alignment: at 256, a block
    // of 300 bytes can be followed by the next at byte 512 at the earliest.
    objectBlocks.emplace(sizeof(ObjectBlock), size_t(alignment));
    beamBlocks.emplace(sizeof(BeamBlock), size_t(alignment));
    crossSections.emplace(sizeof(CrossSectionBlock), size_t(alignment));

    roomVersion = 0; // forces a rebuild: old batches have their blocks in the replaced arrays
    // An empty QSize is -1 by -1, which matches no real view, so the next frame sizes the targets.
    appliedViewSize = {};

    const Frame frame{gl, shared};
    // Vertex arrays and framebuffers aren't shared between contexts as textures are, so frames and
    // shutdown have to run in the same context as this.
    gl->glGenVertexArrays(1, &vertexArray);
    gl->glGenFramebuffers(FBO_COUNT, framebuffers);
    selectTexture = createTexture2D(gl, GL_NEAREST);
    outputTexture = createTexture2D(gl, GL_NEAREST);
    // Comes before attachTargets, whose check for completeness fails on textures without storage.
    resizeTargets(frame, {8, 8});
    attachTargets(frame);
    clearFirstOutputs(frame);
    initialised = true;
}

void RoomRenderer::attachTargets(const Frame &frame)
{
    const auto texture = [&frame](FrameTexture which) { return frame.shared.texture(which); };
    // One depth texture serves six framebuffers, so that depths written by one pass can be tested
    // by the next without a copy.
    const uint32_t depth = texture(FRAME_DEPTH), colours = texture(FRAME_OBJECT_COLOUR);
    attach(frame, FBO_BEAM, {texture(FRAME_BEAMS)}, 0);
    attach(frame, FBO_GLOW, {texture(FRAME_SELECT_GLOW)}, 0);
    attach(frame, FBO_DEPTH, {}, depth);
    // The place in the list becomes the number of the draw buffer. selectTexture is 0 here but 1
    // in FBO_LENS, so clears and shader outputs have to follow the order of their own framebuffer.
    attach(frame, FBO_OBJECT, {selectTexture, colours, texture(FRAME_NORMALS), texture(FRAME_POSITIONS)},
           depth);
    attach(frame, FBO_ROOM, {texture(FRAME_SCENE)}, depth);
    attach(frame, FBO_LENS, {texture(FRAME_LENSES), selectTexture, colours}, depth);
    attach(frame, FBO_SELECT, {selectTexture}, depth);
    attach(frame, FBO_SMOOTH, {texture(FRAME_SMOOTHED)}, 0);
    attach(frame, FBO_SHADOW, {}, texture(FRAME_SHADOW_MAP));
    attach(frame, FBO_OUTPUT, {outputTexture}, 0);
    attach(frame, FBO_WIRE, {outputTexture}, depth);
    attach(frame, FBO_CROSS_SECTION, {texture(FRAME_CROSS_SECTION_A), texture(FRAME_CROSS_SECTION_B)}, 0);
}

void RoomRenderer::attach(const Frame &frame, Framebuffer which, const std::vector<uint32_t> &colours,
                          uint32_t depth)
{
    Gl *gl = frame.gl;
    bindFramebuffer(frame, framebuffers[which]);
    std::vector<GLenum> drawBuffers;
    for (const uint32_t colour : colours) {
        const GLenum place = GL_COLOR_ATTACHMENT0 + GLenum(drawBuffers.size());
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, place, GL_TEXTURE_2D, colour, 0);
        drawBuffers.push_back(place);
    }
    if (depth) {
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth, 0);
    }
    // Both the draw and the read buffer point to colour attachment 0 by default. Where nothing is
    // attached there, GL 3.3 calls the framebuffer incomplete.
    if (drawBuffers.empty()) {
        gl->glDrawBuffer(GL_NONE);
    } else {
        gl->glDrawBuffers(GLsizei(drawBuffers.size()), drawBuffers.data());
    }
    gl->glReadBuffer(GL_NONE);
    if (const GLenum status = gl->glCheckFramebufferStatus(GL_FRAMEBUFFER);
        status != GL_FRAMEBUFFER_COMPLETE) {
        host_log_file_error("Room Renderer framebuffer %i is not complete: 0x%x", int(which), int(status));
    }
}

// A view may show the output before the first frame is done, which then waits for the fence.
void RoomRenderer::clearFirstOutputs(const Frame &frame)
{
    const float black[4] = {}, farthest = 1;
    // FBO_WIRE has to be the last: it is the only one of the three with depths, and the depth
    // clear after the loop acts on the framebuffer still bound.
    for (const Framebuffer which : {FBO_OUTPUT, FBO_CROSS_SECTION, FBO_WIRE}) {
        bindFramebuffer(frame, framebuffers[which]);
        frame.gl->glClearBufferfv(GL_COLOR, 0, black);
    }
    frame.gl->glClearBufferfv(GL_DEPTH, 0, &farthest);
    bindFramebuffer(frame, 0);
    // Leaves the first fence, without which the first takeOutput would return false.
    releaseOutput(frame);
}

void RoomRenderer::resizeTargets(const Frame &frame, QSize size)
{
    allocateTexture2D(frame.gl, selectTexture, {GL_RGBA16UI, GL_RGBA_INTEGER, GL_UNSIGNED_SHORT}, size);
    // The first frame may ask for the size that is already there. Allocating again would throw
    // away the picture that the view may be showing.
    if (size != outputSize) {
        outputSize = size;
        allocateTexture2D(frame.gl, outputTexture, {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE}, size);
    }
}

void RoomRenderer::loadMeshes(const Frame &frame)
{
    if (vertexArray) {
        // The vertex array records the index buffer and the vertex layout set while it is bound,
        // so it has to be bound before both.
        frame.gl->glBindVertexArray(vertexArray);
        meshStore.createBuffers(false);
        meshStore.upload();
        const bool vertices = meshStore.vertexBuffer && meshStore.vertexBuffer->bind();
        const bool indices = meshStore.indexBuffer && meshStore.indexBuffer->bind();
        if (!vertices) {
            host_log_file_error("Failed to bind Vertex Buffer Object");
        }
        if (!indices) {
            host_log_file_error("Failed to bind Vertex Index Buffer Object");
        }
        if (vertices && indices) {
            setVertexLayout(frame);
            meshesLoaded = true;
        }
        frame.gl->glBindVertexArray(0); // first: it would forget the index buffer
        if (vertices && indices) {
            meshStore.vertexBuffer->release();
            meshStore.indexBuffer->release();
        }
    }
}

void RoomRenderer::setVertexLayout(const Frame &frame)
{
    const struct {
        GLint floats;
        size_t offset;
    } attributes[] = {{3, offsetof(MeshVertex, position)},
                      {2, offsetof(MeshVertex, texCoord)},
                      {3, offsetof(MeshVertex, normal)}};
    // Locations count up in the order of the list: 0 position, 1 texCoord, 2 normal. The shaders'
    // inputs have to agree.
    GLuint location = 0;
    for (const auto &attribute : attributes) {
        frame.gl->glVertexAttribPointer(location, attribute.floats, GL_FLOAT, GL_FALSE, sizeof(MeshVertex),
                                        reinterpret_cast<const void *>(attribute.offset));
        frame.gl->glEnableVertexAttribArray(location++);
    }
}

// The clip planes lie a little behind the rear wall and below the floor.
void RoomRenderer::updateClipPlanes()
{
    // A plane (0, 0, 1, w) lies at z = -w. With a room depth of 10 and a datum of 0, w is 5 +
    // 0.11, so the plane is at -5.11 and the rear wall's inner face at -5.
    constexpr float BEHIND = 0.01f + ROOM_WALL_THICKNESS;
    staticObject.clipPlaneA = {0, 0, 1, 0.5f * roomSize.z() + datum.z() + BEHIND};
    staticObject.clipPlaneB = {0, 1, 0, datum.y() + BEHIND};
}

void RoomRenderer::shutdown(Gl *gl)
{
    for (uint32_t *texture : {&selectTexture, &outputTexture}) {
        if (*texture) {
            gl->glDeleteTextures(1, texture);
            *texture = 0;
        }
    }
    gl->glDeleteFramebuffers(FBO_COUNT, framebuffers);
    std::fill(std::begin(framebuffers), std::end(framebuffers), 0);
    if (vertexArray) {
        gl->glDeleteVertexArrays(1, &vertexArray);
        vertexArray = 0;
    }
    meshStore.destroyBuffers();
    // Taken out of the slot before it is deleted, so that no later takeOutput can find a dead
    // fence.
    if (void *fence = targetFence.exchange(nullptr)) {
        gl->glDeleteSync(static_cast<GLsync>(fence));
    }
    for (auto *blocks : {&objectBlocks, &beamBlocks, &crossSections}) {
        if (*blocks) {
            (*blocks)->bytes.clear();
        }
    }
    // The output texture is gone, so the next resizeTargets has to allocate even for the same
    // size.
    outputSize = {};
    initialised = false;
}

} // namespace Vis
