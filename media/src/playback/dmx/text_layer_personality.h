// The 50 channels of the text layer.
#pragma once

#include "media/src/playback/dmx/colour_groups.h"
#include "media/src/playback/dmx/dmx_reserved.h"
#include "media/src/playback/dmx/layer_groups.h"
#include "media/src/playback/dmx/layer_personality.h"

// TextLayerController keeps two of these, so that the newest levels can be compared for a new file
// while the layer still shows the older ones.
class TextLayerPersonality : public LayerPersonality
{
public:
    TextLayerPersonality();

    DmxLevel intensity{"Intensity", "", 255};
    PositionGroup position{PositionGroup::NO_MIRROR_AND_STRETCH};
    ColourBackgroundGroup colour;
    DmxInteger folder{"Text foldr", "", 0};
    DmxInteger file{"Text file", "", 0};
    DmxInteger font{"Font", "", 0};
    DmxInteger lines{"Text lines", "", 0};
    DmxDirection direction{"Direction", "", 0, 0, SCROLL_TOP_LEFT};
    // The same default as a media layer's speed, 1.0.
    DmxSpeed speed{"Speed", "", 0x9999};
    DmxLoopMode loop{"Loop", "", 0, 0, uint8_t(LoopMode::BOUNCE)};
    DmxScrollSpeed scrollChar{"Scrll char", "", 0x199B};
    DmxScrollSpeed scrollLine{"Scrll line", "", 0x199B};
    DmxTime scrollTime{"Scrll time", "", 0x199B};
    DmxBorder border{"Border", "", 102};
    // Shrinks by as many channels as a new value takes, so that the layer keeps its 50.
    DmxReserved reserved{17};
};
