/*
 * Gives names to the ways of placing a picture and turns DMX values into them. Values outside the
 * range get a fallback, so no table is read past its end.
 */
#include "media/src/render/layer/placement_modes.h"

static constexpr const char *stretchModes[STRETCH_MODE_COUNT] = {
    "Fill Scrn", "Fill X",  "Fill Y",  "Fill X&Y", "Layer 1", "Layer 2",
    "Layer 3",   "Layer 4", "Layer 5", "Layer 6",  "Layer 7", "Layer 8",
};

// A flip of an axis that is mirrored as well changes nothing.
static constexpr const char *mirrorModes[16] = {
    "None",     "H Flip",  "V Flip",   "H+V Flip", "H Mirror", "H Mirror", "HMi+VFl", "HMi+VFl",
    "V Mirror", "VMi+HFl", "V Mirror", "VMi+HFl",  "H+V Mir",  "H+V Mir",  "H+V Mir", "H+V Mir",
};

const char *stretchModeName(int mode)
{
    return mode >= 0 && mode < STRETCH_MODE_COUNT ? stretchModes[mode] : "<unknown loop>";
}

int stretchModeFromValue(uint8_t value)
{
    // 12 and above fall back to filling the screen.
    return value < STRETCH_MODE_COUNT ? int(value) : int(STRETCH_FILL_SCREEN);
}

int stretchLayerIndex(int mode)
{
    // Counts layers from 0, so mode 6, "Layer 3", gives 2.
    return mode >= STRETCH_LAYER_1 && mode < STRETCH_MODE_COUNT ? mode - STRETCH_LAYER_1 : LAYER_NONE;
}

const char *mirrorModeName(MirrorMode mode)
{
    // The sum of the flags is the index: 4 + 2 gives "HMi+VFl". Higher bits are ignored.
    return mirrorModes[mode & 0xF];
}

MirrorMode mirrorModeFromValue(uint8_t value)
{
    return value;
}

bool mirrorHFlip(MirrorMode mode)
{
    return mode & MIRROR_FLIP_H;
}

bool mirrorVFlip(MirrorMode mode)
{
    return mode & MIRROR_FLIP_V;
}
