/*
 * Checks masks whose 64 bits are spread over two 32-bit words, and bitmaps from allocation through
 * filling to release, with a null pointer and a far too large size as edge cases.
 */
#include <algorithm>
#include <gtest/gtest.h>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/foundation/tables/bitmap.h"

TEST(AttribMasks, BitsStandInTwoWords)
{
    const uint32_t words[] = {0, 2};
    EXPECT_EQ(bit_test(33, words), 1);
    AttribMask mask = {{~0u, ~0u}};
    mask64_set_single(40, mask);
    EXPECT_EQ(mask.words[0], 0u);
    // Bit 40 is bit 40 - 32 = 8 of the second word, and the bits set before are gone.
    EXPECT_EQ(mask.words[1], 1u << 8);
    bit_set(255, mask); // "no attribute"
    EXPECT_EQ(bit_test(255, mask), 0);
    AttribMask other = {{1, 0}};
    EXPECT_FALSE(mask64_intersects(mask, other));
    mask64_or(other, mask);
    EXPECT_TRUE(mask64_intersects(mask, other));
    mask64_and_not(other, mask);
    EXPECT_FALSE(mask64_differs(other, AttribMask{{1, 0}}));
}

TEST(Bitmaps, HoldTheirPixels)
{
    Bitmap *bitmap = alloc_bitmap(1, 4, 3, 2);
    // 4 x 3 x 2 gives the 24 pixels.
    std::fill_n(bitmap->pixels, 24, 0x5a5a5a5au); // the address sanitizer sees when there are fewer
    free_bitmap(bitmap);
    free_bitmap(nullptr);
    EXPECT_EQ(alloc_bitmap(1, 0xffff, 0xffff, 0xffff), nullptr) << "a count from a damaged file";
}
