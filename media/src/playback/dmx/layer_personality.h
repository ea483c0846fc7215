// What a layer reads from its DMX channels.
#pragma once

#include "media/src/playback/dmx/dmx_group.h"

#include <QByteArray>
#include <QMutex>

class LayerPersonality
{
    const QByteArray name; // stands before the group that uses it

public:
    explicit LayerPersonality(const QByteArray &name);
    virtual ~LayerPersonality() = default;
    LayerPersonality(const LayerPersonality &) = delete;
    LayerPersonality &operator=(const LayerPersonality &) = delete;

    // Takes exactly values.width() levels. Arrays of another length are ignored.
    void decode(const QByteArray &levels);

    DmxGroup values;
    // Held while the values change. Take it to read them from another thread.
    QMutex mutex;
};
