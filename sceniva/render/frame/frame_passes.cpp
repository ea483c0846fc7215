// The steps that a frame with light and a frame of lines have in common.
#include "sceniva/render/frame/room_renderer.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/batch/media_server_previews.h"
#include "sceniva/render/frame/shared_render_data.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/scene/objects/room_objects.h"

#include <QOpenGLFunctions_3_3_Core>
#include <QElapsedTimer>
#include <QThread>

namespace Vis
{

namespace
{

// Scales the view's beamBrightness on its way into nearPlanePos: the default of 0.5 arrives there
// as 40 * 0.5 = 20.
constexpr float BEAM_BRIGHTNESS_FACTOR = 40;
constexpr float BEAM_SAMPLES = 12, HIGH_QUALITY_BEAM_SAMPLES = 24;

// With an index buffer bound, glDrawElements takes its pointer argument as a byte offset into that
// buffer.
const void *bufferOffset(uint64_t bytes)
{
    return reinterpret_cast<const void *>(bytes);
}

} // namespace

// False when there are no programs to draw with.
bool RoomRenderer::beginFrame(const Frame &frame)
{
    if (!frame.shared.complete()) {
        return false;
    }
    // Has to run before loadMeshes: while meshesLoaded is still false it sizes the targets even if
    // the view size hasn't changed. If loading fails, the flag stays false and both steps are
    // tried again with the next frame.
    applyViewSize(frame);
    if (!meshesLoaded) {
        loadMeshes(frame);
    }
    return true;
}

void RoomRenderer::applyViewSize(const Frame &frame)
{
    const QSize size = renderData.viewSize;
    if (vertexArray && (size != appliedViewSize || !meshesLoaded)) {
        appliedViewSize = size;
        waitForView(frame); // the view may still be painting the textures that are replaced here
        resizeTargets(frame, size);
    }
    // Outside the condition above, since a switch of beam quality or shadow smoothing leaves the
    // view size as it was.
    frame.shared.resize(frame.gl, size, renderData.renderOptions & HighQualityBeams,
                        renderData.renderOptions & NoSmoothShadows);
    frame.gl->glViewport(0, 0, size.width(), size.height());
}

// Sends all blocks before the passes start, which then only pick a record by its offset through
// bindObject and bindBeam. updateClipPlanes comes first because it fills the staticObject that is
// uploaded next.
void RoomRenderer::uploadFrameData(const Frame &frame)
{
    updateClipPlanes();
    frame.shared.uploadClipPlanes(frame.gl, staticObject);
    frame.shared.uploadObjectData(frame.gl, objectBlocks->bytes);
    frame.shared.uploadBeamData(frame.gl, beamBlocks->bytes);
    frame.shared.uploadCrossSectionData(frame.gl, crossSections->bytes);
    frame.gl->glBindBuffer(GL_UNIFORM_BUFFER, 0);
}

void RoomRenderer::uploadStaticBeamData(const Frame &frame)
{
    const QSize beamSize = frame.shared.beamTextureSize();
    const bool highQuality = renderData.renderOptions & HighQualityBeams;
    staticBeam.cameraPos = QVector4D(renderData.cameraPosition, frame.shared.noisePosition());
    staticBeam.vpMatrix = renderData.vpMatrix;
    staticBeam.beamVpMatrix = renderData.beamVpMatrix;
    staticBeam.viewRotMatrix = renderData.viewRotMatrix;
    staticBeam.nearPlanePos =
        QVector4D(renderData.nearPlanePoint, BEAM_BRIGHTNESS_FACTOR * renderData.beamBrightness);
    // x and y turn a pixel of the beam texture into a fraction of its size: at a width of 960,
    // pixel 480 gives 0.5. w is read back from the old value, so that what the constructor put
    // there survives the assignment.
    staticBeam.viewPortFactor = {1 / float(beamSize.width()), 1 / float(beamSize.height()),
                                 highQuality ? HIGH_QUALITY_BEAM_SAMPLES : BEAM_SAMPLES,
                                 staticBeam.viewPortFactor.w()};
    // This buffer is written with every frame, since the haze drifts.
    frame.gl->glBindBuffer(GL_UNIFORM_BUFFER, frame.shared.buffer(BUFFER_STATIC_BEAM));
    frame.gl->glBufferSubData(GL_UNIFORM_BUFFER, 0, sizeof staticBeam, &staticBeam);
    frame.gl->glBindBuffer(GL_UNIFORM_BUFFER, 0);
}

void RoomRenderer::bindFramebuffer(const Frame &frame, uint32_t name) const
{
    frame.gl->glBindFramebuffer(GL_FRAMEBUFFER, name);
}

// The stride has to be a multiple of the uniform buffer alignment, or GL refuses the offset. With
// a stride of 512 bytes, index 3 starts at byte 1536. The index isn't checked here; drawDepths and
// drawRoomBox keep it below count().
void RoomRenderer::bindObject(const Frame &frame, uint32_t index) const
{
    frame.gl->glBindBufferRange(GL_UNIFORM_BUFFER, BINDING_OBJECT, frame.shared.buffer(BUFFER_OBJECT),
                                GLintptr(index) * objectBlocks->recordStride, sizeof(ObjectBlock));
}

void RoomRenderer::bindBeam(const Frame &frame, const BeamRecord &beam) const
{
    frame.gl->glBindBufferRange(GL_UNIFORM_BUFFER, BINDING_BEAM, frame.shared.buffer(BUFFER_BEAM),
                                GLintptr(beam.beamBlock) * beamBlocks->recordStride, sizeof(BeamBlock));
}

// Needs the renderer's vertex array to be bound, which remembers the index buffer. indexOffset
// counts bytes: a mesh that starts at the 100th 32-bit index has an offset of 400.
void RoomRenderer::drawMesh(const Frame &frame, const MeshRange &mesh, uint32_t mode) const
{
    frame.gl->glDrawElements(mode, GLsizei(mesh.indexCount), GL_UNSIGNED_INT, bufferOffset(mesh.indexOffset));
}

void RoomRenderer::drawBlockRange(const Frame &frame, const BlockRange &range, uint32_t mode) const
{
    if (range.count) {
        frame.gl->glDrawElements(mode, GLsizei(range.count), GL_UNSIGNED_INT, bufferOffset(range.offset));
    }
}

// The matrix goes to the program in use, so the caller has to choose PROGRAM_TEXTURED_LINES first.
void RoomRenderer::drawAxes(const Frame &frame, const std::array<MeshRange, 3> &axes,
                            const QMatrix4x4 &mvpMatrix) const
{
    frame.gl->glUniformMatrix4fv(frame.shared.uniform(UNIFORM_TEXTURED_LINES_MVP), 1, GL_FALSE,
                                 mvpMatrix.constData());
    for (const MeshRange &axis : axes) {
        frame.gl->glBindTexture(GL_TEXTURE_2D, frame.shared.textures().texture(axis.textureId, frame.gl));
        drawMesh(frame, axis, GL_LINES);
    }
}

void RoomRenderer::drawDatum(const Frame &frame) const
{
    if (datum.isNull()) {
        return;
    }
    frame.shared.useProgram(frame.gl, PROGRAM_TEXTURED_LINES);
    frame.gl->glLineWidth(1);
    drawAxes(frame, meshStore.axisLines, renderData.vpMatrix);
}

void RoomRenderer::drawGizmos(const Frame &frame) const
{
    if (gizmos.empty()) {
        return;
    }
    frame.shared.useProgram(frame.gl, PROGRAM_TEXTURED_LINES);
    frame.gl->glLineWidth(1);
    for (const Gizmo &gizmo : gizmos) {
        drawAxes(frame, gizmo.stale ? meshStore.redCross : meshStore.greenCross, gizmo.mvpMatrix);
    }
}

const MeshRange *RoomRenderer::zoneMesh(const TrackerZoneShape &zone) const
{
    switch (zone.typeCode) {
    case FORM_SPHERE:
        return &meshStore.wireSphere;
    case FORM_CYLINDER:
        return &meshStore.wireCylinder;
    case FORM_BOX:
        return &meshStore.wireBox;
    default:
        return nullptr;
    }
}

// Draws with PROGRAM_TRACKER_ZONE.
void RoomRenderer::drawTrackerZones(const Frame &frame) const
{
    for (const TrackerZoneShape &zone : trackerZones) {
        const MeshRange *shape = zoneMesh(zone);
        if (!shape) {
            continue;
        }
        // Each call multiplies from the right, so a vertex meets them in reverse: scaled first,
        // then turned round z, x and y, then moved, then projected. Another order would swing the
        // zone about or skew it.
        QMatrix4x4 place = renderData.vpMatrix;
        place.translate(zone.position);
        place.rotate(zone.rotation.y(), 0, 1, 0);
        place.rotate(zone.rotation.x(), 1, 0, 0);
        place.rotate(zone.rotation.z(), 0, 0, 1);
        // Both copies keep the same centre and rotation. A size of 4 with an innerScale of 0.5
        // gives a shape scaled by 2 inside one scaled by 4.
        QMatrix4x4 inner = place, outer = place;
        inner.scale(zone.size * zone.innerScale);
        outer.scale(zone.size);
        frame.gl->glLineWidth(1);
        frame.gl->glUniformMatrix4fv(frame.shared.uniform(UNIFORM_TRACKER_ZONE_INNER), 1, GL_FALSE,
                                     inner.constData());
        frame.gl->glUniformMatrix4fv(frame.shared.uniform(UNIFORM_TRACKER_ZONE_OUTER), 1, GL_FALSE,
                                     outer.constData());
        drawMesh(frame, *shape, GL_LINES);
    }
}

FocusLineSetup RoomRenderer::focusLineSetup(const Frame &frame) const
{
    return {frame.shared,        frame.shared.textures(), meshStore,
            renderData.vpMatrix, renderData.viewSize,     frame.shared.focusLineOffset()};
}

BatchDrawing RoomRenderer::batchDrawing(const Frame &frame) const
{
    return {frame.gl, *objectBlocks, frame.shared.buffer(BUFFER_OBJECT), frame.shared.textures(),
            frame.shared.previews()};
}

LensDrawing RoomRenderer::lensDrawing(const Frame &frame) const
{
    return {frame.gl, *objectBlocks, frame.shared, renderData.vpMatrix};
}

// The view tells when it is about to show the output. It then has half a second to do so.
void RoomRenderer::waitForView(const Frame &frame)
{
    // elapsed() counts whole milliseconds, so a wait is reported from 400 on and given up at 500.
    // One that ends after 450 is logged although the view was done in time.
    constexpr int longest_ms = 499, reported_ms = 399;
    frame.gl->glFlush();
    const GlPause pause;
    QElapsedTimer timer;
    timer.start();
    while (presenting && timer.elapsed() <= longest_ms) {
        QThread::msleep(1);
    }
    if (timer.elapsed() > reported_ms) {
        host_log_file_error("waitForGUI() has waited for >400ms");
    }
}

// Lets the GPU draw into the output only after its last use.
bool RoomRenderer::takeOutput(const Frame &frame)
{
    // The exchange reads and empties the slot in one step, so each fence has a single owner, who
    // deletes it. A second caller finds null and gets false.
    const auto fence = static_cast<GLsync>(targetFence.exchange(nullptr));
    if (!fence) {
        return false;
    }
    frame.gl->glFlush();
    // This holds up the GPU's queue, not this thread. The fence may be deleted straight
    // afterwards, since GL keeps it until the wait is over.
    frame.gl->glWaitSync(fence, 0, GL_TIMEOUT_IGNORED);
    frame.gl->glDeleteSync(fence);
    return true;
}

void RoomRenderer::releaseOutput(const Frame &frame)
{
    // The fence follows the commands that wrote the output, so it has to be made after the last of
    // them. An older one that nobody took is deleted here, or it would leak.
    void *const older = targetFence.exchange(frame.gl->glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0));
    if (older) {
        frame.gl->glDeleteSync(static_cast<GLsync>(older));
    }
    // Without this flush the fence could stay in this context's queue, and another context waiting
    // for it might never go on.
    frame.gl->glFlush();
}

} // namespace Vis
