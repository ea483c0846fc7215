// The 50 channels of a media layer.
#pragma once

#include "media/src/playback/dmx/colour_groups.h"
#include "media/src/playback/dmx/dmx_reserved.h"
#include "media/src/playback/dmx/layer_groups.h"
#include "media/src/playback/dmx/layer_personality.h"

class LayerContext;

// The numbers after the two strings are a value's default and, where they are given, its lowest
// and highest value.
class MediaLayerPersonality : public LayerPersonality
{
public:
    explicit MediaLayerPersonality(const LayerContext &context);

    // From here on the layer's geometries follow these values.
    void bindGeometry(LayerGeometry &geometry);
    void bindMaskGeometry(LayerGeometry &geometry);

    DmxLevel intensity{"Intensity", "", 255};
    PositionGroup position{PositionGroup::FULL};
    ColourEffectGroup colour;
    // The upper limit follows BLEND_MODE_COUNT: with 10 modes the highest value is 9.
    DmxBlendMode blend{"Blend", "", 0, 0, BLEND_MODE_COUNT - 1};
    DmxInteger folder{"Folder", "", 0};
    DmxInteger file{"File", "", 0};
    DmxFrame startFrame{"Start frme", "", 0};
    DmxFrame endFrame{"End frame", "", 0};
    DmxSpeed speed{"Speed", "", 0x9999}; // 1.0
    // A play mode numbered above BOUNCE_RESTART_UP stays out of reach until this limit is raised.
    DmxPlayMode playMode{"Play mode", "", 0, 0, uint8_t(PlayMode::BOUNCE_RESTART_UP)};
    DmxTime transition{"Transition", "", 6555}; // read by nobody
    DmxLevel maskIntensity{"Mask insty", "", 255};
    MaskGroup mask;
    DmxAudioGain audioGain{"Audio gain", "", 0};
    DmxAudioPan audioPan{"Audio pan", "", 128};
    PhysFxGroup physFx;
    // Fills up the 50 channels, so a new value has to take its channels from here.
    DmxReserved reserved{4};
};
