#pragma once

#include <QCoreApplication>
#include <algorithm>

#include "sceniva/scene/objects/room_objects.h"
#include "sceniva/scene/room/room.h"

// The models of a room come from a thread of their own, one after the other.
inline void waitForModels(const Vis::Room &room)
{
    const auto isThere = [](const auto &entry) {
        const auto *object = dynamic_cast<const ModelObject *>(entry.second.get());
        return !object || object->model;
    };
    while (!std::ranges::all_of(room.items, isThere))
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}
