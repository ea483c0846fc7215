// The colours of a layer, alone, with an effect or with a background.
#pragma once

#include "media/src/playback/dmx/dmx_group.h"
#include "media/src/playback/dmx/dmx_kinds.h"

class ColourGroup : public DmxGroup // 3 channels
{
public:
    ColourGroup();

    DmxLevel red{"Red", "R", 255};
    DmxLevel green{"Green", "G", 255};
    DmxLevel blue{"Blue", "B", 255};
};

// Three channels come from ColourGroup and four are its own.
class ColourEffectGroup : public ColourGroup // 7 channels
{
public:
    ColourEffectGroup();

    // Effects count from 0, so the highest number is one below COL_FX_COUNT.
    DmxColourEffect effect{"Col effect", "Fx", 0, 0, COL_FX_COUNT - 1};
    DmxInteger parameterRed{"Fx param R", "FxR", 0};
    DmxInteger parameterGreen{"Fx param G", "FxG", 0};
    DmxInteger parameterBlue{"Fx param B", "FxB", 0};
};

// As long as ColourEffectGroup, but from the fourth member on the channels mean something else.
// The number of channels alone doesn't tell the two apart.
class ColourBackgroundGroup : public ColourGroup // 7 channels
{
public:
    ColourBackgroundGroup();

    DmxLevel backgroundRed{"Bg red", "BgR", 255};
    DmxLevel backgroundGreen{"Bg green", "BgG", 255};
    DmxLevel backgroundBlue{"Bg blue", "BgB", 255};
    DmxLevel backgroundTransparency{"Bg transp", "BgT", 255};
};
