/*
 * Registers the output's values and groups in one chain, with the reserved channels last to fill
 * the rest.
 */
#include "media/src/playback/dmx/output_layer_personality.h"

OutputLayerPersonality::OutputLayerPersonality() : LayerPersonality("Output Layer")
{
    values.add(intensity).addGroup(position).addGroup(colour).addGroup(mask).addGroup(keystone);
    values.add(hudControl).add(audioVolume).addGroup(physFx).add(projectorBlend).add(timecodeOutput);
    values.add(reserved);
}
