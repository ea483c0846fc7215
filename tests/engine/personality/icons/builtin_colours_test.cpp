/*
 * Looks up the icon nearest to a colour, for single colours and for pairs, and turns icons back
 * into colours; red sits in the lowest byte of a colour.
 */
#include "engine/personality/icons/builtin_colours.h"

#include <gtest/gtest.h>

TEST(BuiltinColours, TheNearestColourGivesTheIcon)
{
    const std::pair<uint32_t, uint32_t> cases[] = {
        {0x000000, 0x06000000}, // black itself
        {0x010101, 0},          // near black is no colour
        {0x0000FF, 0x06000020}, // red
        {0x0101FE, 0x06000020}, {0xFFFFFF, 0x06000026},
    };
    for (const auto &[colour, icon] : cases)
        EXPECT_EQ(builtin_colour_id(colour), icon) << std::hex << colour;

    // Red is off by 1 (0xFE against 0xFF) and green by 1, which makes the distance 2.
    int distance = 0;
    EXPECT_EQ(builtin_colour_nearest_single(0xFE, 1, 0, &distance), 0x06000020u);
    EXPECT_EQ(distance, 2);

    EXPECT_EQ(builtin_colour_pair_id(0xFF0000, 0x00FF00), 0x07000002u);
    EXPECT_EQ(builtin_colour_pair_id(0xFF0002, 0x01FF00), 0x07000002u);
    EXPECT_EQ(builtin_colour_rgb(0x07000001), 0xFFFF80u);
    EXPECT_EQ(builtin_colour_rgb(0x0600005E), 0u);
}
