/*
 * Registers the six values of the quick mode, which take seven channels since the time needs two.
 */
#include "media/src/playback/dmx/quick_mode_layer_personality.h"

#include "media/src/base/layer_context.h"

QuickModeLayerPersonality::QuickModeLayerPersonality(const LayerContext &context)
    : LayerPersonality(QByteArray("Quick Mode Layer ") + context.id)
{
    values.add(intensity).add(folder).add(file).add(transitionType).add(transitionTime).add(playMode);
}
