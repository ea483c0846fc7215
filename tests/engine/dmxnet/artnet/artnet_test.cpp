#include "engine/dmxnet/artnet/artnet.h"

#include <gtest/gtest.h>

#include "engine/dmxnet/artnet/artnet_messages.h"
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/artnet/artnet_rdm.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/level_ports.h"
#include "engine/dmxnet/output_round.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/support/log_capture.h"
#include "tests/support/two_hosts.h"

namespace
{
constexpr uint32_t PEER = 0x02004D0A; // 10.77.0.2

std::vector<uint8_t> dmx_packet(int address, int level, int length = 512)
{
    std::vector<uint8_t> packet(530, uint8_t(level));
    memcpy(packet.data(), "Art-Net\0\0\x50\0\x0e\0", 14);
    put_le16(packet.data() + 14, address);
    put_be16(packet.data() + 16, length);
    return packet;
}

void receive(const std::vector<uint8_t> &packet, Input *input)
{
    artnet_receive_packet(packet.data(), int(packet.size()), PEER, input->buffer());
}

struct Reply {
    int bind_index = 0;
    int ports = 1;
    int port_type = 0x80;
    int address = 0; // of the first port
    const char *name = "node";
    uint32_t ip = PEER;
};

void reply(const Reply &reply, int length = ARTNET_POLL_REPLY_SIZE)
{
    ArtNode node = {};
    memcpy(node.id, "Art-Net", 8);
    put_le16(node.op_code, ARTNET_POLL_REPLY);
    memcpy(node.ip, &reply.ip, 4);
    memcpy(node.short_name, reply.name, strlen(reply.name));
    memcpy(node.long_name, reply.name, strlen(reply.name));
    node.net_switch = uint8_t(reply.address >> 8);
    node.sub_switch = uint8_t(reply.address >> 4 & 0xF);
    put_be16(node.num_ports, reply.ports);
    for (int i = 0; i < 4; ++i) {
        node.port_types[i] = uint8_t(reply.port_type);
        node.sw_out[i] = uint8_t((reply.address & 0xF) + i);
    }
    node.bind_index = uint8_t(reply.bind_index);
    artnet_node_update(reinterpret_cast<const uint8_t *>(&node), length, reply.ip);
}

// The next Art-Net packet that the other host gets, without a poll.
std::vector<uint8_t> next_packet(int peer)
{
    for (;;) {
        std::vector<uint8_t> packet(2000);
        packet.resize(size_t(std::max(TwoHosts::receive(peer, packet.data(), int(packet.size())), 0)));
        if (packet.size() < 10 || get_le16(packet.data() + 8) != ARTNET_POLL)
            return packet;
    }
}
} // namespace

TEST(ArtNetReceive, TheFirstEnabledUniverseOfAnAddressGetsTheLevels)
{
    Input input(4, UF_ARTNET_IN);
    universe_set_in_address(2, 1);
    receive(dmx_packet(1, 9), &input);
    EXPECT_EQ(input.at(1, 512), 9);
    EXPECT_EQ(input.at(2, 1), 0);
    universe_flags[1] &= ~UF_ENABLED;
    receive(dmx_packet(1, 10), &input);
    EXPECT_EQ(input.at(1, 1), 9);
    EXPECT_EQ(input.at(2, 1), 10);

    receive(dmx_packet(300, 1), &input);
    EXPECT_EQ(artnet_universe_rx_count[300], 1u);
    EXPECT_EQ(artnet_universe_rx_count[44], 0u);
}

TEST(ArtNetReceive, TakesOnlyWhatCame)
{
    Input input(2, UF_ARTNET_IN);
    const struct {
        const char *what;
        int length, size, filled;
    } cases[] = {
        {"whole", 512, 530, 512},   {"longer than a universe", 600, 530, 512},
        {"short", 20, 530, 20},     {"claims too much", 512, 22, 4},
        {"no levels", 512, 18, 0},  {"cut in the header", 512, 17, 0},
        {"only a name", 512, 8, 0},
    };
    for (const auto &row : cases) {
        input.levels.assign(input.levels.size(), 0);
        std::vector<uint8_t> packet = dmx_packet(0, 5, row.length);
        packet.resize(size_t(row.size));
        receive(packet, &input);
        EXPECT_EQ(std::count(input.levels.begin(), input.levels.end(), 5), row.filled) << row.what;
    }
    std::vector<uint8_t> other = dmx_packet(1, 5);
    other[7] = 'x'; // another protocol on the same port
    receive(other, &input);
    EXPECT_EQ(input.at(1, 1), 0);
}

TEST(ArtNetNodes, RepliesOfOneNodeShareAnEntry)
{
    reply({.bind_index = 1, .ports = 4});
    reply({.bind_index = 3, .ports = 4, .address = 0x123});
    EXPECT_EQ(artnet_node_count(false), 1);
    EXPECT_EQ(artnet_node_entry(0)->bind_index, 3);
    EXPECT_EQ(artnet_node_port_count(0), 12);
    EXPECT_EQ(artnet_node_port(0, 3)->bind_index, 1);
    EXPECT_EQ(artnet_node_port(0, 4)->bind_index, 3);
    EXPECT_EQ(artnet_node_port_address(0, 5), 0x124);

    reply({.bind_index = 2, .ports = 8, .name = "second", .ip = PEER + 1});
    EXPECT_EQ(artnet_node_port_count(1), 1);
    uint32_t ip;
    EXPECT_EQ(artnet_node_ip_for_port_address(0, &ip, 1), 2);
    EXPECT_EQ(ip, PEER + 1);
    EXPECT_EQ(artnet_find_nodes_by_name("SECO", &ip), 1);
    EXPECT_EQ(ip, PEER + 1);
}

TEST(ArtNetNodes, TwoProgramsOfOneComputerKeepTheirPorts)
{
    for (int round = 0; round < 2; ++round) {
        reply({.ports = 4, .name = "Sceniva"});
        reply({.ports = 4, .address = 0x20, .name = "Vendrel"});
    }
    EXPECT_EQ(artnet_count_nodes_at_ip(PEER), 2);
    uint32_t ip = 0;
    for (const int address : {0, 0x21})
        EXPECT_EQ(artnet_node_ip_for_port_address(address, &ip, 0), 1) << address;
}

TEST(ArtNetNodes, ManyPortsAndShortRepliesStayInside)
{
    reply({.bind_index = 0, .ports = 255, .address = 0x10});
    EXPECT_EQ(artnet_node_port_count(0), 255);
    EXPECT_EQ(artnet_node_port(0, 64), nullptr);
    EXPECT_EQ(artnet_node_port_address(0, 63), 0x10);
    EXPECT_EQ(artnet_node_port_address(0, 200), 0x10 + 200);
    EXPECT_GE(artnet_flush_tod(0, ARTNET_ALL_UNIVERSES), 0);

    // Without the fields behind it, an old node has no ports.
    reply({.ip = PEER + 1}, 108);
    EXPECT_EQ(artnet_node_port_count(1), 0);
    for (uint32_t i = 2; i < 120; ++i)
        reply({.ip = PEER + i});
    EXPECT_EQ(artnet_node_count(false), 100);
}

TEST(ArtNetNodes, SilentNodesGoAndAreAskedAgain)
{
    TwoHosts hosts;
    Input input(2, UF_ARTNET_IN);
    ASSERT_EQ(artnet_open_socket(), 1);
    const int peer = hosts.socketThere("0.0.0.0", ARTNET_PORT);
    engine_tick = 10;
    reply({});
    engine_tick = 259;
    artnet_receive(input.buffer());
    EXPECT_EQ(artnet_node_count(false), 1);
    engine_tick = 344;
    artnet_receive(input.buffer());
    EXPECT_EQ(artnet_node_count(false), 0);

    for (int polls = 0; polls < 2; ++polls) {
        uint8_t packet[100];
        ASSERT_EQ(TwoHosts::receive(peer, packet, sizeof packet), 14);
        EXPECT_EQ(get_le16(packet + 8), ARTNET_POLL);
    }
}

TEST(ArtNetNodes, AnswerNamesTheProgramAndItsUniverses)
{
    TwoHosts hosts;
    Input input(6, UF_ARTNET_IN);
    dmxnet_program = DMXNET_SCENIVA;
    universe_set_in_address(3, 0x25);
    ASSERT_EQ(artnet_open_socket(), 1);
    const int peer = hosts.socketThere("0.0.0.0", ARTNET_PORT);
    const uint8_t poll[14] = "Art-Net\0\0\x20\0\x0e";
    TwoHosts::send(peer, "10.77.0.255", ARTNET_PORT, poll, sizeof poll);
    artnet_receive(input.buffer());

    std::vector<uint8_t> packet = next_packet(peer);
    ASSERT_EQ(packet.size(), 240u);
    const auto *node = reinterpret_cast<const ArtNode *>(packet.data());
    EXPECT_STREQ(node->short_name, "Tolvane Sceniva");
    EXPECT_STREQ(node->long_name, "Tolvane Sceniva");
    EXPECT_EQ(get_be16(node->num_ports), 4);
    EXPECT_EQ(node->sw_out[3], 0x25);

    // Who is in another network than the console's address can't reach that.
    net_console_ip = address("192.168.7.5");
    for (const char *told : {"192.168.7.5", "10.77.0.1"}) {
        artnet_send_poll_reply_checked(PEER);
        packet = next_packet(peer);
        uint32_t ip;
        memcpy(&ip, packet.data() + 10, sizeof ip);
        EXPECT_EQ(ip, address(told));
        level_ports.everywhere.set(0);
    }

    // With Art-Net 4 each universe answers for itself.
    option_artnet_type = ARTNET_V4_UNICAST;
    universe_flags[5] = UF_ENABLED | UF_SACN_IN;
    universe_set_in_address(5, 0x123);
    artnet_send_poll_reply_checked(PEER);
    for (int u = 0; u < 6; ++u)
        packet = next_packet(peer);
    node = reinterpret_cast<const ArtNode *>(packet.data());
    EXPECT_EQ(node->bind_index, 6);
    EXPECT_EQ(node->port_types[0], 0x80);
    EXPECT_EQ(node->good_output[0], 0x81);
    EXPECT_EQ(node->net_switch * 256 + node->sub_switch * 16 + node->sw_out[0], 0x123);

    option_artnet_type = ARTNET_NO_POLL;
    EXPECT_EQ(artnet_send_poll_reply_checked(PEER), 0);
}

TEST(ArtNetSend, NodesThatListenGetTheirUniverseAlone)
{
    TwoHosts hosts;
    Input input(2, UF_ARTNET_OUT);
    universe_set_out_address(1, 7);
    ASSERT_EQ(artnet_open_socket(), 1);
    const int peer = hosts.socketThere("10.77.0.2", ARTNET_PORT); // hears no broadcast
    reply({.address = 7});
    option_artnet_type = ARTNET_V4_UNICAST;
    engine_tick = 1; // universe 1 is due for a broadcast
    const std::vector<uint8_t> levels(1025, 3);
    dmx_packets_sent = 0;
    artnet_send_universe(1, levels.data(), input.buffer(), 0);
    EXPECT_EQ(dmx_packets_sent, 2u);
    engine_tick = 2;
    artnet_send_universe(1, levels.data(), input.buffer(), 0);
    EXPECT_EQ(dmx_packets_sent, 3u);
    for (int sequence : {1, 3}) { // the broadcast between them was the second
        const std::vector<uint8_t> packet = next_packet(peer);
        ASSERT_EQ(packet.size(), 530u);
        EXPECT_EQ(packet[12], sequence);
        EXPECT_EQ(get_le16(packet.data() + 14), 7);
        EXPECT_EQ(packet[529], 3);
    }
}

TEST(ArtNetSend, OnlyOneProgramCopiesToItsOwnMachine)
{
    TwoHosts hosts;
    Input input(1, UF_ARTNET_OUT);
    ASSERT_EQ(artnet_open_socket(), 1);
    net_host_flags = NET_HOST_STRICT;
    const std::vector<uint8_t> levels(512);
    const uint32_t elsewhere = address("192.168.1.1");
    dmxnet_program = DMXNET_VENDREL;
    EXPECT_EQ(artnet_send_dmx(levels.data(), elsewhere, 0, 0, true), 530);
    dmxnet_program = DMXNET_SCENIVA;
    EXPECT_EQ(artnet_send_dmx(levels.data(), elsewhere, 0, 0, true), -1);
    EXPECT_EQ(artnet_send_dmx(levels.data(), PEER, 0, 0, true), 530);
}

TEST(ArtNetRdm, DeviceListsComeInBlocks)
{
    TwoHosts hosts;
    Input input(1, UF_ARTNET_OUT);
    ASSERT_EQ(artnet_open_socket(), 1);
    const int peer = hosts.socketThere("10.77.0.2", ARTNET_PORT);
    std::vector<uint64_t> uids;
    for (uint64_t i = 0; i < 450; ++i)
        uids.push_back(0x7FF000000000 + i);
    artnet_send_tod_data_checked(PEER, 0x105, uids.data(), 450);
    const int counts[] = {200, 200, 50};
    for (int block = 0; block < 3; ++block) {
        const std::vector<uint8_t> packet = next_packet(peer);
        ASSERT_EQ(packet.size(), size_t(29 + 6 * counts[block]));
        EXPECT_EQ(packet[26], block);
        EXPECT_EQ(get_be16(packet.data() + 24), 450);
        EXPECT_EQ(get_be32(packet.data() + 30), uint32_t(block * 200));
    }
}

TEST(ArtNetRdm, ANodeOwesAsManyListsAsItHasPorts)
{
    TwoHosts hosts;
    Input input(1, UF_ARTNET_OUT);
    ASSERT_EQ(artnet_open_socket(), 1);
    reply({.ports = 3});
    EXPECT_GT(artnet_flush_tod(0, ARTNET_ALL_UNIVERSES), 0);
    std::vector<uint8_t> list(28);
    memcpy(list.data(), "Art-Net\0\0\x81\0\x0e", 12);
    list[27] = 200; // claims devices that didn't come
    for (int expected : {0, 0, 1}) {
        receive(list, &input);
        EXPECT_EQ(artnet_tod_pending_expire(), expected);
    }
    artnet_flush_tod(0, ARTNET_ALL_UNIVERSES);
    engine_tick += 667;
    EXPECT_EQ(artnet_tod_pending_expire(), 1);
}

TEST(ArtNetMessages, TimecodeRepeatsOnlyAfterASecond)
{
    TwoHosts hosts;
    Input input(1, UF_ARTNET_IN);
    ASSERT_EQ(artnet_open_socket(), 1);
    const int peer = hosts.socketThere("0.0.0.0", ARTNET_PORT);
    const uint32_t time = (((1 * 60) + 2) * 60 + 3) * 100 + 24; // 01:02:03 frame 24
    EXPECT_EQ(artnet_send_timecode(0, time, 0), 20);
    EXPECT_EQ(artnet_send_timecode(0, time, 0), 0);
    engine_tick += 34;
    EXPECT_EQ(artnet_send_timecode(0, time, 0), 20);
    const std::vector<uint8_t> packet = next_packet(peer);
    ASSERT_EQ(packet.size(), 20u);
    EXPECT_EQ((std::vector<uint8_t>(packet.begin() + 14, packet.begin() + 19)),
              (std::vector<uint8_t>{24, 3, 2, 1, 1}));
}

TEST(OutputRound, StartsWithAnotherUniverseEachTime)
{
    const struct {
        int round, universes, rate, first;
    } cases[] = {
        {0, 18, RATE_MIXED_ORDER, 0},
        {1, 18, RATE_MIXED_ORDER, 6},
        {2, 18, RATE_MIXED_ORDER, 12},
        {3, 18, RATE_MIXED_ORDER, 0},
        {0, 12, RATE_MIXED_ORDER, 6},
        {1, 12, RATE_MIXED_ORDER, 0},
        {1, 18, 0, 0},
    };
    for (const auto &row : cases)
        EXPECT_EQ(first_universe_of_round(uint64_t(row.round), row.universes, row.rate), row.first);
}

TEST(ArtNetRdm, AFloodOfDevicesGetsOnlyAShareOfEachPass)
{
    Input input(1, UF_ARTNET_IN);
    const LogCapture log;
    uint32_t uid = 0;
    const auto flood = [&](int packets) {
        std::vector<uint8_t> tod(28 + 200 * 6, 0);
        tod[27] = 200;
        for (int i = 0; i < packets; ++i) {
            for (size_t at = 28; at < tod.size(); at += 6)
                put_be32(&tod[at + 2], ++uid);
            artnet_receive_tod_data(tod.data(), int(tod.size()), PEER);
        }
        artnet_finish_tod_data();
    };
    flood(40);
    EXPECT_TRUE(rdm_find_device(1));
    EXPECT_FALSE(rdm_find_device(uid));
    EXPECT_LE(rdm_device_count, 2000);
    EXPECT_LT(log.lines().size(), 500);

    rdm_clear_table();
    flood(1);
    EXPECT_TRUE(rdm_find_device(uid));
}
