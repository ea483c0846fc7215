/*
 * Drives the heads-up display through its control value and checks the picture, the grid, the
 * preview flag and the texts. The manager turns the value into settings for the HUD layer and the
 * grid, and update() brings them into effect. The other two tests go to the layer directly, with
 * decoded levels or a playback status.
 */
#include <gtest/gtest.h>

#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/render/overlays/hud_grid.h"
#include "media/src/shell/hud/hud_layer.h"
#include "media/src/shell/hud/hud_manager.h"
#include "tests/support/gl_context.h"

namespace
{
class HudTest : public testing::Test
{
protected:
    HudTest()
    {
        hud.setSize({1024, 768});
        grid.setSize({512, 512});
        manager.addPersonality(&personality);
    }
    // The picture is looked at only while the layer is enabled; the alpha near its upper edge
    // shows whether a panel covers that place.
    bool panel_at(int x) const { return hud.isEnabled() && qAlpha(hud.picture().pixel(x, 2)) > 0; }

    // Comes first, so that the context exists before the layers and outlives them.
    GlContext gl;
    const LayerContext context{LAYER_HUD, ""};
    HUDLayer hud{context};
    HUDGrid grid{context};
    bool preview = false;
    MediaLayerPersonality personality{LayerContext(0, "")};
    HUDManager manager{&hud, &grid, &preview};
};
} // namespace

TEST_F(HudTest, FollowsItsChannel)
{
    const struct {
        uint control;
        int panel; // the third of the picture that has it
        // 0x10 and 0x1F show the same panel, but only the first has a detail: the one personality
        // added is that of layer 0. The steps share one manager, so each must also undo what the
        // step before it switched on.
        bool outlines, grid, detail;
    } steps[] = {{0x10, 0, false, false, true}, {0x23, 1, false, false, false},
                 {0x7A, 2, true, false, false}, {0x40, -1, true, false, true},
                 {255, -1, true, true, true},   {0x1F, 0, false, false, false},
                 {0, -1, false, false, false}};
    PixmapArea area;
    // On a picture 768 high the area starts at 384, so the outline's upper edge passes through
    // (512, 384).
    area.top = area.height = 0.5;
    hud.setPixmaps({area});
    for (const auto &step : steps) {
        SCOPED_TRACE(step.control);
        manager.setHud(step.control);
        manager.update();
        for (int third = 0; third < 3; ++third)
            EXPECT_EQ(panel_at(10 + third * 502), third == step.panel);
        EXPECT_EQ(hud.isEnabled() && hud.picture().pixelColor(512, 384) == Qt::yellow, step.outlines);
        EXPECT_EQ(preview, step.outlines);
        EXPECT_EQ(grid.isEnabled(), step.grid);
        EXPECT_EQ(!hud.detail().isEmpty(), step.detail);
    }
    EXPECT_EQ(gl.messages, QStringList());
}

TEST_F(HudTest, ListsTheValuesOfALayer)
{
    QByteArray levels(50, 0);
    constexpr int stretch = 12;
    // 128 / 255 is 0.502, shown as 0.5 in the first row.
    levels[0] = char(128);
    // 200 is out of range for this channel, so its row alone is marked invalid; the zeros
    // elsewhere are all accepted.
    levels[stretch] = char(200);
    personality.decode(levels);
    hud.showLayerDetail(personality);
    ASSERT_EQ(hud.detail().size(), 29);
    EXPECT_EQ(hud.detail()[0].text.left(40).toStdString(), " Intensity      128 0-255      255   0.5");
    for (const HUDDetailRow &row : hud.detail()) {
        EXPECT_EQ(row.valid, !row.text.contains("Stretch")) << qPrintable(row.text);
        EXPECT_FALSE(row.text.contains("Blend") || row.text.contains("Transition"));
    }
}

TEST_F(HudTest, TheStatusLineTellsWhereTheSelectedLayerIs)
{
    hud.timeText = "20:15:00";
    hud.frameRate = 5;
    EXPECT_EQ(hud.statusLine(40), "20:15:00         FPS: 5");
    hud.selectLayer(2);
    hud.setPlaybackStatus(LayerIndex(2), {"a.wav", 0, 250, 500, 501}, 1);
    // The parts fill the 40 characters: 8 + 6 + 11 leave 15 blanks, split into 7 and 8.
    EXPECT_EQ(hud.statusLine(40), "20:15:00       FPS: 5        [0-250-500]");
    hud.setMediaMode(LayerIndex(2), MediaMode::AUDIO);
    // For sound the frames turn into seconds at 25 to the second: 250 / 25 = 10.00. The longer
    // text leaves 8 blanks, 4 on each side.
    EXPECT_EQ(hud.statusLine(40), "20:15:00    FPS: 5    [0.00-10.00-20.00]");
}
