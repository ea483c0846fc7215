// The existing rooms, and which of them follow room 0.

#include <QMutexLocker>

#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"
#include "sceniva/scene/room/room.h"

static std::weak_ptr<Vis::Room> slots_in_use[ROOM_SLOTS];

std::shared_ptr<Vis::Room> vis_room(int slot)
{
    if (slot < 0 || slot >= ROOM_SLOTS)
        return nullptr;
    std::shared_ptr<Vis::Room> room = slots_in_use[slot].lock();
    if (room)
        return room;
    room = std::make_shared<Vis::Room>();
    slots_in_use[slot] = room;
    if (slot == 0) {
        // Clones don't follow the selection. They would send the consoles what it was once.
        QObject::connect(vis_focus_line_data(), &Vis::FocusLineData::recalcLine, room.get(),
                         qOverload<QVector3D, QVector3D>(&Vis::Room::focusSelection));
        return room;
    }
    const std::shared_ptr<Vis::Room> main = vis_room(0);
    const QMutexLocker lock(&main->mutex);
    room->cloneRoom(*main, true);
    QObject::connect(main.get(), &Vis::Room::thisRoomHasBeenChanged, room.get(), &Vis::Room::cloneRoom);
    return room;
}

bool vis_room_exists(int slot)
{
    return slot >= 0 && slot < ROOM_SLOTS && !slots_in_use[slot].expired();
}

bool vis_preview_room_active()
{
    return vis_room_exists(PREVIEW_ROOM);
}
