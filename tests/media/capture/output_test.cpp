#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sacn/sacn_packet.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"
#include "media/src/capture/output/dmx_output_engine.h"
#include "media/src/capture/output/pixel_run.h"
#include "tests/support/data_directory.h"
#include "tests/support/media/grid_show.h"
#include "tests/support/media/recording_usb.h"
#include "tests/support/source_tree.h"
#include "tests/support/two_hosts.h"

#include <QDirIterator>
#include <QMap>
#include <gtest/gtest.h>

using namespace ScreenCapture;

namespace
{
QImage pixelsOf(int width, std::initializer_list<QRgb> colours)
{
    QImage image(width, int(colours.size()) / width, QImage::Format_RGB32);
    std::ranges::copy(colours, reinterpret_cast<QRgb *>(image.bits()));
    return image;
}

void start(DMXOutputEngine &engine, const DmxSettings &settings,
           const QImage &image = pixelsOf(2, {0xff102030, 0xff405060}))
{
    engine.setSettings(settings);
    engine.enabled = true;
    DMXOutputEngine::outputAll(); // a grid tells its size only now
    engine.updatePixmap(QPixmap::fromImage(image));
    DMXOutputEngine::outputAll();
}

QByteArray nextDatagram(int fd)
{
    QByteArray packet(1000, 0);
    return packet.left(std::max(TwoHosts::receive(fd, packet.data(), packet.size()), 0));
}

QMap<QString, QByteArray> allFiles(const DataDirectory &data)
{
    QMap<QString, QByteArray> files;
    for (QDirIterator it(data.path(), QDir::Files, QDirIterator::Subdirectories); it.hasNext();) {
        const QString name = QDir(data.path()).relativeFilePath(it.next());
        files[name] = data.read(name);
    }
    return files;
}
} // namespace

TEST(PixelRun, LaysTheLettersOnTheChannels)
{
    const struct {
        const char *layout;
        int start, spacing;
        float intensity;
        const char *levels;
    } cases[] = {
        {"RGB", 1, 3, 1, "1020304050600000"}, {"DRGB", 1, 4, 0.5f, "ff081018ff202830"},
        {"BWR", 2, 4, 1, "0030001000600040"}, {"DD", 1, 2, 1, "2000500000000000"},
        {"RGB", 4, 3, 1, "0000001020304050"}, {"RGB", 0, 3, 1, "2030405060000000"},
    };
    for (const auto &c : cases) {
        std::vector<uint8_t> buffer(8);
        writeRun({.startAddress = c.start, .spacing = c.spacing}, c.layout,
                 pixelsOf(1, {0xff102030, 0xff405060}), c.intensity, buffer);
        EXPECT_EQ(QByteArray(reinterpret_cast<char *>(buffer.data()), 8).toHex(), c.levels) << c.layout;
    }
    for (const char *layout : {"", "rgb", "RGB "})
        EXPECT_FALSE(isPixelLayout(layout));
}

TEST(PixelRun, HasAUniverseForItsLastChannel)
{
    const int cases[][3] = {{0, 3, 0}, {170, 3, 1}, {171, 3, 2}, {341, 3, 2}, {683, 3, 5}, {385, 4, 4}};
    for (const auto &[pixels, letters, universes] : cases)
        EXPECT_EQ(
            runUniverses({.width = pixels, .height = 1, .startAddress = 1, .spacing = letters}, letters),
            universes)
            << pixels;
}

TEST(DmxOutput, SendsByArtNetAndByAcnAcrossUniverses)
{
    const TwoHosts hosts;
    const int artnet = hosts.socketThere("0.0.0.0", 6454), sacn = hosts.socketThere("0.0.0.0", 5568);
    ASSERT_TRUE(port_socket_join(sacn, address("239.255.0.10"), address("10.77.0.2")));
    DMXOutputEngine first, second;
    start(first, {OUTPUT_ARTNET, 9, false, 2, 1, 508, 3});
    EXPECT_EQ(first.message(), "Transmitting (2 universes)");
    QByteArray packet = nextDatagram(artnet);
    EXPECT_EQ(packet.mid(14, 4).toHex() + packet.right(5).toHex(), "090002001020304050");
    EXPECT_EQ(nextDatagram(artnet).mid(14, 6).toHex(), "0a0002006000");

    start(second, {OUTPUT_SACN, 10, false, 2, 1, 1, 3});
    DMXOutputEngine::outputAll();
    EXPECT_EQ(second.message(), "Transmitting");
    for (int sequence : {0, 1}) {
        packet = nextDatagram(sacn);
        SacnData data;
        ASSERT_TRUE(sacn_parse_checked(reinterpret_cast<uint8_t *>(packet.data()), packet.size(), &data));
        EXPECT_EQ(std::tuple(data.universe, data.priority, data.sequence, data.slot_count),
                  std::tuple(10, 100, sequence, 512));
        EXPECT_EQ(packet.mid(126, 7).toHex(), "10203040506000");
    }
    start(first, {OUTPUT_ARTNET, 10, false, 1000, 1000, 1, 50});
    EXPECT_EQ(first.message(), "Transmitting (limited to 54 universes)");
}

// LED strips keep the last levels that came.
TEST(DmxOutput, WhatNoFeedUsesAnyMoreGoesDarkOnce)
{
    const TwoHosts hosts;
    const int artnet = hosts.socketThere("0.0.0.0", 6454), sacn = hosts.socketThere("0.0.0.0", 5568);
    for (const char *group : {"239.255.0.10", "239.255.0.11"})
        ASSERT_TRUE(port_socket_join(sacn, address(group), address("10.77.0.2")));
    // Each packet as its universe, "*" when it is lit, and "." when it ends the stream.
    const auto packets = [&] {
        std::string all;
        for (QByteArray packet; !(packet = nextDatagram(artnet)).isEmpty();)
            all += 'A' + std::to_string(packet[14]) + (packet.mid(18).count('\0') < 512 ? "* " : " ");
        for (QByteArray packet; !(packet = nextDatagram(sacn)).isEmpty();)
            all += 'S' + std::to_string(packet[114]) + (packet.mid(126).count('\0') < 512 ? "*" : "") +
                   (packet[112] ? ". " : " ");
        return all;
    };
    auto other = std::make_unique<DMXOutputEngine>();
    DMXOutputEngine engine;
    start(engine, {OUTPUT_ARTNET, 1, false, 2, 1, 508, 3});
    EXPECT_EQ(packets(), "A1* A2* ");
    start(*other, {OUTPUT_ARTNET, 2, false, 2, 1, 1, 3}); // a conflict, which the first one leaves
    EXPECT_EQ(packets(), "");
    start(engine, {OUTPUT_SACN, 10, false, 2, 1, 508, 3});
    EXPECT_EQ(packets(), "A2* A1 A2* S10* S11* S10* S11* ");
    start(engine, {OUTPUT_SACN, 11, false, 2, 1, 1, 3});
    EXPECT_EQ(packets(), "A2* A2* S11* S10 S10. S10. S10. S11* ");
    other.reset();
    engine.enabled = false;
    DMXOutputEngine::outputAll();
    DMXOutputEngine::outputAll();
    EXPECT_EQ(packets(), "A2 S11 S11. S11. S11. ");
}

TEST(DmxOutput, AConflictEndsWhenAFeedShrinksAndAMissingNetworkWhenOneIsChosen)
{
    const TwoHosts hosts;
    DMXOutputEngine first, second;
    const uint32_t own = std::exchange(net_console_ip, 0);
    start(first, {OUTPUT_SACN, 1, false, 200, 1, 1, 3});
    EXPECT_EQ(first.message(), "Could not open ACN socket");
    net_console_ip = own;
    start(second, {OUTPUT_SACN, 2, false, 2, 1, 1, 3});
    EXPECT_EQ(first.message(), "Universe conflict with another screen (uses 2 universes)");
    EXPECT_EQ(second.message(), "Universe conflict with another screen (uses 1 universes)");
    start(first, {OUTPUT_SACN, 1, false, 100, 1, 1, 3});
    EXPECT_EQ(first.message() + second.message(), "TransmittingTransmitting");
    start(first, {OUTPUT_SACN, 1});
    EXPECT_EQ(first.message(), "Grid size set to 0");
}

TEST(DmxOutput, TransmitsByUsbOnlyWhileTheInterfaceIsThere)
{
    const auto usb = RecordingUsb::install();
    usb->plugged = false;
    DMXOutputEngine first, second;
    start(first, {OUTPUT_DRAVIK, 1, false, 2, 1, 1, 3});
    EXPECT_EQ(first.message(), "Dravik not connected");
    usb->plugged = true;
    const QByteArray levels = QByteArray::fromHex("102030405060").leftJustified(512, 0);
    EXPECT_TRUE(comesTrue([&] { return DMXOutputEngine::outputAll(), usb->lastFrameIs(levels); }));
    EXPECT_EQ(first.message(), "Transmitting");
    start(second, {OUTPUT_DRAVIK, 1, false, 2, 1, 1, 3});
    EXPECT_EQ(first.message(), "More than one screen using Dravik");
}

TEST(DmxOutput, PlaysAGridOfTheSeventhUniverseAndWritesNoFile)
{
    const DataDirectory data;
    const TwoHosts hosts;
    const int artnet = hosts.socketThere("0.0.0.0", 6454);
    const QString show = data.path("show/wall.shw");
    data.write("show/status.dat", "the console's");
    ASSERT_TRUE(saveGridShow(show, source_path(LED_PAR), {6 * 512 + 1, 6 * 512 + 508}, 2));
    data.write("show/broken.shw", "no show");
    const auto before = allFiles(data);

    DMXOutputEngine engine;
    const std::tuple<QString, int, const char *> cases[] = {
        {data.path("show/broken.shw"), 1, "Could not load show file"},
        {show, 5101, "Grid number out of range"},
        {data.path("show"), 1, "Could not load show file"},
        {show, 2, "Grid does not exist in show file"},
        {show, 1, "Transmitting"},
    };
    for (const auto &[path, grid, message] : cases) {
        engine.setShowFile(path, grid);
        start(engine, {OUTPUT_ARTNET, 3, true});
        EXPECT_EQ(engine.message().toStdString(), message);
    }
    const QByteArray packet = nextDatagram(artnet);
    EXPECT_EQ(packet.mid(14, 8).toHex(), "03000200ff102030");
    EXPECT_EQ(packet.right(5).left(4).toHex(), "ff405060");
    EXPECT_TRUE(allFiles(data) == before);
    EXPECT_EQ(net_iface_table[NET_IFACE_PRIMARY].address, address("10.77.0.1"));
}

TEST(DmxOutput, ACellsChannelsOutsideTheBufferAreLeftOut)
{
    const ShowGrid grid = {
        {}, 1, 1, 1, {{0, 0, 2, -1, -1, -1, 3, {1, 2, 3}}, {0, 0, 0, -1, 9000, 0, 4, {5, 6}}}};
    std::vector<uint8_t> buffer(4);
    grid.write(pixelsOf(1, {0xff102030}), 1, buffer);
    EXPECT_EQ(buffer, (std::vector<uint8_t>{0x30, 6, 0, 0}));
}
