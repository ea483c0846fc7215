/*
 * Brings a renderer up to date with the room and a view's camera, one frame per request, and
 * answers each request with a signal. A frame first measures the scene, then updates the camera
 * and copies its data to the renderer, then rebuilds the batches if needed and updates the items,
 * and last the batch matrices. Serial numbers and versions carry the news of a change between
 * these steps, so the costly ones are skipped when nothing is new. Beside this, a timer checks how
 * long ago the GUI thread last reported.
 */
#include "sceniva/render/prepare/prepare_worker.h"

#include "engine/foundation/host/host.h"
#include "engine/show/settings/data_dir.h"
#include "sceniva/render/prepare/beam_area.h"
#include "sceniva/scene/room/room.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QFile>
#include <QMutexLocker>
#include <QRecursiveMutex>
#include <QTimerEvent>
#include <cstdlib>
#include <utility>

namespace Vis
{

namespace
{

constexpr int WATCHDOG_PERIOD = 20, LATE_GUI_TICK = 55; // milliseconds

bool differ(const QMatrix4x4 &a, const QMatrix4x4 &b)
{
    // Comparing single numbers makes NaN count as a difference.
    return !std::equal(a.constData(), a.constData() + 16, b.constData());
}

bool strobes(RenderObject &item)
{
    for (uint32_t i = 0; i < item.elementCount(); i++) {
        const RenderElement *element = item.elementAt(i);
        if (element && element->strobes()) {
            return true;
        }
    }
    return false;
}

} // namespace

PrepareWorker::PrepareWorker(MediaServerPreviews *mediaPreviews, TextureStore *textureStore, QObject *parent)
    : QObject(parent), mediaPreviews(mediaPreviews), textureStore(textureStore),
      lastGuiTick(QDateTime::currentMSecsSinceEpoch())
{
    // A missing or unreadable file leaves the default limit in place.
    readMaxBeamArea();
    timerId = startTimer(WATCHDOG_PERIOD, Qt::CoarseTimer);
}

// Reads the limit from the file "visarea", in pixels. A negative number also has the times logged.
void PrepareWorker::readMaxBeamArea()
{
    QFile file(datadir_file_path("visarea"));
    if (!file.open(QIODevice::ReadOnly)) {
        return;
    }
    bool ok = false;
    const int area = file.readAll().trimmed().toInt(&ok);
    // The smallest int has no positive counterpart, so std::abs below could not turn it round. As
    // an example, -5000000 sets a limit of 5000000 and switches the timing log on.
    if (!ok || area == INT32_MIN) {
        host_log_file_error("Failed to parse visarea file");
        return;
    }
    timeBudgetCheck = area < 0;
    maxBeamArea = std::abs(area);
    host_log_file_error("Set maximum beam area to %i", maxBeamArea);
}

void PrepareWorker::mainThreadTick()
{
    lastGuiTick = QDateTime::currentMSecsSinceEpoch();
}

void PrepareWorker::timerEvent(QTimerEvent *event)
{
    // Repeats with each run of the timer, about every 20 ms, until a tick arrives. Ticks up to 55
    // ms old count as on time.
    if (event->timerId() == timerId && QDateTime::currentMSecsSinceEpoch() - lastGuiTick > LATE_GUI_TICK) {
        emit requestSlowGUIThread();
    }
}

void PrepareWorker::prepareForRenderGL3(RoomRenderer *renderer, RenderData *renderData, bool hasRoomReset)
{
    if (renderer && renderData) {
        prepare(*renderer, *renderData);
    }
    // Sent even if nothing could be prepared, so that each request gets its answer.
    emit donePreparingForRenderGL3(renderer, hasRoomReset);
}

// Does the same as for a normal frame, but the shared pointer travels on with the signal and keeps
// the snapshot's renderer alive.
void PrepareWorker::prepareForSnapshotGL3(std::shared_ptr<RoomRenderer> renderer, RenderData *renderData,
                                          bool hasRoomReset, SnapshotData snapshotData)
{
    if (renderer && renderData) {
        prepare(*renderer, *renderData);
    }
    emit donePreparingForSnapshotGL3(renderer, hasRoomReset, snapshotData);
}

// Never holds two locks at once.
void PrepareWorker::prepare(RoomRenderer &renderer, RenderData &renderData)
{
    // Holding the shared pointer keeps the room alive until the frame is done, even if its owner
    // lets go meanwhile.
    const std::shared_ptr<Room> shown = room.lock();
    if (!shown || !renderer.initialised) {
        return;
    }
    // The order matters: copyRenderData compares against the serial that this step may raise, and
    // the steps under the room's lock read the data it copied.
    updateSceneBounds(*shown);
    const bool optionsChanged = copyRenderData(renderer, renderData);
    {
        // The room stays locked for both steps: a batch expects that the item with its id is still of the
        // kind that it was built for.
        QMutexLocker lock(&shown->mutex);
        if (shown->version != renderer.roomVersion || optionsChanged) {
            rebuildBatches(renderer, *shown);
        }
        // Has to come before updateItems, which hands the cross sections to every placeBeams call.
        renderer.resetCrossSections();
        updateItems(renderer, *shown);
    }
    renderer.updateBatchMatrices();
}

// Room::changedSinceTick can't tell whether something is elsewhere: it lasts for one tick at most, which may
// fall between two frames.
void PrepareWorker::updateSceneBounds(Room &shown)
{
    // The box is made anew each frame from the room and the corners of its items, so it can shrink
    // again when something moves back inside.
    QMutexLocker lock(&shown.mutex);
    const SceneBounds before = bounds;
    bounds = SceneBounds::ofRoom(shown.dimensions, shown.datum);
    for (const auto &[id, item] : shown.items) {
        for (const QVector3D &corner : item->worldCorners) {
            bounds.include(corner);
        }
    }
    // The exchange stands on the left so that it runs each time. Behind the ||, a change of the
    // box would skip it, and the same geometry would count as new once more in the next frame.
    if (std::exchange(seenGeometry, shown.geometrySerial) != shown.geometrySerial || bounds != before) {
        boundsSerial++;
    }
}

// True when the render options are new to the renderer.
bool PrepareWorker::copyRenderData(RoomRenderer &renderer, RenderData &renderData) const
{
    if (!renderData.mutex) {
        // The renderer then keeps the camera and options it had.
        host_log_file_error("withMutex() called with null mutex");
        return false;
    }
    QMutexLocker lock(renderData.mutex);
    // The serial is kept in the view's data because several views can pass through here, and each
    // must notice a new box for itself. Raising the generation is what makes the copy below
    // happen.
    if (renderData.boundsSerial != boundsSerial || renderData.recompute) {
        updateCamera(renderData, bounds);
        renderData.boundsSerial = boundsSerial;
        renderData.recompute = false;
        renderData.generation++;
    }
    // Compared before the copy, which would make both sides equal and hide the change.
    const bool optionsChanged = renderer.renderData.renderOptions != renderData.renderOptions;
    if (renderer.renderData.generation != renderData.generation) {
        // Saved first, as the copy overwrites the matrix that cameraChanged is measured against.
        const QMatrix4x4 before = renderer.renderData.vpMatrix;
        renderer.renderData = renderData;
        renderer.renderData.cameraChanged = differ(renderer.renderData.vpMatrix, before);
    }
    return optionsChanged;
}

// Runs under the room's mutex, so the version noted here belongs to exactly the items that get
// batches. Without noting it, each frame would build everything again.
void PrepareWorker::rebuildBatches(RoomRenderer &renderer, Room &shown) const
{
    renderer.clear();
    renderer.roomVersion = shown.version;
    renderer.roomSize = shown.dimensions;
    renderer.buildRoomGeometry();
    for (const auto &[id, item] : shown.items) {
        renderer.prepareItem(*item, *textureStore, *mediaPreviews);
    }
}

void PrepareWorker::updateItems(RoomRenderer &renderer, Room &shown) const
{
    renderer.datum = shown.datum;
    renderer.selectionGlow =
        shown.hasConsoleSelection && !(renderer.renderData.renderOptions & NoSelectionHighlight);
    shown.updateItems();

    renderer.gizmos.clear();
    for (const auto &mark : shown.trackedPositions) {
        if (mark.active) {
            // Moves the origin to the mark before projecting, so a gizmo's own geometry is placed
            // around the tracked position.
            QMatrix4x4 place = renderer.renderData.vpMatrix;
            place.translate(mark.position);
            renderer.gizmos.push_back({place, mark.name, mark.stale});
        }
    }
    renderer.trackerZones.clear();
    for (const auto &[id, zone] : shown.trackerZones) {
        renderer.trackerZones.push_back(zone);
    }

    renderer.strobes = false;
    for (const auto &[id, item] : shown.items) {
        // Asked before the check for a batch, so an item without one still counts. One strobing
        // item sets the flag for the whole frame.
        renderer.strobes |= strobes(*item);
        item->recomputeTransforms();
        // Batches are looked up by item id, so the list can be too short or have gaps. Such items
        // still get their transforms but have nothing to draw here.
        if (id >= renderer.batches.size() || !renderer.batches[id]) {
            continue;
        }
        RenderBatch &batch = *renderer.batches[id];
        batch.updateFrame(*renderer.objectBlocks, *item);
        batch.placeBeams(*item, {*renderer.beamBlocks, *renderer.crossSections, renderer.beams[id],
                                 renderer.renderData, renderer.datum});
    }
}

// The time is logged in whole milliseconds, so a check that takes 0.7 ms shows as 0.
bool PrepareWorker::isRenderTimeTooBig(const RoomRenderer &renderer) const
{
    QElapsedTimer timer;
    timer.start();
    const bool tooBig = beamsCoverTooMuch(renderer, maxBeamArea);
    if (timeBudgetCheck) {
        host_log_debug("Timed scope - isRenderTimeTooBig %lldms", static_cast<long long>(timer.elapsed()));
    }
    return tooBig;
}

} // namespace Vis
