/*
 * Lays out the channels of a media layer: the order of the add calls is the order in which the
 * levels are read, across the three statements. Groups keep change flags of their own, but
 * clearChanged on `values` reaches them, too.
 */
#include "media/src/playback/dmx/media_layer_personality.h"

#include "media/src/base/layer_context.h"
#include "media/src/render/layer/layer_geometry.h"

MediaLayerPersonality::MediaLayerPersonality(const LayerContext &context)
    : LayerPersonality(QByteArray("Layer ") + context.id)
{
    values.add(intensity).addGroup(position).addGroup(colour).add(blend);
    values.add(folder).add(file).add(startFrame).add(endFrame).add(speed).add(playMode).add(transition);
    values.add(maskIntensity).addGroup(mask).add(audioGain).add(audioPan).addGroup(physFx).add(reserved);
}

void MediaLayerPersonality::bindGeometry(LayerGeometry &geometry)
{
    position.bindGeometry(geometry);
}

void MediaLayerPersonality::bindMaskGeometry(LayerGeometry &geometry)
{
    // Only these two go to the mask's geometry; the controller handles folder, file and inversion.
    mask.mirror.observer = geometry.mirrorModeCell();
    mask.stretch.observer = geometry.stretchModeCell();
}
