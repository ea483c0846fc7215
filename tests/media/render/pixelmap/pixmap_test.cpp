/*
 * Loads pixel areas from a CSV file and checks the Art-Net packets that come out, or the log when
 * the file is bad. The fixture plays both partners of the Pixmap: it receives the accepted areas
 * and supplies the image for each of them. The numbered pixels of that image let a test tell which
 * pixel went to which channel. The network tests open a receiving socket on the far host first,
 * then the sender, then load and output.
 */
#include "media/src/render/pixelmap/pixmap.h"

#include <QDir>
#include <gtest/gtest.h>

#include "engine/dmxnet/artnet/artnet.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"
#include "tests/support/two_hosts.h"

namespace
{
// Pixel n is red n, green 1 and blue 2.
class PixmapTest : public testing::Test, public PixmapUser, public PixmapImageSource
{
protected:
    PixmapTest()
    {
        // loadSettings() takes no path, so the working directory has to be the one that load()
        // writes to.
        QDir::setCurrent(data.path());
        pixmap.users = {this};
        pixmap.source = this;
    }
    void setPixmaps(const QList<PixmapArea> &newAreas) override { areas = newAreas; }
    QImage pixmapImage(const PixmapArea &area) override
    {
        // A test that sets missingColumns gets an image narrower than the fixture asked for.
        QImage image(area.fixtureWidth - missingColumns, area.fixtureHeight, QImage::Format_RGB32);
        for (int i = 0; i < image.width() * image.height(); ++i)
            image.setPixel(i % image.width(), i / image.width(), qRgb(i, 1, 2));
        return image;
    }
    void load(const QByteArray &file)
    {
        data.write("pixmaps.csv", file);
        pixmap.loadSettings();
    }
    // The 512 levels expected in one packet: zeros up to the offset, three bytes for each pixel,
    // zeros to the end. With offset 500 and 4 pixels, 500 + 12 fills it exactly.
    static QByteArray universe_of(int offset, int first, int count)
    {
        QByteArray levels(offset, 0);
        // Built from a size and a char, the array keeps the zero byte of pixel 0.
        for (int i = first; i < first + count; ++i)
            levels += QByteArray(1, char(i)) + "\1\2";
        return levels.leftJustified(512, 0);
    }

    DataDirectory data;
    Pixmap pixmap;
    QList<PixmapArea> areas;
    int missingColumns = 0;
};
} // namespace

TEST_F(PixmapTest, SendsWholePixelsAndRunsOnIntoTheNextUniverse)
{
    const TwoHosts hosts;
    const int node = hosts.socketThere("0.0.0.0", 6454);
    artnet_open_socket();
    // The fields are universe, offset, fixture width and height, then left, top, width and height
    // in the picture. 200 pixels split into 170 and 30, as 170 * 3 = 510 and the last two channels
    // cannot hold a pixel. At offset 510 not one pixel fits, so universe 300 is skipped and 301
    // carries it.
    load("# a wall and two battens\r\n2,0,100,2,0,0,1,0.05\r\n7,500,10,1,0,0,1,0.1\r\n300,510,1,1,0,0,1,1");
    pixmap.output();
    const std::pair<int, QByteArray> expected[] = {{2, universe_of(0, 0, 170)},
                                                   {3, universe_of(0, 170, 30)},
                                                   {7, universe_of(500, 0, 4)},
                                                   {8, universe_of(0, 4, 6)},
                                                   {301, universe_of(0, 0, 1)}};
    for (const auto &[universe, levels] : expected) {
        uint8_t packet[600];
        ASSERT_EQ(TwoHosts::receive(node, packet, sizeof packet), 18 + 512);
        // The universe is sent low byte first: 301 arrives as 45 and 1.
        EXPECT_EQ(packet[14] | packet[15] << 8, universe);
        EXPECT_EQ(QByteArray(reinterpret_cast<char *>(packet) + 18, 512), levels) << universe;
    }
}

// A change between window and full screen clears the areas and loads them again.
TEST_F(PixmapTest, OnlyTheEndOfTheProgramDarkensWhatItHasLitOnce)
{
    const TwoHosts hosts;
    const int node = hosts.socketThere("0.0.0.0", 6454);
    artnet_open_socket();
    load("2,0,200,1,0,0,1,0.05");
    pixmap.output();
    // Universe 9 is loaded but never output, so it must not be darkened either.
    load("9,0,1,1,0,0,1,0.05");
    pixmap.clear();
    pixmap.end();
    // The second end() and the output() after it must send nothing.
    pixmap.end();
    load("2,0,200,1,0,0,1,0.05");
    pixmap.output();

    std::vector<std::pair<int, bool>> packets;
    uint8_t packet[600];
    // Green 1 and blue 2 make a lit packet non-zero even where red is 0.
    while (TwoHosts::receive(node, packet, sizeof packet) > 0)
        packets.emplace_back(packet[14],
                             std::any_of(packet + 18, packet + 530, [](int level) { return level; }));
    EXPECT_EQ(packets, (std::vector<std::pair<int, bool>>{{2, true}, {3, true}, {2, false}, {3, false}}));
}

TEST_F(PixmapTest, ABadFileCostsItsBadLinesOrAllItsAreas)
{
    const QByteArray good = "9,0,10,1,0,0,1,0.1\n";
    const struct {
        QByteArray more;
        int areas;
        const char *logged;
    } cases[] = {
        {"1,0,10,1,1,0,1,0.1", 1, "line 2: pixmap left side 1 outside the valid range 0 <= x < 1"},
        {"1,511,10,1,0,0,1,0.1", 1, "line 2: channel offset 511 outside the valid range 0 <= x <= 510"},
        {"1,0,10,1,0,0,nan,0.1", 1, "pixmap width nan"},
        {"1,0,4294967295,1,0,0,1,1", 1, "pixmap fixture width 4294967295"},
        {"x,0,10,1,0,0,1,0.1\n1,2,3\n", 2, "Pixmap uni 0[0] pix 10x1 pos (0.000,0.000 1.000x0.100)"},
        {"8,0,171,1,0,0,1,0.1", 0, "Pixmaps overlapped. Rejecting new settings"},
        {"10,0,8000,8000,0,0,1,1", 0, "more than"},
        {good.repeated(2000), 0, "more than"},
        {good.repeated(100'000), 0, "too large"},
        {QByteArray(",,,,,,,\n").repeated(5000), 0, "too many bad lines"},
        {QByteArray(9, 0), 0, "no text"},
    };
    for (const auto &bad : cases) {
        const LogCapture log;
        load(good + bad.more);
        EXPECT_EQ(areas.size(), bad.areas) << bad.logged;
        EXPECT_EQ(log.lines().filter(bad.logged).size(), 1) << bad.logged;
    }
}

TEST_F(PixmapTest, DoesNotReadAnImageOfAnotherSize)
{
    const LogCapture log;
    load("1,0,100,1,0,0,1,1");
    // The image is now 10 pixels wide for a fixture of 100; reading it by the fixture's width
    // would run past its end.
    missingColumns = 90;
    pixmap.output();
    EXPECT_EQ(log.lines().filter("Wrong pixmap image format Format_Invalid").size(), 1);
}
