#pragma once
// One drag of items, as the plot's undo stack keeps it.

#include <cstdint>
#include <vector>

#include <QVector3D>

#include "engine/show/items/frames.h"

class PlotMoveCommand
{
public:
    struct Item {
        uint32_t id;
        QVector3D start;
        uint32_t carrier; // the truss that it hung on, 0 = none
        Frame carrierAtStart, carrierAtDrop;
    };

    std::vector<Item> items;     // the dragged items, except those that another dragged item carries
    bool startsAreKnown = false; // the console had answered all moves before this one
    QVector3D delta;             // in the room

    void add(const StageItem &item); // notes where the item is before the drag
    void drop();
    void undo() const { moveTo({}, -delta, &Item::carrierAtStart); }
    void redo() const { moveTo(delta, delta, &Item::carrierAtDrop); }

private:
    void moveTo(const QVector3D &fromStart, const QVector3D &way, Frame Item::*carrierThen) const;
};
