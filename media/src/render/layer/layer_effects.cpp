/*
 * Turns raw DMX numbers into effects and blend modes, and looks up their names and behaviour in
 * tables indexed by the enum values. Numbers outside a table get a neutral answer instead of a
 * read past its end, so callers may pass on what they receive.
 */
#include "media/src/render/layer/layer_effects.h"

#include "media/src/render/motion/scroll_direction.h"

#include <iterator>

struct PhysFxRow {
    const char *name;
    int shakeKind;
    bool scrolls;
    int scrollDirection;
};

// Rows stand in the order of PhysFx. The assertion below catches a missing row, but not two that
// are swapped.
static constexpr PhysFxRow physFxTable[] = {
    {"None", 0, false, SCROLL_NONE},       {"Shake gntl", 1, false, SCROLL_NONE},
    {"Shake", 2, false, SCROLL_NONE},      {"Scroll", 0, true, SCROLL_DIAGONAL},
    {"Scrl Index", 0, true, SCROLL_INDEX}, {"Tile", 0, false, SCROLL_NONE},
};
static_assert(std::size(physFxTable) == PHYS_FX_COUNT);

static constexpr const char *colourEffectNames[] = {"None", "B+W", "RGB select", "Posterise",  "Colourise",
                                                    "Mask", "Key", "Hue offset", "Hue filter", "Invert"};
static_assert(std::size(colourEffectNames) == COL_FX_COUNT);

static constexpr const char *blendModeNames[] = {"Normal", "Add Colour", "Sub Colour", "Max Colour"};
static_assert(std::size(blendModeNames) == BLEND_MODE_COUNT);

ColourEffect colourEffectFromValue(uint8_t value)
{
    // COL_FX_COUNT is 10, so 9 gives COL_FX_INVERT and 10 already gives COL_FX_NONE.
    return value < COL_FX_COUNT ? ColourEffect(value) : COL_FX_NONE;
}

PhysFx physFxFromValue(uint8_t value)
{
    return value < PHYS_FX_COUNT ? PhysFx(value) : PHYS_FX_NONE;
}

BlendMode blendModeFromValue(uint8_t value)
{
    return value < BLEND_MODE_COUNT ? BlendMode(value) : BLEND_NORMAL;
}

const char *colourEffectName(uint32_t effect)
{
    return effect < COL_FX_COUNT ? colourEffectNames[effect] : "<unknown col FX>";
}

const char *physFxName(uint32_t effect)
{
    return effect < PHYS_FX_COUNT ? physFxTable[effect].name : "<unknown phys FX>";
}

const char *blendModeName(uint32_t mode)
{
    return mode < BLEND_MODE_COUNT ? blendModeNames[mode] : "<unknown blend>";
}

int physFxShakeKind(uint32_t effect)
{
    return effect < PHYS_FX_COUNT ? physFxTable[effect].shakeKind : 0;
}

bool physFxHasShake(uint32_t effect)
{
    return physFxShakeKind(effect) != 0;
}

bool physFxIsScroll(uint32_t effect)
{
    return effect < PHYS_FX_COUNT && physFxTable[effect].scrolls;
}

int physFxScrollDirection(uint32_t effect)
{
    return effect < PHYS_FX_COUNT ? physFxTable[effect].scrollDirection : SCROLL_NONE;
}

float bipolarFromDmx(int value)
{
    if (value <= 0 || value > 255)
        return 0;
    // 128 is the middle and 127 the distance to both ends: 1 gives -127 / 127 = -1, 64 gives about
    // -0.5, and 255 gives 1.
    return float(value - 128) / 127;
}
