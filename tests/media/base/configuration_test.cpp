/*
 * Sets the media server's settings through a Configuration and looks for them in the status file,
 * in the engine's universes and in the levels that arrive. Each test has a data directory and a
 * pair of hosts of its own. A test that needs the engine calls initPlayerEngine first, but after
 * writing any file that the start has to read. The status file may be written a while after a
 * setter returns, so tests wait for it with comesTrue or let the Configuration go first.
 */
#include "media/src/base/configuration.h"

#include <QDir>
#include <QFile>
#include <QThread>
#include <atomic>
#include <gtest/gtest.h>

#include "engine/dmxnet/sacn/sacn_packet.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/program_status.h"
#include "media/src/base/engine_setup.h"
#include "tests/support/data_directory.h"
#include "tests/support/full_disk.h"
#include "tests/support/media/recording_usb.h"
#include "tests/support/two_hosts.h"

namespace
{
// The engine of the media server, on a network and with a data directory of its own.
class ConfigurationTest : public testing::Test
{
protected:
    ConfigurationTest()
    {
        QDir::setCurrent(data.path());
        // A relative path, so the current folder has to be changed before.
        QDir().mkpath("user/firmware");
    }
    // Gives the file from its E1 line on. The + 1 steps over the line break that was searched for;
    // where none is found, -1 + 1 is 0 and the whole file comes back.
    QByteArray settings() const
    {
        const QByteArray file = data.read(VENDREL_STATUS_FILE);
        return file.mid(file.indexOf("\nE1,") + 1);
    }

    DataDirectory data;
    TwoHosts hosts;
};

// One packet with one level, to the group of its universe.
void send_sacn(const TwoHosts &hosts, int universe, uint8_t level)
{
    uint8_t packet[SACN_HEADER_SIZE + 1];
    const uint8_t cid[SACN_CID_SIZE] = {1};
    sacn_init_packet(packet, cid, "desk", SACN_DEFAULT_PRIORITY, universe, 1, 0, 0);
    packet[SACN_HEADER_SIZE] = level;
    // Holds for universes up to 255, which are the last part of the address: 18 gives
    // 239.255.0.18.
    const QByteArray group = "239.255.0." + QByteArray::number(universe);
    TwoHosts::send(hosts.socketThere("10.77.0.2", SACN_PORT), group, SACN_PORT, packet, sizeof packet);
}
} // namespace

TEST_F(ConfigurationTest, TellsWhenASettingCannotBeKept)
{
    ASSERT_TRUE(initPlayerEngine());
    // Atomic, since the signal may come from a thread that saves.
    std::atomic<int> failures = 0;
    {
        // Declared before the Configuration and so destroyed after it: the disk is still full when
        // the last save ends. The count is read only after both are gone.
        const FullDisk full;
        Configuration configuration;
        QObject::connect(&configuration, &Configuration::saveFailed, [&failures] { ++failures; });
        configuration.setDmxUniverse(3);
    }
    EXPECT_EQ(failures, 1);
}

// Universe, offset and protocol are each set to a good value and then to one just past the range,
// which must not replace it.
TEST_F(ConfigurationTest, KeepsEachSettingAtOnce)
{
    ASSERT_TRUE(initPlayerEngine());
    EXPECT_FALSE(statusFileWasRead);
    Configuration configuration;
    configuration.setDmxUniverse(255);
    configuration.setDmxUniverse(256);
    configuration.setDmxChannelOffset(512);
    configuration.setDmxChannelOffset(513);
    configuration.setDmxProtocol(DMX_PATHPORT);
    configuration.setDmxProtocol(DMX_PROTOCOL_COUNT);
    configuration.setAudioDevice(7);
    configuration.setAudioDevice(8);
    configuration.setScreenSetting(2);
    configuration.setScreenSetting(4);
    configuration.windowGeometryChanged(QRect(1, 2, 3, 4)); // isn't followed yet
    configuration.setWindowRect(QRect(-1920, 0, 800, 600));
    // The third word is 255 * 512 = 0x1FE00. The next four are the window: -1920 in two's
    // complement, 0, 0x320 = 800 and 0x258 = 600. The last is the offset, 512 = 0x200.
    const char *expected = "E1,00000078,00000002,0001fe00,fffff880,00000000,00000320,00000258,"
                           "3c000002,000000ff,01000002,00000000,00000200,";
    EXPECT_TRUE(comesTrue([&] { return settings().startsWith(expected); })) << settings().constData();

    // The second universe listens one above the first, so it reaches 256 although the setting
    // itself ends at 255.
    EXPECT_EQ(universe_in_address(1), 256);

    // Resets what is in memory, so that the values below come from the file.
    show_set_defaults();
    ASSERT_TRUE(status_read_capture_file(VENDREL_STATUS_FILE));
    EXPECT_EQ(configuration.dmxUniverse(), 255u);
    EXPECT_EQ(configuration.windowRect(), QRect(-1920, 0, 800, 600));
}

TEST_F(ConfigurationTest, WindowsOfOldFilesKeepTheirMenu)
{
    // Written before the engine starts, because the start reads it.
    data.write(VENDREL_STATUS_FILE, "V,0040,\"Vendrel 1\";\nE1,2,0,0,0,0,0,0,0,0,0,0,0;\n");
    ASSERT_TRUE(initPlayerEngine());
    EXPECT_TRUE(statusFileWasRead);
    EXPECT_TRUE(Configuration().hasOption(VO_OWN_MENU));
    // The first word was 2 in the file; with the menu option added it is 0x102.
    EXPECT_TRUE(settings().startsWith("E1,00000102,"));
}

// A console moves the server to another protocol and universe; the next packet there already counts.
TEST_F(ConfigurationTest, InputFollowsAConsoleAtOnce)
{
    ASSERT_TRUE(initPlayerEngine());
    Configuration configuration;
    QStringList order;
    QObject::connect(&configuration, &Configuration::dmxUniverseChanged, [&] { order += "universe"; });
    QObject::connect(&configuration, &Configuration::dmxProtocolChanged, [&] { order += "protocol"; });
    QObject::connect(&configuration, &Configuration::dmxChannelChanged, [&] { order += "channel"; });
    QObject::connect(&configuration, &Configuration::networkSettingsChanged, [&] { order += "network"; });

    // The console names the protocol by its output flag, which the server turns into the matching
    // input.
    configuration.setDMXConfig(UF_SACN_OUT, 17, 512, true);
    // There is no channel signal: 512 isn't taken, and the channel stays 0.
    EXPECT_EQ(order, QStringList({"protocol", "universe", "network"}));
    EXPECT_EQ(universe_flags[0], UF_ENABLED | UF_SACN_IN | 0x10);
    EXPECT_EQ(universe_flags[1], UF_ENABLED | UF_SACN_IN | 0x20);
    EXPECT_TRUE(configuration.hasOption(VO_QUICK_MODE));
    EXPECT_EQ(configuration.dmxChannel(), 0u);
    // The third word is 17 * 512 = 0x2200.
    EXPECT_TRUE(comesTrue([&] { return settings().startsWith("E1,00000800,00000001,00002200,"); }))
        << "for the next start, also after a power cut";

    // The setting counts universes from 0 and sACN from 1, so 17 listens to 18.
    send_sacn(hosts, 18, 200);
    // Gives the packet about a second to arrive, and stops as soon as the first level isn't 0.
    for (int pass = 0; pass < 100 && !dmx_input_buffer[0]; ++pass) {
        QThread::msleep(10);
        runEngineTick();
    }
    EXPECT_EQ(dmx_input_buffer[0], 200);

    configuration.setDMXConfig(UF_SHOWNET_IN, 300, 3, false); // unknown ones change nothing
    EXPECT_EQ(configuration.dmxProtocol(), DMX_SACN);
    EXPECT_EQ(configuration.dmxUniverse(), 17u);
    // Each field is judged by itself: the channel and the quick mode of the same call are taken.
    EXPECT_EQ(configuration.dmxChannel(), 3u);
    EXPECT_FALSE(configuration.hasOption(VO_QUICK_MODE));

    const auto usb = RecordingUsb::install();
    // 0x2A is the 42 that is awaited below.
    usb->send(DRAVIK_LEVELS_IN, 0, "\x2a");
    configuration.setDmxProtocol(DMX_DRAVIK);
    EXPECT_EQ(universe_flags[0] & UF_ALL_INPUTS, 0u);
    // The comma runs one engine tick for each try, before the level is looked at.
    EXPECT_TRUE(comesTrue([] { return runEngineTick(), dmx_input_buffer[0] == 42; }));
    configuration.setDmxProtocol(DMX_ARTNET);
    // Leaving the protocol gives the USB interface back before the setter returns.
    EXPECT_EQ(usb->releases, 1);
}

TEST_F(ConfigurationTest, ItsAddressBecomesTheSystems)
{
    ASSERT_TRUE(initPlayerEngine());
    // In place of the system's commands.
    for (const char *name : {"ifdown", "ifup"}) {
        // Notes its own name and arguments in a file of the current folder, which is the data
        // directory.
        data.write(name, "#!/bin/sh\necho $(basename $0) $* >> commands\n");
        QFile::setPermissions(data.path(name), QFile::ReadOwner | QFile::ExeOwner);
    }
    // In front, so that the scripts are found before the system's commands; the rest of the path
    // stays, because the scripts need basename.
    qputenv("PATH", data.path().toUtf8() + ':' + qgetenv("PATH"));
    data.write("interfaces", "old");

    Configuration configuration;
    configuration.interfacesFile = data.path("interfaces");
    int changes = 0;
    QObject::connect(&configuration, &Configuration::networkSettingsChanged, [&] { ++changes; });
    // The same address and mask as before, so nothing may be signalled or written.
    configuration.setNetwork(QHostAddress("10.77.0.1"), configuration.subnetMask());
    EXPECT_EQ(changes, 0);
    EXPECT_EQ(data.read("interfaces"), "old");

    configuration.setNetwork(QHostAddress("10.77.0.1"), QHostAddress("255.0.0.0"));
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(data.read("interfaces").contains("\naddress 10.77.0.1\nnetmask 255.0.0.0\npost-up "));
    // Just one pair of commands, so the first call ran none; the interface goes down before it
    // comes up.
    EXPECT_EQ(data.read("commands"), "ifdown eth0\nifup eth0\n");
    EXPECT_EQ(net_console_mask, address("255.0.0.0"));
}

TEST_F(ConfigurationTest, ADamagedWindowSizeIsNotBelieved)
{
    Configuration configuration;
    configuration.setWindowRect({-1920, 5, 3840, 1080});
    EXPECT_EQ(configuration.windowRect(), QRect(-1920, 5, 3840, 1080));
    // Set past the setter, as a damaged file would leave it. The size is replaced as a whole: the
    // height of 1080 goes too, while the position stays.
    identity_words[IDENTITY_WINDOW_WIDTH] = 0x7fffffff;
    EXPECT_EQ(configuration.windowRect(), QRect(-1920, 5, 600, 440));
    // This is -2147483648 as a signed number. The position too is replaced as a whole, although x
    // was still good.
    identity_words[IDENTITY_WINDOW_Y] = 0x80000000;
    EXPECT_EQ(configuration.windowRect(), QRect(20, 30, 600, 440));
}
