// Questions about a room.

#include <algorithm>
#include <cmath>

#include "sceniva/scene/room/room.h"

namespace Vis
{

// Looks things up in the room's maps and leaves the maps themselves as they are. Single lookups
// give a pointer into a map, null for an unknown id, which holds only until that entry is replaced
// or removed. Nothing here takes the room's mutex, so callers that share the room between threads
// have to hold it. Answers that depend on where an item is recompute its transforms first.
template <typename Map> static auto *find_in(Map &map, uint32_t id)
{
    const auto found = map.find(id);
    return found == map.end() ? nullptr : &found->second;
}

RenderObject *Room::findItem(uint32_t id) const
{
    const auto *item = find_in(items, id);
    return item ? item->get() : nullptr;
}

const TrackerZoneShape *Room::findTrackerZone(uint32_t id) const
{
    return find_in(trackerZones, id);
}

DmxCameraState *Room::findDmxCamera(uint32_t id)
{
    return find_in(dmxCameras, id);
}

const DmxCameraState *Room::activeDmxCamera() const
{
    for (const auto &[id, camera] : dmxCameras)
        if (camera.active)
            return &camera;
    return nullptr;
}

std::vector<uint32_t> Room::itemIds() const
{
    std::vector<uint32_t> ids;
    for (const auto &[id, item] : items)
        ids.push_back(id);
    return ids;
}

std::vector<uint32_t> Room::rigIds() const
{
    std::vector<uint32_t> ids;
    for (const auto &[id, item] : items)
        if (item->typeCode() & OBJECT_CARRIES_ITEMS)
            ids.push_back(id);
    return ids;
}

// An object moved since the last frame still has its old corners, and without a 3D view there are no frames.
static bool stands_on_floor(RenderObject &item)
{
    item.recomputeTransforms();
    return item.isNearFloor();
}

std::vector<uint32_t> Room::rigIdsByFloor(bool flown) const
{
    std::vector<uint32_t> ids = rigIds();
    // Drops the items on the wrong side: with flown set, one that stands near the floor gives true
    // on both sides and goes. The ids come straight from the items, so findItem can't give null
    // here.
    std::erase_if(ids, [&](uint32_t id) { return stands_on_floor(*findItem(id)) == flown; });
    return ids;
}

// For a position of (1, 5, 0) and an origin of (1, 4, 0) this is (0, 1, 0). Without the item the
// caller's own value comes back.
QVector3D Room::itemOriginOffset(uint32_t id, const QVector3D &otherwise) const
{
    const RenderObject *item = findItem(id);
    return item ? item->position - item->origin : otherwise;
}

std::vector<uint32_t> Room::attachedItemIds(uint32_t parentId) const
{
    std::vector<uint32_t> ids;
    for (const auto &[id, item] : items)
        if (item->attachedTo == parentId)
            ids.push_back(id);
    return ids;
}

std::vector<uint32_t> Room::itemIdsByFloor(bool flown) const
{
    std::vector<uint32_t> ids;
    for (const auto &[id, item] : items) {
        if (stands_on_floor(*item) == flown)
            continue;
        ids.push_back(id);
        if (item->typeCode() & OBJECT_CARRIES_ITEMS) {
            // What hangs on a carrier goes with it, whatever its own height. Only direct
            // attachments count, not what is attached to those in turn.
            const std::vector<uint32_t> attached = attachedItemIds(id);
            ids.insert(ids.end(), attached.begin(), attached.end());
        }
    }
    return ids;
}

// Turns the offsets of each decoder set into channels: offsets 0, 1, 4 from channel 101 give 101,
// 102, 105. Without sets there is one list with just the first channel.
std::vector<std::vector<uint32_t>> Room::channelListsFor(uint32_t personalityId, uint32_t firstChannel) const
{
    const auto *sets = find_in(decoderSets, personalityId);
    if (!sets || sets->empty())
        return {{firstChannel}};
    std::vector<std::vector<uint32_t>> lists;
    for (const DecoderSet &set : *sets) {
        std::vector<uint32_t> &list = lists.emplace_back(set.channels);
        for (uint32_t &channel : list)
            channel += firstChannel;
    }
    return lists;
}

// The beam leaves the pivot, downwards at pan and tilt 0.
FloorHit Room::beamHitOnPlane(uint32_t head, float pan, float tilt, float height) const
{
    // Values outside 0 to 1 are held at the ends, the rest is rounded: 0.5 gives 32768.
    const auto word = [](float part) { return uint16_t(std::lround(std::clamp(part, 0.0f, 1.0f) * 65535)); };
    for (const auto &[id, item] : items) {
        if (!item->hasElements())
            continue;
        const std::vector<uint32_t> heads = item->elementHeadNumbers();
        if (std::find(heads.begin(), heads.end(), head) == heads.end())
            continue;
        item->recomputeTransforms();
        const PanTilt angles = item->panTiltDegrees(word(pan), word(tilt));
        // Each turn is multiplied on the right, so the beam is tilted first, then panned, then
        // turned with the item. Another order would pan about the wrong axis.
        QMatrix4x4 turn = item->orientation;
        turn.rotate(angles.pan, 0, 1, 0);
        turn.rotate(angles.tilt, 1, 0, 0);
        const QVector3D beam = turn.mapVector({0, -1, 0});
        // The cast holds only as long as hasElements is true for nothing but fixtures.
        const QVector3D pivot = static_cast<const FixtureRenderObject &>(*item).pivot;
        constexpr float level = 1e-6f;
        // A level beam doesn't cross the plane, and the division below would blow up.
        if (std::fabs(beam.y()) < level)
            return {};
        // Goes along the beam until the height is right. From a pivot at height 6 with beam (0.6,
        // -0.8, 0) to height 0 the factor is 7.5, so x grows by 4.5.
        const QVector3D point = pivot + beam * ((height - pivot.y()) / beam.y());
        return {true, point.x(), point.z()};
    }
    return {};
}

} // namespace Vis
