// Reading, measuring and placing a text, without OpenGL.
#include <gmock/gmock.h>

#include "media/src/render/text/text_block.h"
#include "media/src/render/text/text_file.h"
#include "media/src/render/text/text_position.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"

#include <QImage>
#include <QPainter>

TEST(TextFile, ReadsTheEncodingsThatEditorsWrite)
{
    const DataDirectory data;
    // UTF-8 without and with a byte order mark, Latin-1, and UTF-16 with its mark. The Latin-1
    // bytes are not valid UTF-8, which tells them apart. The last one needs its length of 10
    // given, as it contains zero bytes.
    for (const QByteArray &bytes :
         {QByteArray("Gr\xC3\xBC\xC3\x9F"), QByteArray("\xEF\xBB\xBFGr\xC3\xBC\xC3\x9F"),
          QByteArray("Gr\xFC\xDF"), QByteArray("\xFF\xFEG\0r\0\xFC\0\xDF\0", 10)}) {
        data.write("a.txt", bytes);
        EXPECT_EQ(readTextFile(data.path("a.txt")), QString::fromUtf8("Grüß")) << bytes.toHex().constData();
    }
}

TEST(TextFile, LogsOneLineForWhatItCannotShow)
{
    const DataDirectory data;
    data.write("empty.txt", "");
    data.write("binary.txt", QByteArray("\x89PNG\0\0\1", 7));
    // The content is plain text, so it is the ending in capitals that makes the result empty.
    data.write("capitals.TXT", "Hello");
    for (const char *name : {"empty.txt", "binary.txt", "capitals.TXT", "missing.txt"}) {
        const LogCapture log;
        EXPECT_EQ(readTextFile(data.path(name)), "") << name;
        EXPECT_EQ(log.lines().filter(name).size(), 1) << name;
    }
}

TEST(TextFile, ShowsTheStartOfAHugeOne)
{
    const DataDirectory data;
    // With a limit of 10 bytes, x and four letters of two bytes take 9, and the tenth is half a
    // letter: 10 / 2 - 1 = 4 remain. The half must vanish without the rest being taken for another
    // encoding.
    data.write("huge.txt",
               "x" + QByteArray("ä").repeated(MAX_TEXT_FILE_BYTES)); // the limit cuts a letter in two
    const LogCapture log;
    EXPECT_EQ(readTextFile(data.path("huge.txt")), "x" + QString("ä").repeated(MAX_TEXT_FILE_BYTES / 2 - 1));
    EXPECT_EQ(log.lines().filter("too long").size(), 1);
}

TEST(TextBlock, CountsLinesAndCharacters)
{
    // The size is the longest line by the number of lines. Both \r\n and \n\r count as one line
    // end, but \f and \r as two. An empty text still has one line.
    const std::pair<const char *, QSize> cases[] = {
        {"ab\ncdef\ng", {4, 3}}, {"a\r\nb\n\rc", {1, 3}}, {"a\f\rb", {1, 3}}, {"", {0, 1}}, {"\n\n", {0, 3}}};
    for (const auto &[text, characters] : cases) {
        TextBlock block;
        block.setText(text);
        EXPECT_EQ(block.characters(), characters) << text;
    }
}

TEST(TextBlock, EveryFontFitsItsLines)
{
    TextBlock block;
    block.setText("one\ntwo");
    block.setPixelHeight(100);
    for (int font = 0; font < 24; ++font) {
        block.setFont(font);
        // Two lines of 100 pixels may not exceed 200, and a font that leaves a tenth or more
        // unused is too small.
        EXPECT_THAT(block.extent().height(), testing::AllOf(testing::Le(200), testing::Gt(180))) << font;
    }
    block.setFont(5);
    // One past the numbers tried in the loop; a usable font must still be set afterwards.
    block.setFont(24);
    EXPECT_EQ(block.currentFont().family(), "Courier");
    EXPECT_TRUE(block.currentFont().bold() && !block.currentFont().italic());
    block.setPixelHeight(-3);
    EXPECT_EQ(block.pixelHeight(), 0);
}

TEST(TextBlock, APartLooksAsItDoesInTheWhole)
{
    TextBlock block;
    block.setText((QString("Ägypten ").repeated(50) + '\n').repeated(8));
    block.setPixelHeight(20);
    const auto painted = [&block](const QRect &part) {
        QImage image(part.size(), QImage::Format_RGB32);
        image.fill(Qt::black);
        QPainter painter(&image);
        // The text's corner is moved up and left by the part's corner, so that the part lands at
        // (0, 0) of the image. For the whole text the rectangle is the image itself.
        block.paint(painter, QRect(-part.topLeft(), image.rect().bottomRight()));
        return image;
    };
    // From 47 to 97 in lines of 20 pixels: it starts and ends in the middle of a line, where a
    // wrong offset would show.
    const QRect part(900, 47, 1500, 50);
    EXPECT_EQ(painted(part), painted({{0, 0}, block.extent()}).copy(part));
}

TEST(TextPosition, TheTextureIsTheTextOrLittleMoreThanTheScreen)
{
    TextPosition position;
    position.setScreenSize({1920, 1080});
    position.setTextSize({40, 5}, {4000, 500});
    // 1.4 times the screen in both directions, although the text is only 500 pixels high. The
    // smaller text below fits the screen and gets a texture of its own size.
    EXPECT_EQ(position.textureSize(), QSize(2688, 1512));
    position.setTextSize({10, 5}, {1000, 500});
    EXPECT_EQ(position.textureSize(), QSize(1000, 500));
}

TEST(TextPosition, TheTextureFollowsTheWindowWithoutAJump)
{
    constexpr int line = 37, lines = 500, window = 800, margin = 100, texture = 1400;
    TextPosition position;
    position.setScreenSize({1000, 1000});
    position.setTextSize({10, lines}, {300, lines * line});
    position.setWindowSize({window, window}, {margin, margin});
    int moves = 0, origin = 0;
    for (int step = -3600; step <= 3600; ++step) { // down and up again
        const double at = (3600 - std::abs(step)) * 0.13;
        position.scrollTo(0, at);
        // exchange() hands back the old origin while storing the new one, so this counts the steps
        // at which the texture moved.
        moves += std::exchange(origin, -position.originPixels().y()) != -position.originPixels().y();
        // The origin of the texture and the shift within it must add up to the scroll position,
        // also at a step where both change.
        ASSERT_NEAR(origin - position.translation().y() * texture, at * line, 1e-6);
        ASSERT_LE(origin, std::max(at * line - margin, 0.0));
        ASSERT_GE(origin + texture, at * line + window + margin);
    }
    // The texture has 1400 - 800 - 200 = 400 pixels to spare, and the way there and back is 34632
    // pixels, so about 87 moves are needed.
    EXPECT_LT(moves, 100) << "each is a repaint";
}

TEST(TextPosition, ATextOfLineEndsHasAPlace)
{
    TextPosition position;
    position.setScreenSize({640, 480});
    position.setTextSize({0, 3}, {0, 90});
    position.setWindowSize({640, 480});
    position.scrollTo(0, 0);
    EXPECT_EQ(position.translation(), QPointF(0, 0));
    // 90 pixels for 3 lines make 30 each, and 480 / 30 = 16. A width of no characters must not
    // lead to a division by zero; it counts as one pixel for each.
    EXPECT_EQ(position.windowCharacters(), QSizeF(640, 16));
}
