#include "sceniva/plot/plot_move_command.h"

#include "engine/comms/comms.h"
#include "engine/patch/items/items.h"
#include "sceniva/scene/engine/item_edits.h"

// Somebody may have moved an item since, so it goes to a place and not by a way. But while the console owes
// answers, nobody knows here where its items are.
void PlotMoveCommand::moveTo(const QVector3D &fromStart, const QVector3D &way) const
{
    const bool placesAreKnown = startsAreKnown && comms_moves_are_answered();
    for (const auto &[id, start] : items)
        if (const StageItem *item = item_find(id)) {
            const QVector3D place = {item->x, item->y, item->z};
            vis_move_item(id, placesAreKnown ? start + fromStart - place : way, true, false, 0);
        }
}
