/*
 * Checks the link that takes DMX universes from consoles and polls them, with real packets between
 * two test hosts. vislink_receive sorts a universe into the main or the second buffer by its flags
 * and, in the multi-console mode, by the slot of its sender. vislink_send_poll sends the polls and
 * sorts the slots. Timing depends on engine_tick, which the tests move themselves, so no waiting
 * is needed for the timeouts.
 */
#include "sceniva/scene/link/console_link.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "tests/support/log_capture.h"
#include "tests/support/two_hosts.h"

namespace
{

constexpr int UNIVERSES = 20;
constexpr int LINK_PORT = 4912, POLL_PORT = 4913;
constexpr int UNIVERSE_PACKET = 547;

class ConsoleLinkTest : public testing::Test
{
protected:
    ConsoleLinkTest()
    {
        engine_set_universes(UNIVERSES);
        // The engine gets bare pointers to these vectors below, so they must have their full size
        // first and not be resized later.
        for (std::vector<uint8_t> *buffer : {&main, &second})
            buffer->resize(size_t(channel_count));
        dmx_input_buffer = main.data();
        dmx_second_buffer = second.data();
        engine_tick = 67; // the first one that opens the socket
        vislink_receive(main.data());
    }

    // A universe full of one level.
    void send(const char *from, int universe, uint32_t flags, uint8_t level, int length = UNIVERSE_PACKET,
              int type = 8)
    {
        uint8_t packet[UNIVERSE_PACKET] = {};
        // The fields are little-endian: the type at 6, the universe at 10 and the flags at 12. The
        // levels start at 34, so a whole universe needs 34 + 512 = 546 bytes.
        put_le16(packet + 6, type);
        put_le16(packet + 10, universe);
        put_le32(packet + 12, flags);
        memset(packet + 34, level, 512);
        const int fd = hosts.socketThere(from, 0);
        TwoHosts::send(fd, "10.77.0.1", LINK_PORT, packet, length);
        close(fd);
        // Waits until the packet has been taken from the socket. This has to end for a refused
        // packet as well, so that a test can check the buffers afterwards.
        while (!vislink_receive(main.data()))
            usleep(1000);
    }

    // The only universe of a buffer that has this level; -1 when there is none.
    static int universeWith(uint8_t level, const std::vector<uint8_t> &buffer)
    {
        const auto from = std::find(buffer.begin(), buffer.end(), level);
        if (from == buffer.end())
            return -1;
        EXPECT_EQ(std::count(buffer.begin(), buffer.end(), level), 512);
        EXPECT_EQ((from - buffer.begin()) % 512, 0);
        return int((from - buffer.begin()) / 512);
    }

    std::vector<uint32_t> consoles() const
    {
        std::vector<uint32_t> found;
        for (int slot = 0; slot < CONSOLE_SLOTS; ++slot)
            found.push_back(vislink_console_address(slot) >> 24);
        return found;
    }

    void tick(int count)
    {
        for (int i = 0; i < count; ++i, ++engine_tick)
            vislink_send_poll();
    }

    TwoHosts hosts;
    LogCapture log;
    std::vector<uint8_t> main, second;
};

} // namespace

TEST_F(ConsoleLinkTest, PutsEachUniverseWhereItsFlagsSay)
{
    // Each console gets 4 universes in the second buffer. Flag 1 picks that buffer with the number
    // unchanged, and flag 2 adds the place of the console: universe 2 from the second one lands at
    // 1 * 4 + 2 = 6.
    vislink_set_console_universes(4, 1);
    send("10.77.0.2", 3, 0, 10);
    EXPECT_EQ(universeWith(10, main), 3);
    send("10.77.0.2", 3, 1, 11);
    EXPECT_EQ(universeWith(11, second), 3);
    send("10.77.0.2", 0, 2, 12);
    EXPECT_EQ(universeWith(12, second), 0);
    send("10.77.0.3", 2, 3, 13); // by its console, whatever the other flag says
    EXPECT_EQ(universeWith(13, second), 6);
}

TEST_F(ConsoleLinkTest, IgnoresWhatIsNoUniverseOfIts)
{
    vislink_set_console_universes(15, 1);
    // Gives the two consoles their slots 0 and 1 before the buffers are copied for comparison.
    send("10.77.0.2", 0, 2, 1);
    send("10.77.0.3", 0, 2, 2);
    const auto mainBefore = main, secondBefore = second;
    // 545 is one byte short of the header and 512 levels.
    for (int length : {1, 8, 34, 545})
        send("10.77.0.2", 1, 0, 77, length);
    send("10.77.0.2", 1, 0, 77, UNIVERSE_PACKET, 1);
    send("10.77.0.2", UNIVERSES, 0, 77);
    send("10.77.0.2", 0xffff, 1, 77);
    send("10.77.0.3", 5, 2, 77); // 15 + 5
    EXPECT_EQ(main, mainBefore);
    EXPECT_EQ(second, secondBefore);
}

TEST_F(ConsoleLinkTest, SortsConsolesOnceAndGivesAwayTheSlotOfALostOne)
{
    vislink_set_console_universes(4, 1);
    EXPECT_EQ(vis_dmx_buffer(), dmx_second_buffer);
    EXPECT_EQ(vis_preview_dmx_buffer(), dmx_input_buffer);
    for (const char *ip : {"10.77.0.5", "10.77.0.3", "10.77.0.4"})
        send(ip, 0, 2, 1);
    EXPECT_THAT(consoles(), testing::ElementsAre(5, 3, 4, 0));
    // The slots were given in the order of arrival and are now sorted by address. The console that
    // comes later is put at the end and stays there.
    tick(40);
    EXPECT_THAT(consoles(), testing::ElementsAre(3, 4, 5, 0));
    send("10.77.0.2", 0, 2, 1);
    EXPECT_THAT(consoles(), testing::ElementsAre(3, 4, 5, 2));

    int slot = -1;
    const uint32_t fifth = address("10.77.0.6");
    EXPECT_FALSE(vislink_find_slot(fifth, &slot));
    // Asked twice on purpose: the full slots may be logged only once.
    EXPECT_FALSE(vislink_find_slot(fifth, &slot));
    EXPECT_EQ(log.lines().count("No free MC SWYG"), 1);
    engine_tick += 300;
    for (const char *ip : {"10.77.0.2", "10.77.0.3", "10.77.0.5"})
        send(ip, 0, 2, 1);
    engine_tick += 100;
    EXPECT_FALSE(vislink_find_slot(fifth, &slot)); // frees the lost one's
    EXPECT_TRUE(vislink_find_slot(fifth, &slot));
    EXPECT_THAT(consoles(), testing::ElementsAre(3, 6, 5, 2));
    EXPECT_TRUE(log.lines().contains("MC SWYG - freed up lost console 1"));

    vislink_set_console_universes(0, 0);
    EXPECT_EQ(vis_dmx_buffer(), dmx_input_buffer);
    EXPECT_EQ(vis_preview_dmx_buffer(), nullptr);
}

TEST_F(ConsoleLinkTest, PollsEverySixthTickInTheMultiConsoleMode)
{
    const int listener = hosts.socketThere("10.77.0.255", POLL_PORT);
    tick(20);
    vislink_set_console_universes(4, 0x1234);
    // Three polls fit into 13 ticks only if the first is sent at once: on the 1st, the 7th and the
    // 13th. The 20 ticks before and after run outside the multi-console mode and must send none.
    tick(13);
    vislink_set_console_universes(0, 0);
    tick(20);
    for (int i = 0; i < 3; ++i) {
        uint8_t poll[100];
        ASSERT_EQ(TwoHosts::receive(listener, poll, sizeof poll), 36);
        EXPECT_EQ(memcmp(poll, "SWYG\1\0\11\0\44\0", 10), 0);
        // The second argument of vislink_set_console_universes is sent along in the poll.
        EXPECT_EQ(get_le16(poll + 32), 0x1234);
    }
    uint8_t more;
    EXPECT_EQ(TwoHosts::receive(listener, &more, 1), -1);
    close(listener);
}

TEST_F(ConsoleLinkTest, OpensAgainWhenTheNetworkSettingsChange)
{
    // The change closes the open socket, and a new try is made only 67 ticks later. One tick less
    // still gives false.
    net_host_flags = NET_HOST_STRICT;
    EXPECT_FALSE(vislink_open_socket());
    engine_tick += 66;
    EXPECT_FALSE(vislink_open_socket());
    engine_tick += 1;
    EXPECT_TRUE(vislink_open_socket());
    net_console_ip = address("10.77.0.9"); // not this host's
    engine_tick += 67;
    EXPECT_FALSE(vislink_open_socket());
    // The address still isn't one of this host's, but with the loopback flag added the socket
    // opens all the same.
    net_host_flags = NET_HOST_STRICT | NET_HOST_LOOPBACK;
    engine_tick += 67;
    EXPECT_TRUE(vislink_open_socket());
}
