/*
 * Checks that levels reach each program that wants them when several programs on one machine share
 * a UDP port. A Program opens its own PortSockets, says which universes it wants and counts the
 * packets it reads, while the engine itself takes part through its sACN and Art-Net sockets. All
 * of them run in this one process and act only when a test reads or polls them, so the order of
 * the calls stands for programs that run, stop, crash or end. The passes before a sending let them
 * agree, and engine_tick is moved on by hand instead of waiting.
 */
#include "engine/dmxnet/port_sockets.h"

#include <QThread>
#include <algorithm>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <memory>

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
    // Levels run from 1 to 255 and are never 0, so a slot that nothing reached can't pass for a
    // right one. Universe 254 sends 255, and universe 255 starts again at 1.
    memset(packet + SACN_HEADER_SIZE, universe % 255 + 1, 512);
    return SACN_DATA_SIZE;
}

int artnet_packet(uint8_t *packet, int universe)
{
    // The text has 13 bytes, and its terminating zero is the 14th. The universe follows at 14 with
    // its low byte first, the length at 16 with its high byte first, and the levels at 18.
    memcpy(packet, "Art-Net\0\0\x50\0\x0e\0", 14);
    put_le16(packet + 14, universe);
    put_be16(packet + 16, 512);
    memset(packet + 18, universe % 255 + 1, 512);
    return 530;
}

constexpr PortKind SACN = {SACN_PORT, 0, 0x0010, 113};

// Another program on this machine. It counts what it gets.
struct Program {
    Program(int sockets, std::vector<UniverseRun> universes, bool only_watches = false) : listens(universes)
    {
        // The setting is global to the process, so it is set for the opening alone. Left on, it
        // would make watchers of the programs that are opened next.
        dmxnet_program.only_watches = only_watches;
        port_sockets_open(&port, SACN, sockets, INADDR_ANY);
        dmxnet_program.only_watches = false;
        port.own.universes = universes;
        port.changed = true;
    }
    void read()
    {
        port_sockets_read(
            &port, DATAGRAM_MAX,
            [](const uint8_t *packet, int, uint32_t source, uint8_t *counts) {
                // The source must be the real sender, even if the packet came by way of another
                // program on this machine.
                EXPECT_EQ(source, address("10.77.0.2"));
                // The index is the universe number as the packet has it, from 1, and the table has
                // room for each 16-bit number.
                ++counts[get_be16(packet + SACN.offset)];
            },
            counts.data());
    }
    std::vector<UniverseRun> listens;
    PortSockets port;
    std::vector<uint8_t> counts = std::vector<uint8_t>(0x10000);
};

// Sends every universe at once to an address (or each to its group), then lets the engine read once.
void expect_all_arrive(const TwoHosts &hosts, const char *to, int port, int (*make)(uint8_t *, int),
                       int (*poll)(uint8_t *), Input *input)
{
    const int peer = hosts.socketThere("10.77.0.2", 0);
    for (int round = 0; round < ROUNDS; ++round) {
        for (int u = 0; u < UNIVERSES; ++u) {
            // The group's last two bytes are the universe number, high byte first: index 299 is
            // universe 300, so it goes to 239.255.1.44.
            const std::string group =
                "239.255." + std::to_string((u + 1) / 256) + "." + std::to_string((u + 1) % 256);
            uint8_t packet[SACN_DATA_SIZE] = {};
            const int length = make(packet, u);
            TwoHosts::send(peer, to ? to : group.c_str(), port, packet, length);
        }
        QThread::msleep(20); // a busy machine delivers them a little later
    }
    // Levels and counter are cleared after the sending, so that what is checked comes from this
    // single poll.
    input->levels.assign(input->levels.size(), 0);
    dmx_packets_received = 0;
    poll(input->buffer());
    // All 1200 packets must be counted. The levels alone wouldn't show a loss, as each round sends
    // the same ones.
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
    // By multicast, to this machine's address, and by broadcast. The null pointer needs its cast
    // for the list to have one type.
    for (const char *to : {static_cast<const char *>(nullptr), "10.77.0.1", "10.77.0.255"})
        expect_all_arrive(hosts, to, SACN_PORT, sacn_packet, sacn_poll_input, &input);
}

// One that tells nothing of itself, such as another visualiser, and has the kernel give it everything.
TEST(PortSockets, AStrangerTakesNoUniverse)
{
    TwoHosts hosts;
    Input input(UNIVERSES, UF_SACN_IN);
    const auto open_stranger = [] {
        return sock_open_bound(SOCK_DGRAM, INADDR_ANY, SACN_PORT, SockSharing::ADDRESS_AND_PORT);
    };
    // At first the stranger is there before the engine. Below it is closed and opened anew, which
    // puts it behind the engine's sockets.
    int stranger = open_stranger();
    ASSERT_TRUE(sacn_open_socket());
    expect_all_arrive(hosts, "10.77.0.1", SACN_PORT, sacn_packet, sacn_poll_input, &input);

    sock_close(&stranger);
    stranger = open_stranger();
    // The filter returns a constant, the place of the chosen socket among those that share the
    // port. Places count from 0, so the number of the engine's sockets is the place of the
    // stranger behind them. A filter holds for the whole group, so this one draws all packets to
    // the stranger.
    sock_filter last_socket = BPF_STMT(BPF_RET | BPF_K, uint32_t(port_sockets_for_groups(UNIVERSES)));
    const sock_fprog program = {1, &last_socket};
    ASSERT_EQ(setsockopt(stranger, SOL_SOCKET, SO_ATTACH_REUSEPORT_CBPF, &program, sizeof program), 0);
    engine_tick += 40;
    // In this one poll the engine has to notice the foreign filter and put its own order back,
    // before anything is sent.
    sacn_poll_input(input.buffer());
    expect_all_arrive(hosts, "10.77.0.1", SACN_PORT, sacn_packet, sacn_poll_input, &input);
    sock_close(&stranger);
}

// Programs start in several orders and end one by one. Each has all that is sent to universes of its own, to
// those that it shares, and to both together once.
TEST(PortSockets, EachProgramHasItsUniverses)
{
    const TwoHosts hosts;
    const int peer = hosts.socketThere("10.77.0.2", 0);
    constexpr int SENT = 60;
    // The lists overlap on purpose: the first two kinds share 15 to 20, the second and the watcher
    // share 25, and the first and the watcher share 30. The last wants nothing, and nobody wants
    // 41 to 59.
    const struct {
        int sockets;
        std::vector<UniverseRun> universes;
        bool only_watches;
    } kinds[] = {
        {11, {{1, 20}, {30, 30}}, false}, {1, {{15, 25}}, false}, {3, {{25, 40}}, true}, {1, {}, false}};

    constexpr int orders[][4] = {{0, 1, 2, 3}, {3, 2, 1, 0}, {1, 3, 0, 2}, {2, 0, 3, 1}};
    for (const auto &order : orders) {
        std::vector<std::unique_ptr<Program>> programs;
        const auto check = [&](const char *when) {
            for (int pass = 0; pass < 4; ++pass)
                for (auto &program : programs)
                    program->read();
            for (int universe = 1; universe < SENT; ++universe) {
                uint8_t packet[SACN_DATA_SIZE];
                TwoHosts::send(peer, "10.77.0.1", SACN_PORT, packet, sacn_packet(packet, universe - 1));
            }
            QThread::msleep(2);
            // A packet may first reach a program that hands it on to one that has already been
            // read in this pass, so a second pass is needed to collect it.
            for (int pass = 0; pass < 2; ++pass)
                for (auto &program : programs)
                    program->read();
            for (auto &program : programs) {
                // Only the universes that a program asked for are checked. Packets of others may
                // reach it as well.
                for (const UniverseRun &run : program->listens)
                    for (int universe = run.first; universe <= run.last; ++universe)
                        ASSERT_EQ(program->counts[size_t(universe)], 1)
                            << when << ", universe " << universe << ", program " << program->port.count;
                std::ranges::fill(program->counts, uint8_t(0));
            }
        };
        for (const int kind : order) {
            programs.push_back(std::make_unique<Program>(kinds[kind].sockets, kinds[kind].universes,
                                                         kinds[kind].only_watches));
            check("start");
        }
        // They end in the order in which they started, so the sockets of the later ones change
        // places each time.
        while (programs.size() > 1) {
            port_sockets_close(&programs.front()->port);
            programs.erase(programs.begin());
            check("end");
        }
        port_sockets_close(&programs.front()->port);
        // A failed ASSERT in the lambda leaves just the lambda, so the test itself has to stop
        // here.
        if (HasFatalFailure())
            return;
    }
}

// One that has crashed says no farewell, and a stopped one doesn't read what it is given.
TEST(PortSockets, LevelsComeBackFromAProgramThatNoLongerReads)
{
    TwoHosts hosts;
    Input input(UNIVERSES, UF_SACN_IN);
    Program first(3, {{1, UNIVERSES}});
    ASSERT_TRUE(sacn_open_socket());
    for (const bool crashes : {false, true}) {
        Program last(5, {{1, UNIVERSES}});
        last.read();
        sacn_poll_input(input.buffer());
        // Closing the bare descriptors is what the kernel does for a crashed program.
        // port_sockets_close isn't called, so the others have to find out by themselves.
        for (int i = 0; i < last.port.count && crashes; ++i)
            sock_close(&last.port.fds[i]);
        // A crashed program must be given up after 40 ticks. One whose sockets are still open, but
        // unread, is given 200.
        engine_tick += crashes ? 40 : 200;
        for (int pass = 0; pass < 3; ++pass)
            sacn_poll_input(input.buffer());
        expect_all_arrive(hosts, "10.77.0.1", SACN_PORT, sacn_packet, sacn_poll_input, &input);
        if (!crashes)
            port_sockets_close(&last.port);
    }
    port_sockets_close(&first.port);
}

// What waited for it meanwhile is older than what the others have from the kernel by now.
TEST(PortSockets, AProgramThatWasStoppedForLongHandsNothingOn)
{
    const TwoHosts hosts;
    const int peer = hosts.socketThere("10.77.0.2", 0);
    Program first(1, {{1, 1}});
    Program last(1, {{1, 1}});
    for (int pass = 0; pass < 4; ++pass) {
        first.read();
        last.read();
    }
    for (const bool long_ago : {false, true}) {
        uint8_t packet[SACN_DATA_SIZE];
        TwoHosts::send(peer, "10.77.0.1", SACN_PORT, packet, sacn_packet(packet, 0));
        QThread::msleep(2);
        // Winding back the time of the last agreement stands for a long stop, without the test
        // having to wait.
        if (long_ago)
            last.port.agreed -= 4'000'000'000;
        // The stopped program reads first, so anything that it hands on is already there when the
        // other one reads.
        last.read();
        first.read();
        // The counts add up over both turns: this program gets the second packet as well and has
        // 2, while the other stays at 1, as the late packet isn't passed to it.
        EXPECT_EQ(last.counts[1], 1 + long_ago);
        EXPECT_EQ(first.counts[1], 1);
    }
    port_sockets_close(&last.port);
    port_sockets_close(&first.port);
}

// The kernel moves its socket into the place of another one that closes, and it can't tell.
TEST(PortSockets, AStoppedProgramThatMovesUpIsNoStranger)
{
    const TwoHosts hosts;
    const int peer = hosts.socketThere("10.77.0.2", 0);
    Program ends(1, {{3, 3}});
    Program monitor(1, {{1, 1}}, true);
    // Opened last, so that its socket is the one that the kernel moves into the gap when the first
    // program closes.
    Program stopped(1, {{2, 2}});
    for (int pass = 0; pass < 4; ++pass)
        for (Program *program : {&ends, &monitor, &stopped})
            program->read();
    port_sockets_close(&ends.port);
    engine_tick += 40;
    // Only the monitor reads from here on. The stopped program still holds a socket, but it can
    // neither answer nor announce its new place.
    monitor.read();
    monitor.read();
    uint8_t packet[SACN_DATA_SIZE];
    TwoHosts::send(peer, "10.77.0.1", SACN_PORT, packet, sacn_packet(packet, 0));
    QThread::msleep(2);
    monitor.read();
    EXPECT_EQ(monitor.counts[1], 1);
    port_sockets_close(&stopped.port);
    port_sockets_close(&monitor.port);
}

// Universes between those of the large program would make a long list for the kernel, and more packets than
// the small one's socket can hold.
TEST(PortSockets, LevelsThatNobodyWantsDontPushOutThoseOfASmallProgram)
{
    const TwoHosts hosts;
    const int peer = hosts.socketThere("10.77.0.2", 0);
    std::vector<UniverseRun> every_other;
    // These are the odd universes from 1 to 799, in 400 runs of one universe each. The small
    // program wants just 800.
    for (uint16_t universe = 1; universe < 2 * UNIVERSES; universe += 2)
        every_other.push_back({universe, universe});
    Program large(11, every_other);
    Program small(1, {{2 * UNIVERSES, 2 * UNIVERSES}});
    for (int pass = 0; pass < 4; ++pass) {
        large.read();
        small.read();
    }
    // The single runs must have been joined across their gaps, so that the even universes in
    // between are dealt out along with the odd ones.
    EXPECT_LT(small.port.dealt.runs.size(), 5u);
    // The even universes are sent too. If they went to the small program's only socket, they could
    // fill it before 800 arrives, which is sent last.
    for (int universe = 1; universe <= 2 * UNIVERSES; ++universe) {
        uint8_t packet[SACN_DATA_SIZE];
        TwoHosts::send(peer, "10.77.0.1", SACN_PORT, packet, sacn_packet(packet, universe - 1));
    }
    QThread::msleep(20);
    small.read();
    EXPECT_EQ(small.counts[2 * UNIVERSES], 1);
    port_sockets_close(&small.port);
    port_sockets_close(&large.port);
}

TEST(PortSockets, LevelsThatNobodyWantsHereAreLeftToTheProgramThatWasFirst)
{
    TwoHosts hosts;
    const int peer = hosts.socketThere("10.77.0.2", 0);
    // In the first turn the engine listens to sACN alone, so the Art-Net packet is left to the
    // other program. In the second it wants Art-Net and takes the packet itself.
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
        int came = 0;
        // Packets from other senders may be waiting too, so they are skipped until the peer's
        // turns up or nothing is left, which gives -1.
        while ((came = sock_recvfrom(other, packet, sizeof packet, &source)) > 0)
            if (source == address("10.77.0.2"))
                break;
        EXPECT_EQ(came, wanted ? -1 : length);
        sock_close(&other);
    }
}

TEST(PortSockets, AllUniversesArriveByArtNet)
{
    TwoHosts hosts;
    Input input(UNIVERSES, UF_ARTNET_IN);
    ASSERT_EQ(artnet_open_socket(), 1);
    // The subnet's broadcast, the general broadcast and this machine's own address, each with all
    // universes in one burst.
    for (const char *to : {"10.77.0.255", "255.255.255.255", "10.77.0.1"})
        expect_all_arrive(hosts, to, ARTNET_PORT, artnet_packet, artnet_poll_input, &input);
}
