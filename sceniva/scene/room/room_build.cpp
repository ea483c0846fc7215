// Filling a room with the show's items.

#include "engine/foundation/host/host.h"
#include "sceniva/scene/objects/room_objects.h"
#include "sceniva/scene/room/room.h"

namespace Vis
{

// Fills the room's maps with what a show holds, then makes the result ready to be shown. Templates
// have to be stored before fixtures are added, since a fixture is a clone of its personality's
// template. Both items have to be in the map before they are attached to each other. finishBuild
// comes last: it indexes the elements by head number and announces the room.
void Room::dropItems()
{
    items.clear();
    itemsDirty = true;
}

// An item with the same id is replaced and destroyed, so pointers to it from findItem end here.
bool Room::addItem(std::unique_ptr<RenderObject> item)
{
    const uint32_t id = item->id;
    items[id] = std::move(item);
    itemsDirty = true;
    return true;
}

void Room::addObject(uint32_t id, const RoomObjectSpec &spec)
{
    itemsDirty = true;
    std::unique_ptr<RenderObject> object = createRoomObject(id, spec);
    if (!object)
        return;
    // Read now, because addItem takes the object and leaves the pointer here null.
    const QString model = object->renderKind() == RENDER_MODEL ? object->resourcePath() : QString();
    addItem(std::move(object));
    if (!model.isEmpty())
        emit reqModelData(id, model);
}

void Room::addCamera(uint32_t id, const RoomObjectSpec &spec)
{
    cameraIds.push_back(id);
    addObject(id, spec);
}

void Room::addFixture(uint32_t personalityId, const HeadItemSpec &spec)
{
    const auto found = templates.find(personalityId);
    if (found == templates.end()) {
        host_log_file_error("Could not find template for personality %i. Item:%i.", int(personalityId),
                            int(spec.id));
        return;
    }
    std::unique_ptr<RenderObject> fixture = found->second->clone();
    // addItem files the fixture under its own id, so the spec has to go in before that.
    fixture->update(spec);
    fixture->placementChanged();
    addItem(std::move(fixture));
}

void Room::setTrackerZone(uint32_t id, const RoomObjectSpec &spec)
{
    trackerZones.insert_or_assign(id, TrackerZoneShape(spec));
    itemsDirty = true;
}

void Room::setDmxCamera(uint32_t id, DmxCameraKind kind)
{
    DmxCameraState camera;
    camera.kind = kind;
    dmxCameras.insert_or_assign(id, camera);
    itemsDirty = true;
}

// The target is kept as an id and looked up in showDmx, so it may be added after this call. The
// head itself must be there already to lose its lens.
void Room::setLightingLink(uint32_t headItemId, uint32_t targetItemId)
{
    lightingLinks[headItemId] = targetItemId;
    if (RenderObject *head = findItem(headItemId))
        head->setLensEnabled(false);
}

void Room::storeTemplate(uint32_t personalityId, std::unique_ptr<FixtureRenderObject> fixture,
                         std::vector<DecoderSet> sets)
{
    itemsDirty = true;
    templates[personalityId] = std::move(fixture);
    decoderSets[personalityId] = std::move(sets);
}

void Room::attach(uint32_t parentId, uint32_t id)
{
    if (RenderObject *parent = findItem(parentId))
        parent->attachedIds.push_back(id);
    if (RenderObject *item = findItem(id))
        item->attachedTo = parentId;
}

// A parentId of 0 means that the item itself is the one that moves; see followMovingItems.
void Room::setMovingItem(uint32_t id, uint32_t parentId)
{
    movingItems[id] = parentId;
}

void Room::finishBuild(bool newShow)
{
    elementsByChannel.clear();
    for (const auto &[id, item] : items) {
        item->recomputeTransforms();
        // Only the first head number is a key, and 0 counts as none: an element with 12 and 13 is
        // found under 12.
        for (uint32_t i = 0; i < item->elementCount(); ++i)
            if (const RenderElement *element = item->elementAt(i))
                if (!element->headNumbers.empty() && element->headNumbers[0])
                    elementsByChannel.insert({element->headNumbers[0], {id, i}});
    }
    ++version;
    built = true;
    const bool announceShow = newShow || newShowPending;
    newShowPending = false;
    emit roomHasBeenCreated();
    emit thisRoomHasBeenChanged(*this, announceShow);
    if (announceShow)
        emit newShowFile();
}

} // namespace Vis
