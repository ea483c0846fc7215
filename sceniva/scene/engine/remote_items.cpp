/*
 * Sends changes of a stage item's place and direction to the console as requests; the item itself
 * is only read here. The relative functions have item_delta_of_move or item_delta_of_turn work out
 * an ItemDelta in the given frame, and its move and its turn then go out as separate requests. All
 * paths end in the first send(), which decides whether anything is sent.
 */
#include "sceniva/scene/engine/remote_items.h"

#include "engine/comms/comms.h"
#include "engine/show/items/placement.h"
#include "sceniva/scene/engine/console_requests.h"

namespace
{

enum Kind { MOVE = 0, TURN = 1 };

int send(const StageItem *item, Kind kind, int with_children, int second_flag, const QVector3D &delta)
{
    // Without a synced console nobody would carry out the request. A delta of exactly zero on all
    // axes is dropped, so half of an ItemDelta can be empty.
    if (!item || delta.isNull() || !vis_console_synced())
        return 0;
    return comms_send_item_move_all(item->id, kind, with_children, second_flag, delta.x(), delta.y(),
                                    delta.z());
}

// Along a curved truss an item also turns.
int send(const StageItem *item, const ItemDelta &delta, int with_children, int second_flag)
{
    const int moved = send(item, MOVE, with_children, second_flag, delta.move);
    // The turn is evaluated first in this expression, but the move was already sent above. With |
    // both results count: 1 also when only one half was sent.
    return send(item, TURN, with_children, 0, delta.turn) | moved;
}

} // namespace

int item_send_move(const StageItem *item, int with_children, int second_flag, float dx, float dy, float dz)
{
    return send(item, MOVE, with_children, second_flag, {dx, dy, dz});
}

int item_send_rotate(const StageItem *item, int with_children, int, float ax, float ay, float az)
{
    return send(item, TURN, with_children, 0, {ax, ay, az});
}

int item_move_relative(const StageItem *item, int frame, int with_children, int second_flag, float dx,
                       float dy, float dz)
{
    ItemDelta delta;
    return item && item_delta_of_move(item, frame, dx, dy, dz, &delta)
               ? send(item, delta, with_children, second_flag)
               : 0;
}

int item_rotate_relative(const StageItem *item, int frame, int with_children, int limit, float ax, float ay,
                         float az)
{
    ItemDelta delta;
    return item && item_delta_of_turn(item, frame, limit, ax, ay, az, &delta)
               ? send(item, delta, with_children, 0)
               : 0;
}

int item_drag_to_console(uint32_t id, const QVector3D &axis, int with_children, int keep_level, float angle)
{
    // The id may belong to no item, and item_turn_about_axis must not be reached then.
    const StageItem *item = item_find(id);
    return item ? send(item, TURN, with_children, 0, item_turn_about_axis(item, axis, keep_level, angle)) : 0;
}
