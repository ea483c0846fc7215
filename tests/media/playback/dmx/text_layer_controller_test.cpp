#include "media/src/playback/dmx/text_layer_controller.h"

#include "media/src/library/media_library.h"
#include "media/src/render/text/text_layer.h"
#include "tests/support/media/drawing.h"
#include "tests/support/media_files.h"

#include <gtest/gtest.h>

// Else the credits stand still behind a text that ran in the other direction, and has stopped.
TEST(TextLayerControllerTest, EachTextRollsTheWayOfItsCue)
{
    const DataDirectory data;
    data.write("show/media/index.csv", "12,0,none,none,4\n" + makeMedia(data, "012_Texts", "001_first.txt") +
                                           makeMedia(data, "012_Texts", "002_second.txt"));
    const QByteArray solid = QByteArray("█").repeated(40);
    for (const char *file : {"show/media/012_Texts/001_first.txt", "show/media/012_Texts/002_second.txt"})
        data.write(file, solid + QByteArray("\n.").repeated(9));
    const MediaLibrary library(data.path("show/media/index.csv"));
    Drawing drawing{{200, 100}};
    TextLayer layer{LayerContext(LAYER_TEXT, ""), nullTimeSource};
    layer.setScreenSize({200, 100});
    TextLayerController controller(&layer, &library);

    const auto send = [&](int file, int direction, LoopMode loop) {
        QByteArray levels(50, 0);
        for (const int channel : {2, 4, 6, 8, 10}) // in its place
            levels[channel - 1] = char(128);
        for (const int channel : {1, 12, 13, 14}) // white letters
            levels[channel - 1] = char(255);
        levels[24 - 1] = char(0x81); // a line in 25 seconds: drawing lets time pass
        levels[19 - 1] = 12;
        levels[20 - 1] = char(file);
        levels[22 - 1] = 2; // lines
        levels[23 - 1] = char(direction);
        levels[26 - 1] = char(loop);
        controller.dmxChanged(levels);
    };
    const auto first_line_is_seen = [&] { return qRed(drawing.draw(layer).pixel(100, 25)) > 128; };
    for (const LoopMode loop : {LoopMode::STOP, LoopMode::LOOP}) {
        SCOPED_TRACE(loopModeName(loop));
        send(1, SCROLL_DOWN, LoopMode::STOP);
        layer.scroller.advanceBy(10000);
        EXPECT_TRUE(first_line_is_seen());
        send(2, SCROLL_UP, loop);
        EXPECT_TRUE(first_line_is_seen());
        layer.scroller.advanceBy(100);
        EXPECT_FALSE(first_line_is_seen());
    }
}
