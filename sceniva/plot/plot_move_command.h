#pragma once
// One drag of items, as the plot's undo stack keeps it.

#include <cstdint>
#include <vector>

#include <QVector3D>

#include "sceniva/scene/engine/item_edits.h"

struct PlotMoveCommand {
    std::vector<uint32_t> ids; // without those that another of them carries
    QVector3D delta;           // in the room

    void undo() const { moveBy(-delta); }
    void redo() const { moveBy(delta); }

private:
    void moveBy(const QVector3D &way) const
    {
        for (uint32_t id : ids)
            vis_move_item(id, way, true, false, 0);
    }
};
