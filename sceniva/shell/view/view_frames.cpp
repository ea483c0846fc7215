#include "sceniva/shell/view/view.h"

#include "engine/foundation/host/host.h"
#include "sceniva/scene/room/room.h"

#include <QOpenGLFunctions_3_3_Core>
#include <QWindow>
#include <utility>

namespace Vis
{

namespace
{

constexpr int SLOW_FRAMES = 15;
constexpr int QUICK_FRAME_MS = 40; // an engine tick
constexpr int FRAMEBUFFER_ATTEMPTS = 5;

CameraParams cameraOf(const DmxCameraState &state)
{
    CameraParams camera;
    camera.position = state.position;
    camera.pitch = state.angles.x();
    camera.yaw = state.angles.y();
    camera.roll = state.angles.z();
    camera.zoom = state.fieldOfView;
    camera.projection = state.mode ? PROJECTION_DMX_PERSPECTIVE : PROJECTION_DMX_ORTHOGRAPHIC;
    return camera;
}

} // namespace

// ---- Asking for a frame ----------------------------------------------------------------------------------

void View::startPreparingNextFrame()
{
    RoomRenderer &renderer = renderers[nextRenderer];
    if (!isVisible() || visibleRegion().isEmpty() || !room || preparing || !renderer.initialised) {
        return;
    }
    if (window()->isMinimized()) {            // which Qt counts as visible
        qRegisterMetaType<Qt::WindowState>(); // queued calls need their types registered
        connect(window()->windowHandle(), &QWindow::windowStateChanged, this, &View::startPreparingNextFrame,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
        return;
    }
    if (drawing.isValid() && (lastFrameWasSlow || drawing.hasExpired(QUICK_FRAME_MS))) {
        return; // its levels would be old by the time it is drawn
    }
    copyFrameParameters(followDmxCamera());
    preparing = true;
    // roomReset is cleared here, not once the frame is drawn: another show may set it before that, whose
    // images this frame lacks.
    emit prepareRenderGL3(&renderer, &frame, std::exchange(roomReset, false));
}

// A camera that DMX steers takes the view over.
View::Brightness View::followDmxCamera()
{
    DmxCameraState state;
    CameraParams item;
    {
        QMutexLocker lock(&room->mutex);
        if (const DmxCameraState *active = room->activeDmxCamera()) {
            state = *active;
        }
        item = dmxCameraView(*room);
    }
    if (state.active) {
        CameraParams camera = cameraOf(state);
        // A free camera starts where the whole room can be seen.
        if (state.mode == CAMERA_FREE && state.kind == CAMERA_GENERIC) {
            camera.position += fitCameraToRoom(frame).position;
        }
        showDmxCamera(camera);
        return {state.paramB, state.paramA};
    }
    if (item.zoom > 0) {
        showDmxCamera(item);
    } else if (shownProjection & PROJECTION_DMX_CAMERA) {
        emit DMXCameraDisabled();
    }
    return {beamBrightness, roomBrightness};
}

void View::showDmxCamera(const CameraParams &chosen)
{
    if (chosen == cameraParams) {
        return;
    }
    const auto projection = ProjectionType(chosen.projection);
    if (!(shownProjection & PROJECTION_DMX_CAMERA)) {
        emit DMXCameraEnabled(projection);
    }
    cameraParams = chosen;
    viewportChanged = true;
    shownProjection = projection;
}

void View::copyFrameParameters(const Brightness &brightness)
{
    updateViewSize(); // the window may have moved to a finer screen
    change(frame, [&] {
        frame.beamBrightness = brightness.beams;
        frame.roomBrightness = brightness.room;
        if (viewportChanged) {
            viewportChanged = false;
            frame.camera = cameraParams;
            frame.orthographic =
                shownProjection != PROJECTION_PERSPECTIVE && shownProjection != PROJECTION_DMX_PERSPECTIVE;
            frame.wireframeAlt = frame.orthographic;
            frame.recompute = true;
        }
    });
}

void View::resizeEvent(QResizeEvent *event)
{
    updateViewSize();
    viewportChanged = true;
    QOpenGLWidget::resizeEvent(event);
}

void View::showEvent(QShowEvent *event)
{
    startPreparingNextFrame();
    QOpenGLWidget::showEvent(event);
    QMetaObject::invokeMethod(this, &View::checkOpenGl, Qt::QueuedConnection);
}

// ---- Its way through the workers -------------------------------------------------------------------------

void View::renderBegun(uint rendererId)
{
    preparing = false;
    nextRenderer = 1 - rendererId;
    drawing.start();
}

void View::renderDone(uint rendererId)
{
    renderers[rendererId].presenting = true;
    renderers[1 - rendererId].presenting = false;
    lastRenderer = rendererId;
    lastFrameWasSlow = drawing.hasExpired(QUICK_FRAME_MS);
    drawing.invalidate();
    checkSlowGUIThread();
    update();
    askForFrame();
}

// The other renderer's picture stays, also on the screen, and this one takes the next frame too. That is
// asked for when the room is updated.
void View::renderSkipped(uint rendererId)
{
    constexpr int STROBE_STEP_MS = 10;
    preparing = false;
    checkSlowGUIThread();
    if (viewportChanged) { // meanwhile
        askForFrame();
    } else if (renderers[rendererId].strobes && !nextFrame.isActive()) {
        nextFrame.start(STROBE_STEP_MS);
    }
}

void View::askForFrame()
{
    nextFrame.start(0); // QTimer::singleShot would post a call, which overtakes the repaint
}

void View::setSlowGUIThread()
{
    slowFrames = SLOW_FRAMES;
    for (RoomRenderer &renderer : renderers) {
        renderer.splitDrawsA = true;
    }
}

void View::checkSlowGUIThread()
{
    if (slowFrames == 0 || --slowFrames > 0) {
        return;
    }
    for (RoomRenderer &renderer : renderers) {
        renderer.splitDrawsA = false;
    }
    emit resetReduceGPUQueue();
}

// ---- Showing it ------------------------------------------------------------------------------------------

void View::paintGL()
{
    auto *gl = context()->versionFunctions<QOpenGLFunctions_3_3_Core>();
    RoomRenderer &shown = renderers[lastRenderer];
    if (!shown.presenting) {
        return; // nothing has been drawn yet
    }
    if (!gl || !gl->initializeOpenGLFunctions()) {
        host_log_file_error("Failed to initialise OpenGL functions");
        return;
    }
    if (const auto drawn = static_cast<GLsync>(shown.targetFence.exchange(nullptr))) {
        gl->glFlush();
        gl->glWaitSync(drawn, 0, GL_TIMEOUT_IGNORED);
        gl->glDeleteSync(drawn);
    }
    if (!attachForCopy(gl, shown)) {
        return;
    }
    const QSize from = shown.outputSize, to = size() * devicePixelRatioF();
    gl->glBlitFramebuffer(0, 0, from.width(), from.height(), 0, 0, to.width(), to.height(),
                          GL_COLOR_BUFFER_BIT, GL_LINEAR);
    gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, defaultFramebufferObject());
    // The renderer waits for this fence before it draws another frame into the texture that is read here.
    void *const older = shown.targetFence.exchange(gl->glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0));
    if (older) {
        gl->glDeleteSync(static_cast<GLsync>(older));
    }
    gl->glFlush();
}

// False when the renderer has no output, or there is no framebuffer to read it with.
bool View::attachForCopy(QOpenGLFunctions_3_3_Core *gl, const RoomRenderer &shown)
{
    if (!shown.outputTexture) {
        return false;
    }
    if (!blitFramebuffer) {
        gl->glGenFramebuffers(1, &blitFramebuffer);
        if (!blitFramebuffer) {
            if (framebufferAttempts < FRAMEBUFFER_ATTEMPTS) {
                host_log_file_error("Failed to create Framebuffer, attempt %u error %u.",
                                    unsigned(++framebufferAttempts), unsigned(gl->glGetError()));
            }
            return false;
        }
    }
    gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, blitFramebuffer);
    gl->glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, shown.outputTexture,
                               0);
    gl->glReadBuffer(GL_COLOR_ATTACHMENT0);
    return true;
}

// ---- Snapshots and clicks --------------------------------------------------------------------------------

void View::requestSnapshot(uint iconId, SnapshotOptions options)
{
    emit requestSnapshotGL3(std::make_shared<RoomRenderer>(), &snapshot, roomReset, {iconId, options});
}

void View::itemClicked(uint itemID, uint elementID)
{
    if (room && (mode == SelectMode::Fixtures || mode == SelectMode::Elements)) {
        room->selectTarget(itemID, elementID, mode == SelectMode::Fixtures);
    }
}

} // namespace Vis
