// Sceniva's room follows the show's groups. Without a room nothing happens.
#include <QMutexLocker>

#include "engine/foundation/host/variants.h"
#include "engine/show/palettes/groups.h"
#include "sceniva/scene/room/room.h"

int vis_group_changed(int group)
{
    if (vis_room_exists(0)) {
        const auto room = vis_room(0);
        // Held while the room is changed. It is declared after `room`, so it unlocks before `room`
        // goes out of scope.
        const QMutexLocker lock(&room->mutex);
        room->refreshGroup(uint32_t(group), true);
    }
    return 1;
}

int vis_group_removed(int group)
{
    if (vis_room_exists(0)) {
        const auto room = vis_room(0);
        // The same order as in vis_group_changed().
        const QMutexLocker lock(&room->mutex);
        room->removeGroup(uint32_t(group));
    }
    return 1;
}
