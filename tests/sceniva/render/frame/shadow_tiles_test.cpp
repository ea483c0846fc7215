/*
 * Checks which shadow maps are kept and which are given up when there are more lights than tiles,
 * and that the tiles fit into their texture.
 */
#include "sceniva/render/frame/shadow_tiles.h"

#include <algorithm>
#include <gtest/gtest.h>

TEST(ShadowTiles, KeepMapsAndGiveUpTheOldestOnesButNoneOfTheRound)
{
    ShadowTiles tiles;
    tiles.resize(10, 4, 2);
    tiles.beginRound();
    EXPECT_FALSE(tiles.take(1)->isDrawn);
    EXPECT_FALSE(tiles.take(2)->isDrawn);
    EXPECT_TRUE(tiles.take(1)->isDrawn);
    // Both tiles were taken in this round, so a third content gets none.
    EXPECT_EQ(tiles.take(3), nullptr);

    tiles.beginRound();
    // Content 1 was taken again after 2, which leaves 2 as the oldest.
    EXPECT_FALSE(tiles.take(3)->isDrawn); // in place of 2
    EXPECT_TRUE(tiles.take(1)->isDrawn);
    EXPECT_EQ(tiles.take(2), nullptr);
    // Even a resize to the same size forgets what was drawn.
    tiles.resize(10, 4, 2);
    EXPECT_FALSE(tiles.take(1)->isDrawn);
}

TEST(ShadowTiles, FitIntoTheirTexture)
{
    for (const int side : {0, 1, 320, 960, 4000, 9000}) {
        ShadowTiles tiles;
        tiles.resize(side, 4);
        const QSize whole = tiles.textureSize();
        EXPECT_LE(whole.width(), std::max(side, 8192));
        size_t content = 0;
        // Asks for new contents until the round has used up the tiles; content then stands one
        // above their number.
        while (const ShadowTiles::Tile *tile = tiles.take(++content)) {
            EXPECT_LE(tile->x + tiles.side(), whole.width());
            EXPECT_LE(tile->y + tiles.side(), whole.height());
        }
        EXPECT_GT(content, 1u) << side;
    }
}
