/*
 * Shows texts in a 200 x 100 picture and checks the colour at single points. Each text goes
 * through a real file and readTextFile() before it reaches the layer, and each look at a pixel
 * draws the layer anew. Solid block characters fill their whole cell, so a point within such a
 * line has the letter colour whatever the font's shapes. The scrolling tests move the layer's
 * scroller by hand between two looks.
 */
#include "media/src/render/text/text_file.h"
#include "media/src/render/text/text_layer.h"

#include <gtest/gtest.h>

#include "tests/support/media/drawing.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"

namespace
{
class TextLayerTest : public testing::Test
{
protected:
    TextLayerTest()
    {
        layer.setScreenSize({200, 100});
        // Yellow on blue: red belongs to the letters alone, so the red of a pixel tells how much
        // letter is in it.
        layer.setColours(1, 1, 0, 0, 0, 1, 0);
    }
    void show(const QByteArray &text)
    {
        data.write("a.txt", text);
        layer.setText(readTextFile(data.path("a.txt")));
    }
    // Writing the cells is not enough; the layer learns of it through geometryChanged().
    void zoom(float factor)
    {
        layer.geometry.zoomXCell()->set(&factor);
        layer.geometry.zoomYCell()->set(&factor);
        layer.geometryChanged();
    }
    QRgb at(int x, int y) { return drawing.draw(layer).pixel(x, y); }

    static constexpr QRgb LETTER = 0xFFFFFF00, BACKGROUND = 0xFF0000FF, NOTHING = 0xFF000000;
    const QByteArray solid = QByteArray("█").repeated(40);
    DataDirectory data;
    Drawing drawing{{200, 100}};
    TextLayer layer{LayerContext(LAYER_TEXT, ""), nullTimeSource};
};
} // namespace

TEST_F(TextLayerTest, FillsItsHeightFromTheTopAndFadesOutInTheBorder)
{
    // Two lines share 100 pixels, so 25 and 75 are their middles. The dot of the second stands at
    // the left, far from x = 100.
    show(solid + "\n.");
    EXPECT_EQ(at(195, 25), LETTER);
    EXPECT_EQ(at(100, 75), BACKGROUND);
    layer.setBorder(0.2f);
    EXPECT_EQ(at(100, 35), LETTER);
    EXPECT_EQ(at(100, 10), BACKGROUND);
    EXPECT_NEAR(qRed(at(180, 35)), 128, 10);
    EXPECT_EQ(at(195, 35), BACKGROUND);
    EXPECT_EQ(drawing.gl.messages, QStringList());
}

TEST_F(TextLayerTest, ScrollsToALineFarBeyondItsTexture)
{
    layer.setVerticalLines(2);
    // The solid line has index 400 among 500, and with two lines to the screen it has to be the
    // upper one.
    show(QByteArray(".\n").repeated(400) + solid + QByteArray("\n.").repeated(99));
    EXPECT_EQ(at(100, 25), BACKGROUND);
    layer.scroller.setSpeedAndDirection(SCROLL_INDEX, 1);
    layer.scroller.scrollTo(0, 400, 1);
    layer.scroller.advanceBy(2);
    EXPECT_EQ(at(100, 25), LETTER);
    EXPECT_EQ(at(100, 75), BACKGROUND);
}

TEST_F(TextLayerTest, RollsEachNewTextFromItsStart)
{
    layer.setVerticalLines(2);
    layer.scroller.setSpeedAndDirection(SCROLL_UP, 0.01f); // drawing lets time pass
    for (const LoopMode mode : {LoopMode::STOP, LoopMode::BOUNCE}) {
        layer.scroller.setLoopMode(mode);
        show(QByteArray(".\n").repeated(9) + solid);
        // 800 * 0.01 is 8 lines, the furthest that 10 lines can go with 2 in view, so the last
        // line is the lower one. A new text that kept this place would show dots at y = 25.
        layer.scroller.advanceBy(800);
        EXPECT_EQ(at(100, 75), LETTER) << loopModeName(mode);
        show(solid + QByteArray("\n.").repeated(9));
        EXPECT_EQ(at(100, 25), LETTER) << loopModeName(mode);
        // Two lines further, the solid first line has left the screen.
        layer.scroller.advanceBy(200);
        EXPECT_EQ(at(100, 25), BACKGROUND) << loopModeName(mode);
    }
}

TEST_F(TextLayerTest, ANewTextIsSeenAfterAScrollAlongTheOtherAxis)
{
    layer.setVerticalLines(2);
    const QByteArray wide = QByteArray("█").repeated(400);
    for (const int direction : {SCROLL_UP, SCROLL_LEFT, SCROLL_DOWN}) {
        show((wide + '\n').repeated(50) + wide);
        layer.scroller.setSpeedAndDirection(direction == SCROLL_LEFT ? SCROLL_UP : SCROLL_LEFT, 1);
        layer.scroller.advanceBy(40);
        // At speed 0 nothing brings the text back later, so show() itself has to drop the 40 steps
        // made along the other axis.
        layer.scroller.setSpeedAndDirection(direction, 0);
        show("██\n██");
        EXPECT_EQ(at(5, 25), LETTER) << directionName(direction);
    }
}

TEST_F(TextLayerTest, IsWholeAlsoWhenLargerThanTheScreen)
{
    show((solid + '\n').repeated(3) + solid);
    zoom(4);
    EXPECT_EQ(at(190, 90), LETTER);
}

TEST_F(TextLayerTest, ATextOfBlanksIsAColourPlateAndAnEmptyOneNothing)
{
    for (const char *blanks : {" ", "\n\n"}) {
        show(blanks);
        EXPECT_EQ(at(100, 50), BACKGROUND);
    }
    show("");
    // Switched on by hand, so that the empty picture does not merely come from a disabled layer.
    layer.setEnabled(true);
    EXPECT_EQ(at(100, 50), NOTHING);
}

TEST_F(TextLayerTest, DoesNotTakeTheBlendModeOfTheLayerBelow)
{
    show(solid);
    // With both factors zero, whatever is drawn turns black unless the layer sets its own
    // blending.
    Blend(GL_ZERO, GL_ZERO, GL_FUNC_ADD).apply();
    EXPECT_EQ(at(100, 50), LETTER);
}

TEST_F(TextLayerTest, LaysOutAndPaintsOnlyAfterAChange)
{
    const LogCapture log;
    Logger::instance()->setLevelEnabled(LEVEL_TEXT_LAYER, true);
    show("Good evening");
    for (int frame = 0; frame < 5; ++frame) {
        // Reports a change of geometry in each frame although the value stays the same; neither
        // layout nor painting may follow from that.
        zoom(1);
        drawing.draw(layer);
    }
    EXPECT_EQ(log.lines().filter("fontHeightPixels").size(), 1);
    EXPECT_EQ(log.lines().filter("TextLayer::draw()").size(), 1);
}
