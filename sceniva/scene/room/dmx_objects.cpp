// Drives stage items from a channel buffer: fixtures, and heads that move, light or film something else.

#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/items/items.h"
#include "engine/show/settings/setup.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"

namespace
{

using Dmx = std::span<const uint8_t>; // from the head's first byte to the end of the buffer

// Channels count from 1; the coarse one comes first.
float word(Dmx dmx, size_t channel)
{
    return float(dmx[channel - 1] * 256 + dmx[channel]);
}

void pick_camera(Vis::Room &room, const Personality &personality, Dmx dmx)
{
    constexpr size_t channels = 3;
    if (dmx.size() < channels)
        return;
    const float range = personality.zoom_max - personality.zoom_min;
    // Dividing by 65535 lets the full value reach zoom_max exactly.
    room.setDmxCameraChannel(dmx[0], personality.zoom_min + range * word(dmx, 2) / 65535);
}

QVector3D vector_of(const float (&values)[3])
{
    return {values[0], values[1], values[2]};
}

PlacementOffset tracked_offset(const TrackedPosition &place)
{
    constexpr uint32_t has_rotation = 0x2;
    return {vector_of(place.position), place.flags & has_rotation ? vector_of(place.rotation) : QVector3D()};
}

// 64 metres and half a turn to either side, or the place of a tracked object.
void move_parent(Vis::Room &room, const StageItem &item, const Personality &personality, Dmx dmx)
{
    constexpr size_t own_channels = 12;
    const bool can_track = personality.channel_count > own_channels;
    // The thirteenth byte is required only of personalities that have that channel; the bool adds
    // 1 for them.
    if (dmx.size() < own_channels + can_track)
        return;
    const int tracked = can_track ? dmx[own_channels] : 0;
    // Numbers count from 1. With 0, or a number beyond the table, the parent follows the twelve
    // movement channels instead.
    if (tracked >= 1 && tracked <= TRACKED_POSITIONS) {
        room.moveWithAttached(uint32_t(item.parent_id), tracked_offset(tracked_positions[tracked - 1]));
        return;
    }
    // The middle value, 32768, means no move: 0 gives -64 m and 33280 gives 1 m.
    const auto metres = [dmx](size_t channel) { return (word(dmx, channel) - 32768) / 512; };
    const auto degrees = [dmx](size_t channel) { return word(dmx, channel) * 360 / 65536 - 180; };
    room.moveWithAttached(uint32_t(item.parent_id),
                          {{metres(1), metres(3), metres(5)}, {degrees(7), degrees(9), degrees(11)}});
}

void steer_camera(const Vis::Room &room, DmxCameraState &camera, bool linked, Dmx dmx)
{
    // A camera that can't be decoded is only switched off; its last place, angles and mode stay as
    // they were.
    if (linked && vis_settings_exists() && dmx.size() >= camera.channelCount())
        camera.decode(dmx.data(), room.dimensions);
    else
        camera.active = false;
}

} // namespace

// Finds the head's bytes in the buffer and hands them to the first taker that fits: a fixture in
// the room, then a built-in personality, then a movement head, then a camera. The buffer must hold
// channel_count bytes.
void vis_dmx_object_update(Vis::Room *room, const StageItem &item, const uint8_t *buffer, uint32_t offset)
{
    const HeadRecord *head = head_patched_record(item.head_index);
    if (!room || !buffer || !head)
        return;
    const Personality &personality = *head->personality;
    // Signed 64-bit, so that a start before the buffer shows as negative instead of wrapping
    // round. Head index 10 with offset 0 and 2 channels before the head gives 7.
    const int64_t start = int64_t(item.head_index) + offset - 1 - channelsBeforeHead(personality);
    if (start < 0 || start >= channel_count)
        return;
    // Runs on past the head's own channels, so its size tells only what can be read, not how many
    // channels the head has.
    const Dmx dmx(buffer + start, size_t(channel_count - start));

    if (RenderObject *fixture = room->findItem(item.id)) {
        room->showDmx(*fixture, personality.id, dmx);
        return;
    }
    if (pers_is_builtin_uuid(&personality)) {
        pick_camera(*room, personality, dmx);
        return;
    }
    const bool linked = vis_console_linked();
    // Without the link a parent stays where it was last moved, whereas a camera is still passed on
    // below, so that it gets switched off.
    if (pers_is_generic_movement(&personality)) {
        if (linked)
            move_parent(*room, item, personality, dmx);
    } else if (DmxCameraState *camera = room->findDmxCamera(item.id)) {
        steer_camera(*room, *camera, linked, dmx);
    }
}
