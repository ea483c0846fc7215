/*
 * Builds Pathport packets by hand and checks which slots they fill, which program gets them, and
 * what is answered or refused. Some tests give the bytes straight to pathport_parse. Others open
 * the real socket, send from the second host and let pathport_poll_input fetch the packet, so
 * there the order of polling, sending and clearing the levels decides what a check proves.
 */
#include "engine/dmxnet/pathport/pathport.h"

#include <QThread>
#include <gtest/gtest.h>
#include <net/if.h>
#include <netinet/in.h>

#include "engine/dmxnet/level_ports.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/settings/interfaces.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/support/two_hosts.h"

namespace
{
// A packet of another console with a block of 10 levels for each universe.
std::vector<uint8_t> packet(std::initializer_list<int> universes)
{
    // The header takes 20 bytes, and the blocks follow it directly. Bytes 12 to 15 hold the
    // sender's address, which the receiver compares with net_console_ip.
    std::vector<uint8_t> bytes(20);
    put_be16(bytes.data(), 0xED01);
    put_be32(bytes.data() + 12, 0x12345678);
    put_be32(bytes.data() + 16, 0xEFFFED01);
    for (int universe : universes) {
        // A block is 22 bytes: 4 that its length of 18 doesn't count, 8 more of header, and 10
        // levels from byte 12. All bytes start as universe + 1, so the levels are never 0 here and
        // tell the universes apart.
        std::vector<uint8_t> pdu(22, uint8_t(universe + 1));
        put_be16(pdu.data(), 0x0100);
        put_be16(pdu.data() + 2, 18);
        put_be16(pdu.data() + 6, 10);
        // The first slot is counted from 0 through all universes. Universe 1 gives 515, which is
        // its slot 4, so the 10 levels fill slots 4 to 13.
        put_be16(pdu.data() + 10, universe * 512 + 3);
        bytes.insert(bytes.end(), pdu.begin(), pdu.end());
    }
    return bytes;
}
} // namespace

TEST(PathportReceive, EachBlockGoesToItsUniverse)
{
    Input input(4, UF_PATHPORT_IN);
    const std::vector<uint8_t> bytes = packet({1, 2});
    pathport_parse(bytes.data(), int(bytes.size()), input.buffer(), 9);
    EXPECT_EQ(input.at(1, 3), 0);
    EXPECT_EQ(input.at(1, 4), 2);
    EXPECT_EQ(input.at(1, 13), 2);
    EXPECT_EQ(input.at(2, 4), 3);

    // Not what this console sent itself.
    net_console_ip = 0x12345678;
    input.levels.assign(input.levels.size(), 0);
    pathport_parse(bytes.data(), int(bytes.size()), input.buffer(), 9);
    EXPECT_EQ(input.at(1, 4), 0);
}

TEST(PathportReceive, AnotherProgramHereHasItsBlockOfAPacketToo)
{
    const TwoHosts hosts;
    PortSockets other;
    port_sockets_open(&other, {PATHPORT_PORT, 20, 0x0100, 30, false, 9}, 1, INADDR_ANY);
    other.own.universes = {{2, 2}};
    Input input(2, UF_PATHPORT_IN);
    ASSERT_EQ(pathport_open_socket(), 1);
    int came = 0;
    const auto read_other = [&] {
        // The counter travels in place of the level buffer. The callback raises its first byte,
        // which is the low one on a little-endian machine.
        port_sockets_read(
            &other, DATAGRAM_MAX, [](const uint8_t *, int, uint32_t, uint8_t *count) { ++*count; },
            reinterpret_cast<uint8_t *>(&came));
    };
    // Who gets which universe can only be settled while the programs read, so both take a few
    // turns before the packet is sent.
    for (int pass = 0; pass < 4; ++pass) {
        read_other();
        pathport_poll_input(input.buffer());
    }
    const std::vector<uint8_t> bytes = packet({1, 2});
    TwoHosts::send(hosts.socketThere("10.77.0.2", 0), "10.77.0.1", PATHPORT_PORT, bytes.data(),
                   int(bytes.size()));
    QThread::msleep(2);
    // The engine reads first, and the other program must still find the packet afterwards, once
    // and not twice.
    pathport_poll_input(input.buffer());
    read_other();
    EXPECT_EQ(input.at(1, 4), 2);
    EXPECT_EQ(came, 1);
    port_sockets_close(&other);
}

TEST(PathportReceive, LevelsComeByAnotherPortWhileTheyAreLookedForThere)
{
    const TwoHosts hosts;
    Input input(2, UF_PATHPORT_IN);
    ASSERT_EQ(system("ip addr add 2.0.0.1/8 dev lo"), 0);
    // The primary address now sits on the loopback device, so stage0, where the packet arrives,
    // counts as another port.
    net_iface_table[NET_IFACE_PRIMARY].address = address("2.0.0.1");
    ASSERT_EQ(pathport_open_socket(), 1);
    const int console = hosts.socketThere("10.77.0.2", 0);
    int other_program = sock_open(AF_INET, SOCK_DGRAM, 0); // it is no reason to hear that port, too
    ASSERT_TRUE(port_socket_join(other_program, address("239.255.237.1"), address("10.77.0.1")));
    level_ports.connected = {1, int(if_nametoindex("stage0"))};
    // The last turn checks that the port is left again, not just that it is joined.
    for (const bool everywhere : {false, true, false}) {
        level_ports.everywhere[1] = everywhere;
        // This poll takes up the changed setting before the packet is sent. A group that is joined
        // later would miss it.
        pathport_poll_input(input.buffer());
        const std::vector<uint8_t> bytes = packet({1});
        TwoHosts::send(console, "239.255.237.1", PATHPORT_PORT, bytes.data(), int(bytes.size()));
        input.levels.assign(input.levels.size(), 0);
        pathport_poll_input(input.buffer());
        EXPECT_EQ(input.at(1, 4), everywhere ? 2 : 0);
    }
    sock_close(&other_program);
}

TEST(PathportReceive, TakesOnlyWhatCame)
{
    // 128 universes are 65536 slots, as many as a 16-bit slot number can name, so 0xFFFF is the
    // last level of the buffer.
    Input input(128, UF_PATHPORT_IN);
    // Offsets count from the start of the packet. The block's length is at byte 22, its count at
    // 26, its first slot at 30 and its levels at 32 to 41. So 35 bytes leave 3 levels, and a start
    // at 0xFFFF leaves room for 1. An offset of -1 changes nothing.
    const struct {
        const char *what;
        int at, value;
        int length;
        int filled;
    } cases[] = {
        {"cut in the levels", -1, 0, 35, 3},
        {"cut in the block's header", -1, 0, 30, 0},
        {"cut in the header", -1, 0, 15, 0},
        {"a count beyond the block", 26, 512, 42, 10},
        {"a block length of 0", 22, 0, 42, 0},
        {"a block length of 65535", 22, 0xFFFF, 42, 10},
        {"the last slot of the last universe", 30, 0xFFFF, 42, 1},
    };
    for (const auto &row : cases) {
        std::vector<uint8_t> bytes = packet({1});
        bytes.resize(size_t(row.length));
        if (row.at >= 0)
            put_be16(bytes.data() + row.at, row.value);
        input.levels.assign(input.levels.size(), 0);
        pathport_parse(bytes.data(), row.length, input.buffer(), 9);
        EXPECT_EQ(std::count(input.levels.begin(), input.levels.end(), 2), row.filled) << row.what;
    }
}

TEST(PathportReceive, APacketFullOfQuestionsGetsOneAnswer)
{
    TwoHosts hosts;
    Input input(1, UF_PATHPORT_IN);
    ASSERT_EQ(pathport_open_socket(), 1);
    const int peer = hosts.socketThere("239.255.237.2", PATHPORT_PORT);
    ASSERT_TRUE(port_socket_join(peer, address("239.255.237.2"), address("10.77.0.2")));

    std::vector<uint8_t> questions = packet({});
    // Each question is a block of 4 bytes without data, so all 300 fit into one packet of 1220
    // bytes.
    for (int i = 0; i < 300; ++i)
        questions.insert(questions.end(), {3, 1, 0, 0});
    engine_tick = 1;
    pathport_parse(questions.data(), int(questions.size()), input.buffer(), 9);
    uint8_t answer[100];
    EXPECT_EQ(TwoHosts::receive(peer, answer, sizeof answer), 36);
    EXPECT_EQ(TwoHosts::receive(peer, answer, sizeof answer), -1);
}

TEST(PathportSend, AUniverseThatThePacketCanNotNameStaysHere)
{
    TwoHosts hosts;
    Input input(1, UF_PATHPORT_IN | UF_PATHPORT_OUT);
    ASSERT_EQ(pathport_open_socket(), 1);
    const std::vector<uint8_t> levels(512);
    // Universe 127 starts at slot 65024 and ends at 65535. Universe 128 would start at 65536,
    // which 16 bits can't hold.
    EXPECT_TRUE(pathport_send_dmx_checked(levels.data(), 127, 512));
    EXPECT_FALSE(pathport_send_dmx_checked(levels.data(), 128, 512));
}
