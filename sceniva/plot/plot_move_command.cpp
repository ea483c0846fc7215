#include "sceniva/plot/plot_move_command.h"

#include "engine/comms/comms.h"
#include "engine/show/items/placement.h"
#include "sceniva/scene/engine/carriers.h"
#include "sceniva/scene/engine/item_edits.h"

void PlotMoveCommand::add(const StageItem &item)
{
    const StageItem *carrier = vis_carrier_of(item);
    const Frame frame = carrier ? item_frame_of(carrier) : Frame::Identity();
    items.push_back({item.id, {item.x, item.y, item.z}, carrier ? carrier->id : 0, frame, frame});
}

void PlotMoveCommand::drop()
{
    for (Item &moved : items)
        if (const StageItem *carrier = item_find(moved.carrier))
            moved.carrierAtDrop = item_frame_of(carrier);
}

// Others may have moved an item since the drag, so it is sent to a place, not by a distance. If a truss
// carries the item, the place is the old one on that truss, wherever the truss is now. While moves are still
// unanswered by the console, the places of its items aren't known here, and the distance has to do.
void PlotMoveCommand::moveTo(const QVector3D &fromStart, const QVector3D &way, Frame Item::*carrierThen) const
{
    const bool placesAreKnown = startsAreKnown && comms_moves_are_answered();
    for (const Item &moved : items) {
        const StageItem *item = item_find(moved.id), *carrier = item ? vis_carrier_of(*item) : nullptr;
        // The item is gone, or hangs on another truss now.
        if (!item || (carrier && carrier->id != moved.carrier))
            continue;
        const Frame since =
            carrier ? item_frame_of(carrier) * (moved.*carrierThen).inverse() : Frame::Identity();
        const QVector3D place = to_qt(since * to_eigen(moved.start + fromStart));
        vis_move_item(moved.id,
                      placesAreKnown ? place - QVector3D(item->x, item->y, item->z)
                                     : to_qt(since.linear() * to_eigen(way)),
                      true, false, 0);
    }
}
