#pragma once
// One drag of items, as the plot's undo stack keeps it.

#include <cstdint>
#include <vector>

#include <QVector3D>

struct PlotMoveCommand {
    struct Item {
        uint32_t id;
        QVector3D start;
    };

    std::vector<Item> items;     // without those that another of them carries
    bool startsAreKnown = false; // the console had answered all moves before this one
    QVector3D delta;             // in the room

    void undo() const { moveTo({}, -delta); }
    void redo() const { moveTo(delta, delta); }

private:
    void moveTo(const QVector3D &fromStart, const QVector3D &way) const;
};
