/*
 * Checks which source's levels reach a universe, which packets are turned down, and what goes out
 * to nodes and a visualiser. Tests of the rules between sources hand packets straight to
 * sacn_receive_packet() and move engine_tick by hand to let a source fall silent. Those about
 * addresses and network changes set up TwoHosts, send through real sockets and read with
 * sacn_poll_input(). Levels are read back from an Input, by universe from 0 and slot from 1.
 */
#include "engine/dmxnet/sacn/sacn.h"

#include <cstring>
#include <functional>
#include <gtest/gtest.h>

#include "engine/dmxnet/adapter.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/output_round.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/support/log_capture.h"
#include "tests/support/two_hosts.h"

namespace
{
// A data packet for sACN universe 1 with all its slots at one level.
struct Packet {
    // The source number becomes the first byte of the CID and the rest stays zero, so two packets
    // with the same number come from the same source.
    Packet(int source, int priority, int level, int count = 512)
    {
        const uint8_t cid[SACN_CID_SIZE] = {uint8_t(source)};
        bytes.resize(size_t(SACN_HEADER_SIZE + count));
        sacn_init_packet(bytes.data(), cid, "test", priority, 1, count, 0, 0);
        memset(bytes.data() + SACN_HEADER_SIZE, level, size_t(count));
    }
    void receive(Input *input) const
    {
        sacn_receive_packet(bytes.data(), int(bytes.size()), 9, input->buffer());
    }
    std::vector<uint8_t> bytes;
};
} // namespace

TEST(SacnReceive, TheHighestPriorityRulesUntilItFallsSilent)
{
    Input input(2, UF_SACN_IN);
    engine_tick = 1000;
    Packet(1, 100, 10).receive(&input);
    EXPECT_EQ(input.at(0, 512), 10);
    Packet(2, 150, 20).receive(&input);
    Packet(1, 100, 11).receive(&input);
    EXPECT_EQ(input.at(0, 1), 20);
    EXPECT_EQ(input.at(1, 1), 0);

    // Source 2 was last heard at tick 1000. At 1066 it still rules; at 1067 it has been silent too
    // long and the lower priority gets through.
    engine_tick += 66;
    Packet(1, 100, 12).receive(&input);
    EXPECT_EQ(input.at(0, 1), 20);
    engine_tick += 1;
    Packet(1, 100, 13).receive(&input);
    EXPECT_EQ(input.at(0, 1), 13);

    Packet(3, 250, 30).receive(&input); // counts as 200
    // If 250 counted as it stands, source 3 would keep the universe at 30. Cut to 200 it is level
    // with source 4, and between equals the later packet wins.
    Packet(4, 200, 40).receive(&input);
    EXPECT_EQ(input.at(0, 1), 40);
    EXPECT_EQ(universe_rx_tick[0], engine_tick); // whatever their priority
    engine_tick += 1;
    Packet(1, 90, 14).receive(&input);
    EXPECT_EQ(input.at(0, 1), 40);
    EXPECT_EQ(universe_rx_tick[0], engine_tick); // else its network port would count as silent
}

TEST(SacnReceive, EqualPrioritiesTakeTurnsOrMerge)
{
    for (bool merged : {false, true}) {
        Input input(1, UF_SACN_IN);
        sacn_open_socket(); // forgets the sources
        dmxnet_program.merge_equal_sources = merged;
        // The second source sends just 100 slots. Slot 1 has 0 against 40 and ends at 40 either
        // way; slot 2 has 50 against 40, so merging keeps 50 and taking turns gives 40. Slot 101
        // comes from the first source alone and stays at 50.
        Packet first(1, 100, 50), second(2, 100, 40, 100);
        first.bytes[SACN_HEADER_SIZE] = 0;
        first.receive(&input);
        second.receive(&input);
        EXPECT_EQ(input.at(0, 1), 40);
        EXPECT_EQ(input.at(0, 2), merged ? 50 : 40);
        EXPECT_EQ(input.at(0, 101), 50);

        // A third source above them rules alone.
        Packet(3, 120, 5).receive(&input);
        second.receive(&input);
        EXPECT_EQ(input.at(0, 2), 5);
    }
}

TEST(SacnReceive, ASixthSourceWaitsForAPlace)
{
    Input input(1, UF_SACN_IN);
    engine_tick = 10;
    for (int source = 1; source <= 5; ++source)
        Packet(source, 100, source).receive(&input);
    // Five sources fill the places, and even a higher priority doesn't push one out. After 67
    // ticks the others count as silent and a place is free.
    Packet(6, 200, 99).receive(&input);
    EXPECT_EQ(input.at(0, 1), 5);
    engine_tick += 67;
    Packet(6, 200, 99).receive(&input);
    EXPECT_EQ(input.at(0, 1), 99);
}

TEST(SacnReceive, TakesOnlyWhatCame)
{
    Input input(2, UF_SACN_IN);
    const Packet good(1, 100, 10);
    // A whole packet has 638 bytes: a header of 126, with the start code as its last byte at 125,
    // and 512 slots. So 130 bytes leave four slots. Offset 113 holds the universe and 123 the
    // property count; a count larger than the packet must not lead to reading past its end.
    const struct {
        const char *what;
        int at, value; // a changed 16-bit field, or none
        int length;
        int filled; // slots that change
    } cases[] = {
        {"whole", -1, 0, 638, 512},
        {"ends after slot 4", -1, 0, 130, 4},
        {"ends before the start code", -1, 0, 125, 0},
        {"ends in the header", -1, 0, 124, 0},
        {"empty", -1, 0, 0, 0},
        {"property count 0", 123, 0, 638, 0},
        {"property count 65535", 123, 0xFFFF, 638, 512},
        {"another start code", 125, 0xCC00, 638, 0},
        {"no preamble", 0, 0, 638, 0},
        {"another vector", 20, 5, 638, 0},
        {"universe 0", 113, 0, 638, 0},
    };
    for (const auto &row : cases) {
        input.levels.assign(input.levels.size(), 0);
        std::vector<uint8_t> bytes(good.bytes.begin(), good.bytes.begin() + row.length);
        if (row.at >= 0)
            put_be16(bytes.data() + row.at, row.value);
        sacn_receive_packet(bytes.data(), row.length, 9, input.buffer());
        // The count covers both universes, so a level that lands in the wrong one shows as well.
        EXPECT_EQ(std::count(input.levels.begin(), input.levels.end(), 10), row.filled) << row.what;
    }
}

TEST(SacnReceive, OwnPacketsOnlyWithLoopback)
{
    Input input(1, UF_SACN_IN);
    uint8_t packet[SACN_DATA_SIZE];
    std::vector<uint8_t> output(512, 77);
    sacn_build_data(packet, 0, 0, output.data());
    sacn_receive_packet(packet, sizeof packet, 9, input.buffer());
    EXPECT_EQ(input.at(0, 1), 0);
    net_host_flags = NET_HOST_LOOPBACK;
    sacn_receive_packet(packet, sizeof packet, 9, input.buffer());
    EXPECT_EQ(input.at(0, 1), 77);
}

TEST(SacnReceive, AUniverseIsHeardAtItsNewAddress)
{
    TwoHosts hosts;
    Input input(1, UF_SACN_IN);
    ASSERT_TRUE(sacn_open_socket());
    const int peer = hosts.socketThere("10.77.0.2", 0);
    universe_set_in_address(0, 9);
    // This poll lets the socket join the group of the new address. A multicast sent before that
    // would not be delivered. Address 9 counts from 0 and is universe 10 on the wire.
    sacn_poll_input(input.buffer());
    Packet packet(1, 100, 33);
    put_be16(packet.bytes.data() + 113, 10);
    TwoHosts::send(peer, "239.255.0.10", SACN_PORT, packet.bytes.data(), SACN_DATA_SIZE);
    sacn_poll_input(input.buffer());
    EXPECT_EQ(input.at(0, 1), 33);
}

TEST(SacnReceive, LevelsGoOnAfterTheNetworkChanged)
{
    const TwoHosts hosts;
    const LogCapture log;
    Input input(30, UF_SACN_IN); // more than one socket's groups
    engine_tick = 1000;
    ASSERT_TRUE(sacn_open_socket());

    // Deleting one end of a veth pair removes the other end, the address and the routes too, so
    // plugging in has to set up all of them again.
    const std::string plug = "ip link add stage0 type veth peer name peer0 && "
                             "ip link set stage0 up && ip link set peer0 up && "
                             "ip addr add 10.77.0.1/24 dev stage0 && ip route add 224.0.0.0/4 dev stage0";
    const struct {
        const char *what;
        std::string commands;
        bool load_show; // opens the sockets
        const char *to;
    } steps[] = {
        {"replugged", "ip link del stage0 && " + plug, false, "239.255.0.1"},
        {"new address",
         "ip addr add 10.78.0.1/24 dev stage0 && ip addr del 10.77.0.1/24 dev stage0 && "
         "ip route replace 224.0.0.0/4 dev stage0",
         true, "239.255.0.1"},
        {"unplugged", "ip link del stage0", true, "127.0.0.1"},
        {"plugged in", plug, false, "239.255.0.1"},
    };
    int level = 0;
    for (const auto &step : steps) {
        ASSERT_EQ(system(step.commands.c_str()), 0) << step.what;
        engine_tick += 40;
        EXPECT_TRUE(!step.load_show || sacn_open_socket()) << step.what;
        // The engine gets one poll to notice the change before the packet is sent; the second poll
        // reads it.
        sacn_poll_input(input.buffer());
        EXPECT_EQ(net_adapter_trouble().empty(), strcmp(step.what, "unplugged") != 0) << step.what;

        int sender = sock_open_bound(SOCK_DGRAM, 0, 0);
        const Packet packet(1, 100, ++level);
        TwoHosts::send(sender, step.to, SACN_PORT, packet.bytes.data(), SACN_DATA_SIZE);
        sock_close(&sender);
        sacn_poll_input(input.buffer());
        // The level goes up by one with each step, so one left over from the step before can't
        // pass.
        EXPECT_EQ(input.at(0, 1), level) << step.what;
    }
    EXPECT_EQ(log.lines().filter("Levels can't arrive: no network port has the address 10.77.0.1").size(), 1);
}

// The main desk repeats its levels only once a second: without its priority the backup's would play until
// then.
TEST(SacnReceive, SourcesStayWhileOtherThingsChange)
{
    const TwoHosts hosts;
    Input input(30, UF_SACN_IN);
    ASSERT_TRUE(sacn_open_socket());
    const int socket = sacn_socket;
    // This source isn't heard again, so its 20 survives just as long as the engine remembers its
    // priority. Once forgotten, the 10 of source 2 would show.
    Packet(1, 150, 20).receive(&input);
    int other = 0;
    const struct {
        const char *what;
        std::function<void()> change;
    } steps[] = {
        {"another program starts",
         [&] { other = sock_open_bound(SOCK_DGRAM, 0, SACN_PORT, SockSharing::ADDRESS_AND_PORT); }},
        {"it ends", [&] { sock_close(&other); }},
        {"another universe moves", [] { universe_set_in_address(1, 100); }},
        {"the console tells its universes", [] { sacn_open_socket(); }},
        {"more universes",
         [] {
             for (int u = 0; u < 30; ++u)
                 universe_set_in_address(u, u * 2);
         }},
        {"the port gets another address",
         [] {
             ASSERT_EQ(system("ip addr add 10.77.0.9/25 dev stage0 && ip addr del 10.77.0.1/24 dev stage0"),
                       0);
             net_console_ip = net_iface_table[NET_IFACE_PRIMARY].address = address("10.77.0.9");
             sacn_open_socket();
         }},
    };
    for (const auto &step : steps) {
        step.change();
        // Six steps of 10 ticks make 60, less than the 66 for which a silent source still rules. A
        // seventh step would let source 1 lapse and fail the test.
        engine_tick += 10;
        sacn_poll_input(input.buffer());
        Packet(2, 100, 10).receive(&input);
        EXPECT_EQ(input.at(0, 1), 20) << step.what;
        EXPECT_EQ(sacn_socket, socket) << step.what;
    }
    // The groups follow all the same.
    Packet moved(3, 100, 77);
    // Universe 29 was moved to 29 * 2 = 58, which is 59 on the wire.
    put_be16(&moved.bytes[113], 59);
    TwoHosts::send(hosts.socketThere("10.77.0.2", 0), "239.255.0.59", SACN_PORT, moved.bytes.data(),
                   SACN_DATA_SIZE);
    sacn_poll_input(input.buffer());
    EXPECT_EQ(input.at(29, 1), 77);
}

TEST(SacnSend, AVisualiserGetsWhatGoesToOthersAlone)
{
    TwoHosts hosts;
    Input input(1, UF_SACN_OUT);
    universe_nets[0] = UN_VISUALISER;
    option_visualiser_ip = address("10.77.0.3");
    ASSERT_TRUE(sacn_open_socket());
    const int node = hosts.socketThere("10.77.0.2", SACN_PORT);
    const int visualiser = hosts.socketThere("10.77.0.3", SACN_PORT);
    const std::vector<uint8_t> levels(512, 7);
    uint8_t packet[1000];

    // A multicast universe reaches it anyway, so it gets no copy of its own.
    EXPECT_EQ(sacn_send_universe_checked(0, levels.data(), input.buffer(), 0), 1);
    // Now the levels go to one host alone, where the visualiser wouldn't hear them, so it has to
    // get a copy.
    uni_unicast_ip2[0] = address("10.77.0.2");
    EXPECT_EQ(sacn_send_universe_checked(0, levels.data(), input.buffer(), 0), 1);
    ASSERT_EQ(TwoHosts::receive(visualiser, packet, sizeof packet), SACN_DATA_SIZE);
    // Byte 111 is the sequence number. The visualiser's copy and the node's packet take one each,
    // 1 and 2.
    EXPECT_EQ(packet[111], 1); // the first packet was the multicast
    ASSERT_EQ(TwoHosts::receive(node, packet, sizeof packet), SACN_DATA_SIZE);
    EXPECT_EQ(packet[111], 2);
}

TEST(SacnSend, AVisualiserOnThisMachineGetsItToo)
{
    const TwoHosts hosts;
    const LogCapture log;
    Input input(1, UF_SACN_OUT);
    universe_nets[0] = UN_VISUALISER;
    uni_setup_subnets[0] = US_VIS_LOCAL;
    option_visualiser_ip = address("10.77.0.1");
    option_visualiser_type = VIS_SACN;
    universe_flags[0] = UF_SACN_OUT; // nothing else is sent
    ASSERT_TRUE(sacn_open_socket());
    // The visualiser listens on the port that the engine's own socket already uses, so it has to
    // share both address and port.
    int visualiser = sock_open_bound(SOCK_DGRAM, 0, SACN_PORT, SockSharing::ADDRESS_AND_PORT);
    const std::vector<uint8_t> levels(512, 7);
    uint8_t packet[1000];
    sacn_send_universe_checked(0, levels.data(), input.buffer(), 0);
    EXPECT_EQ(TwoHosts::receive(visualiser, packet, sizeof packet), SACN_DATA_SIZE);
    EXPECT_TRUE(log.lines().filter("can't be sent").isEmpty());

    uni_setup_subnets[0] = 0;
    option_visualiser_ip = address("10.99.0.1"); // no way leads there
    sacn_send_universe_checked(0, levels.data(), input.buffer(), 0);
    EXPECT_EQ(log.lines().filter("sACN can't be sent to 10.99.0.1").size(), 1);
    sock_close(&visualiser);
}

TEST(SacnPacket, LongLengthsTakeThreeBytes)
{
    uint8_t pdu[3] = {};
    sacn_pdu_set_flags(pdu, false, true, false);
    EXPECT_EQ(pdu[0], 0x50);
    sacn_pdu_set_length(pdu, 4094, true);
    // The low 12 bits hold 0xFFF = 4095, one more than the 4094 passed in, and the flags stay in
    // the top four bits. This is the largest length that fits in two bytes.
    EXPECT_EQ(get_be16(pdu), 0x5FFF);
    sacn_pdu_set_length(pdu, 4095, true);
    // One byte more needs the long form: 0x80 is added to the flags 0x50, and the length spreads
    // over three bytes. It now counts two more than was passed in: 4095 + 2 = 4097.
    EXPECT_EQ(pdu[0], 0xD0);
    EXPECT_EQ(get_be16(pdu + 1), 4097);
}
