/*
 * Steers the camera by values, by projection and by mouse. Steps change `orbit` within its limits,
 * then refreshCamera() turns it into the parameters of the next frame and asks for one, and
 * signals tell the controls which value was really kept. The setters in view.h turn a value into a
 * step, so they take the same path. While a DMX camera is shown, the mouse doesn't navigate.
 */
#include "sceniva/shell/view/view.h"

#include "sceniva/scene/room/room.h"

#include <QMouseEvent>
#include <QWheelEvent>
#include <cmath>

namespace Vis
{

namespace
{

constexpr float SMALLEST_STEP = 0.00001f;
constexpr float DEGREES_PER_PIXEL = 0.1f, STEP_PER_PIXEL = 0.03f;
// A usual wheel notch is 15 degrees, or 120 units: it moves the camera by 120 / 45 = 2.67 or
// changes the zoom by 120 / 450 = 0.27 degrees.
constexpr float STEP_PER_WHEEL = 1 / 45.0f, DEGREES_PER_WHEEL = 1 / 450.0f; // of 1/8 degree

// A setter that gets the value already held makes a step of 0, which ends here without a frame or
// a signal. So a control connected in both directions doesn't set itself off again.
bool tooSmall(float step)
{
    return std::fabs(step) < SMALLEST_STEP;
}

} // namespace

void View::refreshCamera()
{
    cameraParams = orbit.toCameraParams(shownProjection);
    cameraParams.position +=
        roomDatum; // it turns round the room's middle, and positions count from the datum
    viewportChanged = true;
    askForFrame();
}

QVector3D View::roomSize()
{
    // The size is copied under the lock, so callers can go on without holding it.
    QMutexLocker lock(&frameMutex);
    return frame.roomSize;
}

// ---- Steered by values -----------------------------------------------------------------------------------

void View::adjustAzimuth(float a)
{
    if (!tooSmall(a)) {
        orbit.turn(a);
        refreshCamera();
        // The value after wrapping is sent, not the one asked for: from 175 a step of 10 reports
        // -175.
        emit azimuthChanged(orbit.azimuth);
    }
}

void View::adjustElevation(float e)
{
    if (!tooSmall(e)) {
        orbit.raise(e);
        refreshCamera();
        emit elevationChanged(orbit.elevation);
    }
}

void View::adjustDistance(float d)
{
    if (!tooSmall(d)) {
        orbit.approach(d);
        refreshCamera();
        emit distanceChanged(orbit.distance);
    }
}

void View::adjustTarget(int axis, float by, CameraSignal changed)
{
    if (!tooSmall(by)) {
        orbit.shift(axis, by, roomSize());
        refreshCamera();
        emit(this->*changed)(orbit.target[axis]);
    }
}

void View::adjustZoom(float z)
{
    if (!tooSmall(z)) {
        orbit.widen(z);
        refreshCamera();
        emit zoomChanged(orbit.zoom);
    }
}

void View::setCameraParams(float x, float y, float z, float a, float e, float d, float zoom)
{
    // Values are turned into differences so that they pass through the limits of OrbitCamera.
    // Working on `orbit` directly, and not through the adjust methods, asks for one frame instead
    // of up to seven.
    const QVector3D target(x, y, z), size = roomSize();
    for (int axis = 0; axis < 3; axis++) {
        orbit.shift(axis, target[axis] - orbit.target[axis], size);
    }
    orbit.turn(a - orbit.azimuth);
    orbit.raise(e - orbit.elevation);
    orbit.approach(d - orbit.distance);
    orbit.widen(zoom - orbit.zoom);
    refreshCamera();
    signalCameraValues();
}

void View::signalCameraValues()
{
    emit azimuthChanged(orbit.azimuth);
    emit elevationChanged(orbit.elevation);
    emit distanceChanged(orbit.distance);
    emit targetXChanged(orbit.target.x());
    emit targetYChanged(orbit.target.y());
    emit targetZChanged(orbit.target.z());
    emit zoomChanged(orbit.zoom);
    emit projectionChanged(shownProjection, true);
}

// ---- Projections -----------------------------------------------------------------------------------------

OrbitCamera View::entryCamera(ProjectionType projection) const
{
    // Only the perspective and the free camera are remembered. The others start from their preset
    // each time, so changes made to them are lost on leaving.
    return projection == PROJECTION_PERSPECTIVE ? savedPerspective
           : projection == PROJECTION_FREE      ? savedFree
                                                : OrbitCamera::ofPreset(projection);
}

void View::setProjection(ProjectionType projection)
{
    if (projection == shownProjection) {
        return;
    }
    // The camera has to be saved before `orbit` is replaced below. `shownProjection` is changed
    // before refreshCamera(), which puts it into the parameters.
    if (shownProjection == PROJECTION_PERSPECTIVE) {
        savedPerspective = orbit;
    } else if (shownProjection == PROJECTION_FREE) {
        savedFree = orbit;
    }
    shownProjection = projection;
    // A DMX camera isn't steered from `orbit`, so that stays as it was. Coming from perspective,
    // it was saved above and is loaded again on the way back.
    if (!(projection & PROJECTION_DMX_CAMERA)) {
        orbit = entryCamera(projection);
        refreshCamera();
    }
    viewportChanged = true;
    signalCameraValues();
}

void View::resetCameraViews()
{
    {
        QMutexLocker lock(&frameMutex);
        savedPerspective.follow(fitCameraToRoom(frame));
    }
    savedFree.follow(CameraParams());
    savedFree.turn(-20);
    savedFree.raise(-20);
    // A view from the top, the front or the side stays one.
    const bool isPreset = shownProjection == PROJECTION_TOP || shownProjection == PROJECTION_FRONT ||
                          shownProjection == PROJECTION_SIDE;
    orbit = isPreset ? entryCamera(shownProjection) : savedPerspective;
    refreshCamera();
    signalCameraValues();
}

void View::cameraTargetItem(int itemID)
{
    if (!room) {
        return;
    }
    QVector3D place;
    {
        // The item may only be used under the room's lock, so its place is copied. The setters run
        // after the lock is released, as they take the frame's mutex and send signals.
        QMutexLocker lock(&room->mutex);
        const RenderObject *item = room->findItem(uint32_t(itemID));
        if (!item) {
            return;
        }
        // The target counts from the middle of the room and is negated. With no datum, an item at
        // height 3 in a room 4 high has y = 3 - 2 = 1, so the target's y becomes -1.
        place = item->position + room->datum - QVector3D(0, room->dimensions.y() / 2, 0);
    }
    setTargetX(-place.x());
    setTargetY(-place.y());
    setTargetZ(-place.z());
}

void View::setSelectMode(SelectMode selectMode)
{
    if (selectMode != mode) {
        mode = selectMode;
        emit selectModeChanged(mode);
    }
}

// ---- The mouse -------------------------------------------------------------------------------------------

void View::mousePressEvent(QMouseEvent *event)
{
    // Stored in every mode, since a drag measures its first step from here. The selection needs
    // device pixels: with a ratio of 2, (100, 50) is sent as (200, 100).
    lastMousePos = event->localPos().toPoint();
    if (mode == SelectMode::Fixtures || mode == SelectMode::Elements) {
        emit requestSelectItemAtPos(lastMousePos * devicePixelRatioF());
    }
    QOpenGLWidget::mousePressEvent(event);
}

bool View::canNavigate() const
{
    return mode == SelectMode::Navigate && !(shownProjection & PROJECTION_DMX_CAMERA);
}

// Leaves a view from the top, the front or the side: from there the user navigates freely.
void View::leavePreset()
{
    // Unlike setProjection(), this keeps `orbit`, so the user goes on from the angle on the screen
    // and doesn't jump to the saved free camera.
    if (shownProjection != PROJECTION_PERSPECTIVE && shownProjection != PROJECTION_FREE) {
        shownProjection = PROJECTION_FREE;
        refreshCamera();
        emit projectionChanged(PROJECTION_FREE, true);
    }
}

void View::mouseMoveEvent(QMouseEvent *event)
{
    // A move event names no single button, so the held ones are read; the left one wins if both
    // are down.
    const Qt::MouseButton button = event->buttons() & Qt::LeftButton    ? Qt::LeftButton
                                   : event->buttons() & Qt::RightButton ? Qt::RightButton
                                                                        : Qt::NoButton;
    if (!canNavigate()) {
        event->ignore();
    } else if (button != Qt::NoButton) {
        const QPoint pos = event->localPos().toPoint();
        leavePreset();
        // The step is the old position minus the new one: 10 pixels to the right give -10 and turn
        // the azimuth by -1 degree.
        drag(button, event->modifiers(), lastMousePos - pos);
        lastMousePos = pos;
    }
}

void View::drag(Qt::MouseButton button, Qt::KeyboardModifiers modifiers, QPoint by)
{
    // Modifiers are compared exactly, so a combination such as Ctrl+Shift does nothing. The
    // distance is reached in two ways: left button with Ctrl, or right button alone.
    const bool left = button == Qt::LeftButton;
    const float x = float(by.x()), y = float(by.y());
    if (left && modifiers == Qt::NoModifier) {
        adjustAzimuth(x * DEGREES_PER_PIXEL);
        adjustElevation(y * DEGREES_PER_PIXEL);
    } else if (left && modifiers == Qt::ShiftModifier) {
        // A shift across the picture can move the target along all three room axes, hence three
        // signals after a single refresh.
        orbit.pan(x * STEP_PER_PIXEL, y * STEP_PER_PIXEL, roomSize());
        refreshCamera();
        emit targetXChanged(orbit.target.x());
        emit targetYChanged(orbit.target.y());
        emit targetZChanged(orbit.target.z());
    } else if (modifiers == (left ? Qt::ControlModifier : Qt::NoModifier)) {
        adjustDistance(y * STEP_PER_PIXEL);
    } else if (!left && modifiers == Qt::ShiftModifier) {
        adjustZoom(y * STEP_PER_PIXEL);
    }
}

void View::wheelEvent(QWheelEvent *event)
{
    if (!canNavigate()) {
        event->ignore();
        return;
    }
    leavePreset();
    const float turned = float(event->angleDelta().y());
    if (event->modifiers() == Qt::NoModifier) {
        adjustDistance(turned * STEP_PER_WHEEL);
    } else if (event->modifiers() == Qt::ShiftModifier) {
        // The sign is reversed: a positive notch narrows the zoom by 0.27 degrees, down to the
        // limit of 1.
        adjustZoom(-turned * DEGREES_PER_WHEEL);
    } else {
        event->ignore();
    }
}

} // namespace Vis
