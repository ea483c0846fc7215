// Names and DMX values of a layer's effects and blend modes.
#pragma once

#include <cstdint>

// The fragment programs know the same numbers by the same names.
enum ColourEffect : uint32_t {
    COL_FX_NONE,
    COL_FX_BW,
    COL_FX_RGB_SELECT,
    COL_FX_POSTERISE,
    COL_FX_COLOURISE,
    COL_FX_MASK,
    COL_FX_KEY,
    COL_FX_HUE_OFFSET,
    COL_FX_HUE_FILTER,
    COL_FX_INVERT,
    COL_FX_COUNT
};

enum PhysFx : uint32_t {
    PHYS_FX_NONE,
    PHYS_FX_SHAKE_GENTLY,
    PHYS_FX_SHAKE,
    PHYS_FX_SCROLL,
    PHYS_FX_SCROLL_INDEX,
    PHYS_FX_TILE,
    PHYS_FX_COUNT
};

enum BlendMode : uint32_t { BLEND_NORMAL, BLEND_ADD, BLEND_SUBTRACT, BLEND_MAX, BLEND_MODE_COUNT };

// Values that mean nothing give the first of each kind.
ColourEffect colourEffectFromValue(uint8_t value);
PhysFx physFxFromValue(uint8_t value);
BlendMode blendModeFromValue(uint8_t value);

const char *colourEffectName(uint32_t effect);
const char *physFxName(uint32_t effect);
const char *blendModeName(uint32_t mode);

int physFxShakeKind(uint32_t effect); // 0 none, 1 gentle, 2 full
bool physFxHasShake(uint32_t effect);
bool physFxIsScroll(uint32_t effect);
int physFxScrollDirection(uint32_t effect); // as the Scroller knows it

// -1 to 1 for 1 to 255. 0 is no value, and gives 0 like the middle.
float bipolarFromDmx(int value);
