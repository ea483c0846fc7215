#pragma once

#include <QMetaType>
#include <cstdint>

// A picture of the room that becomes an icon of the show.
struct SnapshotData {
    uint32_t iconId = 0;
    uint32_t options = 0; // as given in the request
};

Q_DECLARE_METATYPE(SnapshotData)
