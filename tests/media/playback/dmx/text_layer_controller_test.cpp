/*
 * Feeds a text layer controller with blocks of DMX levels and tells from two pixels of the drawn
 * picture which of two texts is seen. The constructor writes both texts and their index to a
 * temporary media folder, send() builds the levels of a cue, and textSeen() draws and judges. The
 * tests move the scroller by hand and use waitFor() where the result may come later.
 */
#include "media/src/playback/dmx/text_layer_controller.h"

#include "media/src/library/media_library.h"
#include "media/src/render/text/text_layer.h"
#include "tests/support/media/drawing.h"
#include "tests/support/media_files.h"

#include <QDir>
#include <gtest/gtest.h>

class TextLayerControllerTest : public testing::Test
{
protected:
    TextLayerControllerTest()
    {
        data.write("show/media/index.csv", "12,0,none,none,4\n" +
                                               makeMedia(data, "012_Texts", "001_first.txt") +
                                               makeMedia(data, "012_Texts", "002_second.txt"));
        // The first lines are solid. That of the second text ends left of the middle.
        for (const auto &[file, length] : {std::pair("001_first.txt", 40), std::pair("002_second.txt", 3)})
            data.write(QStringLiteral("show/media/012_Texts/") + file,
                       QByteArray("█").repeated(length) + QByteArray("\n.").repeated(9));
        // The library was given the path of its index before the constructor wrote that file, so
        // it has to read it now.
        library.reload();
        layer.setScreenSize({200, 100});
    }

    void send(int file, int direction, LoopMode loop)
    {
        // Channels count from 1 and the array from 0, hence each "- 1" below.
        QByteArray levels(50, 0);
        for (const int channel : {2, 4, 6, 8, 10}) // in its place
            levels[channel - 1] = char(128);
        for (const int channel : {1, 12, 13, 14}) // white letters
            levels[channel - 1] = char(255);
        levels[24 - 1] = char(0x81); // a line in 25 seconds: drawing lets time pass
        // The folder's number, as in "012_Texts". Channel 20 takes that of the file, so 2 means
        // "002_second.txt".
        levels[19 - 1] = 12;
        levels[20 - 1] = char(file);
        levels[22 - 1] = 2; // lines
        levels[23 - 1] = char(direction);
        levels[26 - 1] = char(loop);
        controller.dmxChanged(levels);
    }

    int textSeen() // by its first line, or 0
    {
        const QImage picture = drawing.draw(layer);
        // Dark at x = 40 means that no first line is there. If it is lit, x = 150 decides: the 40
        // blocks of the first text reach it, the 3 of the second don't.
        return qRed(picture.pixel(40, 25)) < 128 ? 0 : qRed(picture.pixel(150, 25)) > 128 ? 1 : 2;
    }

    DataDirectory data;
    MediaLibrary library{data.path("show/media/index.csv")};
    Drawing drawing{{200, 100}};
    TextLayer layer{LayerContext(LAYER_TEXT, ""), nullTimeSource};
    TextLayerController controller{&layer, &library};
};

// Else the credits stand still behind a text that ran in the other direction, and has stopped.
TEST_F(TextLayerControllerTest, EachTextRollsTheWayOfItsCue)
{
    for (const LoopMode loop : {LoopMode::STOP, LoopMode::LOOP}) {
        SCOPED_TRACE(loopModeName(loop));
        send(1, SCROLL_DOWN, LoopMode::STOP);
        ASSERT_TRUE(waitFor([this] {
            layer.scroller.advanceBy(10000);
            return textSeen() == 1;
        }));
        send(2, SCROLL_UP, loop);
        EXPECT_TRUE(waitFor([this] { return textSeen() == 2; }));
        // A text that rolls has lost its first line by now. One that stands still would give 2
        // again.
        layer.scroller.advanceBy(100);
        EXPECT_EQ(textSeen(), 0);
    }
}

TEST_F(TextLayerControllerTest, CreditsComeWithTheirDiskAndRollOnWhenItGoesAgain)
{
    const QString folder = data.path("show/media/012_Texts"), away = data.path("away");
    const auto move = [&](const QString &from, const QString &to) {
        ASSERT_TRUE(QDir().rename(from, to));
        library.reload();
        controller.libraryChanged();
    };
    move(folder, away);
    send(1, SCROLL_UP, LoopMode::STOP);
    EXPECT_FALSE(layer.isEnabled());
    move(away, folder);
    EXPECT_TRUE(waitFor([this] { return layer.isEnabled(); }));
    EXPECT_EQ(textSeen(), 1);

    // This moves the first line out of sight, so that a text which began anew when its folder
    // returns would be noticed below.
    layer.scroller.advanceBy(100);
    move(folder, away);
    move(away, folder);
    // The folder keeps its number and changes its name, which must not start the text again
    // either.
    move(folder, data.path("show/media/012_Credits"));
    EXPECT_FALSE(waitFor([this] { return textSeen() > 0; }, 200));
}
