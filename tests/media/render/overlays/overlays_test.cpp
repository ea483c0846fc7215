/*
 * Draws two overlays into an off-screen picture and checks single pixels of the result. Each test
 * gives the overlay its size, sets a blend state and then reads back what was drawn.
 */
#include <gtest/gtest.h>

#include "media/src/render/layer/blend.h"
#include "media/src/render/overlays/hud_grid.h"
#include "media/src/render/overlays/keystone_error_grid.h"
#include "tests/support/media/drawing.h"

TEST(HUDGrid, IsSymmetricalWithAGapRoundItsCross)
{
    Drawing drawing({512, 512});
    HUDGrid grid(LayerContext(LAYER_HUD, ""));
    grid.setSize({512, 512});
    EXPECT_TRUE(grid.picture().isNull());
    grid.setEnabled(true);
    Blend().apply();
    const QImage shown = drawing.draw(grid);
    // Row 10 and column 10 also cross the diagonals, at 10 and at 501 or 502, so those places are
    // left out. The lines left mirror each other: i pairs with 511 - i, as 224 does with 287.
    QList<int> columns, rows, diagonals{10, 501, 502};
    for (int i = 0; i < 512; ++i) {
        if (!diagonals.contains(i) && qRed(shown.pixel(i, 10)))
            columns += i;
        if (!diagonals.contains(i) && qRed(shown.pixel(10, i)))
            rows += i;
    }
    EXPECT_EQ(columns,
              QList({0, 32, 64, 96, 128, 160, 192, 224, 255, 256, 287, 319, 351, 383, 415, 447, 479, 511}));
    EXPECT_EQ(rows, columns);
    // Column 256 is a grid line, yet dark at 232, which is the gap; at 245 the cross itself has
    // begun.
    EXPECT_EQ(qRed(shown.pixel(256, 232)), 0);
    EXPECT_EQ(qRed(shown.pixel(256, 245)), 255);
}

TEST(KeystoneErrorGrid, ShowsTheEdgesAtAWrongCornerInRed)
{
    Drawing drawing({200, 200});
    KeystoneErrorGrid grid(LayerContext(LAYER_HUD, ""));
    grid.setSize({200, 200});
    Blend().apply();
    grid.setKeystone(0.6f, 0.4f, 0.1f, 0.1f, 0.9f, 0.9f, 0.9f, 0.1f); // the top left one pushed in
    const QImage shown = drawing.draw(grid);
    EXPECT_EQ(shown.pixelColor(100, 180), Qt::green);
    // Corners are x, y pairs with y upwards. The top edge runs from (0.6, 0.4) to (0.9, 0.9), in
    // pixels (120, 120) to (180, 20), so its middle is (150, 70).
    EXPECT_GT(qRed(shown.pixel(150, 70)), 200);
    grid.setKeystone(0, 1, 0, 0, 1, 1, 1, 0);
    EXPECT_FALSE(grid.isEnabled());
    grid.setKeystone(0, 0, 0, 0, 0, 0, 0, 0); // no DMX yet
    EXPECT_FALSE(grid.isEnabled());
    // Even 0.001 counts as a setting; eight exact zeros do not.
    for (const float all : {0.001f, 0.5f, 1.0f}) { // four labels in one place
        grid.setKeystone(all, all, all, all, all, all, all, all);
        EXPECT_TRUE(grid.isEnabled());
    }
}
