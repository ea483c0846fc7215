/*
 * Checks how numbers become modes and names when they lie outside the known ones, and how DMX
 * values become numbers from -1 to 1.
 */
#include "media/src/render/layer/layer_effects.h"
#include "media/src/render/layer/placement_modes.h"

#include <gtest/gtest.h>

TEST(LayerEffectsTest, ValuesWithoutAMeaningGiveTheFirst)
{
    EXPECT_EQ(colourEffectFromValue(9), COL_FX_INVERT);
    // One past the last effect, which is 9.
    EXPECT_EQ(colourEffectFromValue(10), COL_FX_NONE);
    EXPECT_EQ(physFxFromValue(6), PHYS_FX_NONE);
    EXPECT_EQ(blendModeFromValue(4), BLEND_NORMAL);
    EXPECT_EQ(stretchModeFromValue(12), STRETCH_FILL_SCREEN);
    EXPECT_STREQ(colourEffectName(10), "<unknown col FX>");
    EXPECT_STREQ(physFxName(6), "<unknown phys FX>");
    EXPECT_STREQ(blendModeName(4), "<unknown blend>");
    EXPECT_STREQ(stretchModeName(12), "<unknown loop>");
    EXPECT_STREQ(mirrorModeName(0x13), "H+V Flip");
}

TEST(LayerEffectsTest, BipolarValuesHaveAMiddle)
{
    // Zero means the middle too, like 128. The range proper is 1 to 255, with 127 steps on either
    // side of 128, so that both ends are reached exactly.
    EXPECT_EQ(bipolarFromDmx(0), 0);
    EXPECT_EQ(bipolarFromDmx(1), -1);
    EXPECT_EQ(bipolarFromDmx(128), 0);
    EXPECT_EQ(bipolarFromDmx(255), 1);
    // Doesn't fit in a DMX byte and gives the middle rather than more than 1.
    EXPECT_EQ(bipolarFromDmx(256), 0);
}
