/*
 * Sets up, empties and copies a room, and holds its simpler slots. Emptying and copying start from
 * clearRoom, and a copy ends with finishBuild once its items and tables are in place. Two counters
 * tell others what changed: geometrySerial for dimensions and datum, version for what is drawn.
 * Model files are handled by a loader that answers later through signals.
 */
#include "sceniva/scene/room/room.h"

#include <QMutexLocker>

#include "engine/foundation/host/variants.h"
#include "engine/show/programmer/selection.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/models/model_loader.h"

namespace Vis
{

static const QVector3D DEFAULT_DIMENSIONS(28, 20, 20);

Room::Room()
{
    frameTimer.start();
    clearRoom();
    setDimensionsAndDatum(DEFAULT_DIMENSIONS, {});
    emit resetting();

    const QPointer<ModelLoader> loader = acquireModelLoader();
    // Queued, so a request returns at once, and the answer reaches setModelData through the event
    // loop of the room's thread. The item may be gone by then.
    connect(this, &Room::reqModelData, loader, &ModelLoader::requestModel, Qt::QueuedConnection);
    connect(loader, &ModelLoader::modelReceived, this, &Room::setModelData, Qt::QueuedConnection);
    connect(this, &Room::reqResetCache, loader, &ModelLoader::reset, Qt::QueuedConnection);
}

Room::~Room()
{
    releaseModelLoader();
    const QMutexLocker lock(&mutex);
    clearRoom();
}

void Room::clearRoom()
{
    // Dimensions and datum aren't touched here, so callers that want the defaults set them as
    // well.
    items.clear();
    itemsDirty = true;
    templates.clear();
    dmxCameras.clear();
    trackerZones.clear();
    groups.clear();
    cameraIds.clear();
    lightingLinks.clear();
    decoderSets.clear();
    elementsByChannel.clear();
    movingItems.clear();
    roomItemId = 0;
    built = false;
    changedSinceTick = true;
}

void Room::resetRoom(bool resetCache)
{
    if (resetCache)
        emit reqResetCache();
    clearRoom();
    setDimensionsAndDatum(DEFAULT_DIMENSIONS, {});
    emit resetting();
}

// The caller holds the lock of the room that is cloned.
void Room::cloneRoom(const Room &srcRoom, bool newShow)
{
    // The source must be another room, as clearRoom would empty it before the copying. The lock is
    // held while signals go out; slots called directly on this thread can take it again because
    // the mutex is recursive.
    const QMutexLocker lock(&mutex);
    clearRoom();
    dimensions = DEFAULT_DIMENSIONS;
    datum = {};
    emit resetting();
    for (const auto &[id, item] : srcRoom.items) {
        std::unique_ptr<RenderObject> copy = item->clone();
        ++copy->version;
        copy->placementChanged();
        items[id] = std::move(copy);
    }
    dmxCameras = srcRoom.dmxCameras;
    trackerZones = srcRoom.trackerZones;
    roomItemId = srcRoom.roomItemId;
    dimensions = srcRoom.dimensions;
    datum = srcRoom.datum;
    ++geometrySerial;
    decoderSets = srcRoom.decoderSets;
    lightingLinks = srcRoom.lightingLinks;
    cameraIds = srcRoom.cameraIds;
    groups = srcRoom.groups;
    finishBuild(newShow);
}

// ---- Slots -----------------------------------------------------------------------------------------------

void Room::setDimensionsAndDatum(QVector3D newDimensions, QVector3D newDatum)
{
    // Equal values send no signal. In a new room the dimensions differ from zero but the datum
    // doesn't, so geometrySerial goes from 1 to 2; a change of both adds 2.
    if (newDimensions != dimensions) {
        dimensions = newDimensions;
        emit dimensionsChanged(dimensions);
        ++geometrySerial;
    }
    if (newDatum != datum) {
        datum = newDatum;
        emit datumChanged(datum);
        ++geometrySerial;
    }
}

void Room::deselectAll()
{
    sel_deselect_all();
}

void Room::requestSnapShot(uint iconId, SnapshotOptions options)
{
    emit snapshotRequested(iconId, options);
}

void Room::snapshotComplete(uint iconId)
{
    vis_snapshot_ack(iconId);
}

void Room::selectTarget(uint itemId, uint elementId, bool selectFixture)
{
    RenderObject *item = findItem(itemId);
    // For a whole fixture, element 0 stands in: its state decides whether to select or deselect,
    // and a body then passes that on to its heads.
    RenderElement *element = item ? item->elementAt(selectFixture ? 0 : elementId) : nullptr;
    if (!element)
        return;
    const bool select = !element->isSelected();
    if (element->elementKind() == ELEMENT_BODY)
        element->selectHeads(select, true);
    else
        element->selectFirstHead(select, true);
}

GridError Room::createGridFromPlane(uint, QSize, QVector3D, QMatrix4x4)
{
    return GRID_NOTHING;
}

void Room::changed()
{
    const QMutexLocker lock(&mutex);
    ++version;
}

void Room::setModelData(uint itemID, std::shared_ptr<const ModelData> data)
{
    {
        // The inner block ends the lock before the signal, so that its slots don't run under it.
        // The signal also goes out when the item no longer exists.
        const QMutexLocker lock(&mutex);
        if (RenderObject *item = findItem(itemID)) {
            item->setModelData(std::move(data));
            ++version;
        }
    }
    emit objectModelDataReceived(int(itemID));
}

void Room::targetObject(uint itemID)
{
    emit objectTargeted(int(itemID));
}

void Room::setCalibrationRectangleId(uint id)
{
    calibrationRectangleItemId = id;
}

void Room::updateArdovaAction(bool ardovaAction)
{
    // Setting the same state again sends no signal, so a slot that sets it back can't start a
    // loop.
    if (ardovaAction == action)
        return;
    action = ardovaAction;
    emit ArdovaActionChanged(action);
}

} // namespace Vis
