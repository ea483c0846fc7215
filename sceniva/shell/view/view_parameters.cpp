/*
 * Feeds the two parameter sets, one for frames and one for snapshots, from the room, the window
 * and the user's choices. Room sizes and render options go to both sets, the window size and the
 * lines over the room to the frame alone. Loading a room sets the sizes first, then the datum,
 * then the cameras.
 */
#include "sceniva/shell/view/view.h"

#include "sceniva/scene/room/room.h"

namespace Vis
{

namespace
{

// The product is cut, not rounded: a width of 101 at ratio 1.25 gives 126.
QSize devicePixels(QSize logical, float ratio)
{
    return {int(float(logical.width()) * ratio), int(float(logical.height()) * ratio)};
}

} // namespace

QString View::sourceName(Source source)
{
    switch (source) {
    case SOURCE_OUTPUT:
        return QObject::tr("Output");
    case SOURCE_BLIND_PROGRAMMER:
        return QObject::tr("Blind Programmer");
    case SOURCE_PLAYBACK:
        return QObject::tr("Playback");
    case SOURCE_NEXT_GO:
        return QObject::tr("Next GO");
    case SOURCE_PROGRAMMER_ONLY:
        return QObject::tr("Programmer Only");
    }
    return {};
}

void View::setSource(Source newSource)
{
    if (newSource != source) {
        source = newSource;
        emit sourceNameChanged(sourceName(source));
    }
}

void View::setRenderOptions(RenderOptions options)
{
    for (RenderData *data : {&frame, &snapshot}) {
        change(*data, [=] { data->renderOptions = options; });
    }
}

// ---- The room --------------------------------------------------------------------------------------------

void View::loadDimensions()
{
    if (!room) {
        return;
    }
    QVector3D size, datum;
    {
        // Only the copy is made under the room's mutex; it is released before the parameter sets
        // are changed and the cameras fitted.
        QMutexLocker lock(&room->mutex);
        size = room->dimensions;
        datum = room->datum;
    }
    for (RenderData *data : {&frame, &snapshot}) {
        change(*data, [=] {
            data->roomSize = size;
            data->roomSizeLength = size.length();
            data->recompute = true;
        });
    }
    // After the sizes, since the snapshot set that this fits a camera to must have them already.
    setRoomDatum(datum);

    constexpr float FARTHER_OUT = 53.130104f;
    // The limit is replaced only for a large room: a diagonal of 30000 gives about 565, while one
    // of 20000 gives about 376 and leaves maximumDistance as it is.
    if (const float distance = size.length() / FARTHER_OUT; distance > 500) {
        orbit.maximumDistance = distance;
    }
    // startPreparingNextFrame passes this on once and clears it; viewportChanged makes the next
    // frame take the camera again.
    roomReset = true;
    viewportChanged = true;
}

void View::setRoomDatum(QVector3D datum)
{
    roomDatum = datum;
    fitSnapshots();
    // A DMX camera that steers the view keeps its place; only the snapshots move with the datum
    // then.
    if (!(shownProjection & PROJECTION_DMX_CAMERA)) {
        refreshCamera();
    }
}

void View::fitSnapshots()
{
    change(snapshot, [this] {
        snapshot.camera = fitCameraToRoom(snapshot);
        snapshot.camera.position += roomDatum;
    });
}

// ---- Sizes -----------------------------------------------------------------------------------------------

void View::updateViewSize()
{
    const float ratio = float(devicePixelRatioF());
    QMutexLocker lock(&frameMutex);
    // copyFrameParameters calls this for each frame, so an unchanged size has to leave here, or
    // every frame would be recomputed.
    if (frame.logicalSize == size() && frame.devicePixelRatio == ratio) {
        return;
    }
    frame.logicalSize = size();
    frame.devicePixelRatio = ratio;
    frame.viewSize = devicePixels(size(), ratio);
    frame.recompute = true;
    frame.generation++;
}

void View::setUpSnapshots()
{
    change(snapshot, [this] {
        snapshot.logicalSize = snapshot.viewSize = {256, 256};
        snapshot.beamBrightness = 0.8f;
        snapshot.roomBrightness = 0;
        snapshot.recompute = true;
    });
    fitSnapshots();
}

// ---- Lines over the room ---------------------------------------------------------------------------------

void View::setFocusLineActive(bool active)
{
    if (active != frame.focusLine.active) {
        change(frame, [=, this] { frame.focusLine.active = active; });
    }
}

void View::setFocusLineData(QVector3D pos, float yRot, float zRot, float length, bool isLine)
{
    change(frame, [=, this] { frame.focusLine = {frame.focusLine.active, pos, yRot, zRot, length, isLine}; });
}

void View::setCalibrationRectangleActive(bool active)
{
    if (active != frame.calibrationRectangle.active) {
        change(frame, [=, this] { frame.calibrationRectangle.active = active; });
    }
}

void View::setCalibrationRectangleData(QVector3D pos, float xRot, float yRot, float zRot, float length,
                                       float width)
{
    change(frame, [=, this] {
        // A width or length of 0 keeps the former one: width 0 and length 4 on a rectangle 2 wide
        // and 3 long leave it 2 wide and 4 long. The struct takes width before length, the
        // parameters the other way round.
        const CalibrationRectangle before = frame.calibrationRectangle;
        frame.calibrationRectangle = {before.active,
                                      pos,
                                      xRot,
                                      yRot,
                                      zRot,
                                      width != 0 ? width : before.width,
                                      length != 0 ? length : before.length};
    });
}

} // namespace Vis
