// The 7 channels of the quick mode: all that the media server has there.
#pragma once

#include "media/src/playback/dmx/dmx_kinds.h"
#include "media/src/playback/dmx/layer_personality.h"

class LayerContext;

class QuickModeLayerPersonality : public LayerPersonality
{
public:
    explicit QuickModeLayerPersonality(const LayerContext &context);

    DmxLevel intensity{"Intensity", "", 255};
    DmxInteger folder{"Folder", "", 0};
    DmxInteger file{"File", "", 0};
    DmxTransitionType transitionType{"Trans Type", "", 0, 0, 4};
    DmxSeconds transitionTime{"Trans Time", "", 0xFF00};
    DmxQuickPlayMode playMode{"Play Mode", "", 2, 0, 2};
};
