#include "engine/dmxnet/port_sockets.h"

#include <QThread>
#include <gtest/gtest.h>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/support/two_hosts.h"

namespace
{
constexpr int UNIVERSES = 400;
constexpr int ROUNDS = 3; // more than come between two passes of the engine

int sacn_packet(uint8_t *packet, int universe)
{
    const uint8_t cid[SACN_CID_SIZE] = {1};
    sacn_init_packet(packet, cid, "test", 100, universe + 1, 512, 0, 0);
    memset(packet + SACN_HEADER_SIZE, universe % 255 + 1, 512);
    return SACN_DATA_SIZE;
}

int artnet_packet(uint8_t *packet, int universe)
{
    memcpy(packet, "Art-Net\0\0\x50\0\x0e\0", 14);
    put_le16(packet + 14, universe);
    put_be16(packet + 16, 512);
    memset(packet + 18, universe % 255 + 1, 512);
    return 530;
}

// Of another program on this machine.
PortSockets open_others(int count, bool only_watches = false)
{
    constexpr PortKind SACN = {SACN_PORT, true, 0, 0x0010, 113};
    PortSockets others;
    dmxnet_program.only_watches = only_watches;
    port_sockets_open(&others, SACN, count, INADDR_ANY);
    dmxnet_program.only_watches = false;
    return others;
}

// Sends every universe at once to an address (or each to its group), then lets the engine read once.
void expect_all_arrive(const TwoHosts &hosts, const char *to, int port, int (*make)(uint8_t *, int),
                       int (*poll)(uint8_t *), Input *input)
{
    const int peer = hosts.socketThere("10.77.0.2", 0);
    for (int round = 0; round < ROUNDS; ++round) {
        for (int u = 0; u < UNIVERSES; ++u) {
            const std::string group =
                "239.255." + std::to_string((u + 1) / 256) + "." + std::to_string((u + 1) % 256);
            uint8_t packet[SACN_DATA_SIZE] = {};
            const int length = make(packet, u);
            TwoHosts::send(peer, to ? to : group.c_str(), port, packet, length);
        }
        QThread::msleep(20); // a busy machine delivers them a little later
    }
    input->levels.assign(input->levels.size(), 0);
    dmx_packets_received = 0;
    poll(input->buffer());
    EXPECT_EQ(dmx_packets_received, uint32_t(ROUNDS * UNIVERSES)) << (to ? to : "multicast");
    for (int u = 0; u < UNIVERSES; ++u)
        ASSERT_EQ(input->at(u, 512), u % 255 + 1) << u;
}
} // namespace

TEST(PortSockets, AllUniversesArriveBySacn)
{
    TwoHosts hosts;
    Input input(UNIVERSES, UF_SACN_IN);
    ASSERT_TRUE(sacn_open_socket());
    for (const char *to : {static_cast<const char *>(nullptr), "10.77.0.1", "10.77.0.255"})
        expect_all_arrive(hosts, to, SACN_PORT, sacn_packet, sacn_poll_input, &input);
}

TEST(PortSockets, AProgramThatWasFirstTakesNoUniverse)
{
    TwoHosts hosts;
    Input input(UNIVERSES, UF_SACN_IN);
    int other = sock_open_bound(SOCK_DGRAM, INADDR_ANY, SACN_PORT, SockSharing::ADDRESS_AND_PORT);
    ASSERT_TRUE(sacn_open_socket());
    expect_all_arrive(hosts, "10.77.0.1", SACN_PORT, sacn_packet, sacn_poll_input, &input);
    sock_close(&other);
}

TEST(PortSockets, LevelsComeBackWhenAnotherProgramLeaves)
{
    TwoHosts hosts;
    Input input(UNIVERSES, UF_SACN_IN);
    PortSockets first = open_others(3), second = open_others(1);
    ASSERT_TRUE(sacn_open_socket());
    PortSockets last = open_others(5);
    for (PortSockets *leaving : {&last, &first, &second}) {
        sacn_poll_input(input.buffer());
        port_sockets_close(leaving);
        engine_tick += 100;
        sacn_poll_input(input.buffer());
        expect_all_arrive(hosts, "10.77.0.1", SACN_PORT, sacn_packet, sacn_poll_input, &input);
    }
}

TEST(PortSockets, AMonitorTakesOnlyLevelsThatNoProgramNeeds)
{
    TwoHosts hosts;
    Input input(UNIVERSES, UF_SACN_IN);
    PortSockets before = open_others(1, true);
    ASSERT_TRUE(sacn_open_socket());
    PortSockets after = open_others(3, true);
    expect_all_arrive(hosts, "10.77.0.1", SACN_PORT, sacn_packet, sacn_poll_input, &input);

    static int seen;
    const auto count_seen = [](const PortSockets &monitor) {
        seen = 0;
        port_sockets_read(
            monitor, DATAGRAM_MAX,
            [](const uint8_t *, int, uint32_t source, uint8_t *) { seen += source == address("10.77.0.2"); },
            nullptr);
        return seen;
    };
    EXPECT_EQ(count_seen(before) + count_seen(after), 0);
    universe_flags[0] = 0;
    engine_set_universes(1); // the program needs no levels any more
    sacn_open_socket();
    uint8_t packet[SACN_DATA_SIZE] = {};
    const int length = sacn_packet(packet, 7);
    TwoHosts::send(hosts.socketThere("10.77.0.2", 0), "10.77.0.1", SACN_PORT, packet, length);
    QThread::msleep(20);
    EXPECT_EQ(count_seen(before) + count_seen(after), 1);
    port_sockets_close(&before);
    port_sockets_close(&after);
}

TEST(PortSockets, LevelsThatNobodyWantsHereAreLeftToTheProgramThatWasFirst)
{
    TwoHosts hosts;
    const int peer = hosts.socketThere("10.77.0.2", 0);
    for (const uint32_t input : {UF_SACN_IN, UF_ARTNET_IN}) {
        const bool wanted = input == UF_ARTNET_IN;
        int other = sock_open_bound(SOCK_DGRAM, INADDR_ANY, ARTNET_PORT, SockSharing::ADDRESS_AND_PORT);
        Input levels(UNIVERSES, input);
        ASSERT_EQ(artnet_open_socket(), 1);
        uint8_t packet[SACN_DATA_SIZE] = {};
        const int length = artnet_packet(packet, 7);
        TwoHosts::send(peer, "10.77.0.1", ARTNET_PORT, packet, length);
        QThread::msleep(20);
        artnet_poll_input(levels.buffer());
        EXPECT_EQ(levels.at(7, 1), wanted ? 8 : 0);
        uint32_t source;
        EXPECT_EQ(sock_recvfrom(other, packet, sizeof packet, &source), wanted ? -1 : length);
        sock_close(&other);
    }
}

TEST(PortSockets, AllUniversesArriveByArtNet)
{
    TwoHosts hosts;
    Input input(UNIVERSES, UF_ARTNET_IN);
    ASSERT_EQ(artnet_open_socket(), 1);
    for (const char *to : {"10.77.0.255", "255.255.255.255", "10.77.0.1"})
        expect_all_arrive(hosts, to, ARTNET_PORT, artnet_packet, artnet_poll_input, &input);
}
