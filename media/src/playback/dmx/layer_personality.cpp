/*
 * Decodes a layer's levels into its values under the mutex, so that another thread which takes it
 * never sees them half updated.
 */
#include "media/src/playback/dmx/layer_personality.h"

// The group keeps a bare pointer to its name, so it gets that of the member, not of the parameter.
LayerPersonality::LayerPersonality(const QByteArray &name) : name(name), values(this->name.constData()) {}

void LayerPersonality::decode(const QByteArray &levels)
{
    // The values read without knowing where the array ends, so a shorter one must not get past
    // here.
    if (unsigned(levels.size()) != values.width())
        return;
    const QMutexLocker lock(&mutex);
    auto cursor = reinterpret_cast<const IDMXValue::channel *>(levels.constData());
    values.decode(&cursor);
}
