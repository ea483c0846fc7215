// The 50 channels of the output, which all layers are drawn into.
#pragma once

#include "media/src/playback/dmx/colour_groups.h"
#include "media/src/playback/dmx/dmx_reserved.h"
#include "media/src/playback/dmx/layer_groups.h"
#include "media/src/playback/dmx/layer_personality.h"

class OutputLayerPersonality : public LayerPersonality
{
public:
    OutputLayerPersonality();

    DmxLevel intensity{"Intensity", "", 255};
    PositionGroup position{PositionGroup::NO_STRETCH};
    ColourEffectGroup colour;
    MaskGroup mask{true};
    // OutputLayerController asks isOutOfDate() before it uses the corners, and sends the plain
    // unit square if they are out of date.
    KeystoneGroup keystone;
    DmxInteger hudControl{"HUD ctrl", "", 0};
    DmxLevel audioVolume{"Audio Vol", "", 0};
    PhysFxGroup physFx;
    DmxInteger projectorBlend{"Proj blend", "", 0}; // only shown
    // OutputLayerController subtracts 128: 129 chooses layer 1, 130 layer 2, and all up to 128
    // gives 0, no layer.
    DmxInteger timecodeOutput{"Timecode output", "", 0};
    DmxReserved reserved{3};
};
