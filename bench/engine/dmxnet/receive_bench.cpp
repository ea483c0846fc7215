// 400 universes at 44 packets a second each, taken in every 40 ms as Sceniva does. Time is the receiving
// thread's processor time for one pass; "lost" must stay 0. The plain loop reads the same packets and only
// copies their levels: the engine may take at most twice as long.
//
// The packets come from the second host of tools/stage, so run it there:
//   tools/stage build/release/bin/bench --benchmark_filter=universes
#include <atomic>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <string>
#include <thread>
#include <vector>

#include <arpa/inet.h>
#include <fcntl.h>
#include <sched.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
using namespace std::chrono_literals;

constexpr int UNIVERSES = 400;
constexpr auto PASS = 40ms;
constexpr auto SENDING_PERIOD = 22727us; // 44 Hz

std::vector<uint8_t> levels(UNIVERSES *UNIVERSE_SLOTS + 1);

// One protocol with one way of addressing. The sender uses packet, destination and port, the
// engine runs use open and poll, and the runs that open sockets of their own take them from kind.
struct Traffic {
    const char *name;
    uint32_t in_flag;
    int port;
    // The packet for a universe and where it goes.
    std::vector<uint8_t> (*packet)(int universe);
    uint32_t (*destination)(int universe);
    void (*open)();
    int (*poll)(uint8_t *buffer);
    PortKind kind;
};

// Universes count from 0 in this file and from 1 in sACN, hence the + 1 here and in to_group: the
// two must agree, or a packet goes to the group of another universe. The fill comes first because
// sacn_init_packet writes its header into the same bytes.
std::vector<uint8_t> sacn_packet(int universe)
{
    const uint8_t cid[SACN_CID_SIZE] = {1};
    std::vector<uint8_t> packet(SACN_DATA_SIZE, uint8_t(universe));
    sacn_init_packet(packet.data(), cid, "bench", 100, universe + 1, UNIVERSE_SLOTS, 0, 0);
    return packet;
}

std::vector<uint8_t> artnet_packet(int universe)
{
    // 14 fixed bytes, two for the universe with the low byte first, two for the length with the
    // high byte first, then 512 levels: 530 in all. The last of the 14 is the string's own
    // terminator.
    std::vector<uint8_t> packet(530, uint8_t(universe));
    memcpy(packet.data(), "Art-Net\0\0\x50\0\x0e\0", 14);
    put_le16(packet.data() + 14, universe);
    put_be16(packet.data() + 16, UNIVERSE_SLOTS);
    return packet;
}

void open_sacn()
{
    sacn_open_socket();
}

void open_artnet()
{
    artnet_open_socket();
}

uint32_t to_group(int universe)
{
    return htonl(sacn_group(universe + 1));
}

uint32_t to_all(int)
{
    return inet_addr("10.77.0.255");
}

uint32_t to_us(int)
{
    return inet_addr("10.77.0.1");
}

constexpr PortKind SACN = {SACN_PORT, 0, 0x0010, 113};
constexpr PortKind ARTNET = {ARTNET_PORT, 8, 0x0050, 14, true};
const Traffic sacn_multicast = {"sACN multicast", UF_SACN_IN, SACN_PORT,       sacn_packet,
                                to_group,         open_sacn,  sacn_poll_input, SACN};
const Traffic sacn_unicast = {"sACN unicast", UF_SACN_IN, SACN_PORT,       sacn_packet,
                              to_us,          open_sacn,  sacn_poll_input, SACN};
const Traffic artnet_broadcast = {"Art-Net broadcast", UF_ARTNET_IN,      ARTNET_PORT, artnet_packet, to_all,
                                  open_artnet,         artnet_poll_input, ARTNET};
const Traffic artnet_unicast = {"Art-Net unicast", UF_ARTNET_IN,      ARTNET_PORT, artnet_packet, to_us,
                                open_artnet,       artnet_poll_input, ARTNET};

// Sends all universes at once, 44 times a second, from the second host.
class Sender
{
public:
    explicit Sender(const Traffic &traffic) : traffic(traffic), thread([this] { run(); }) {}
    uint32_t stop()
    {
        // The flag is looked at once a round, so the join can wait for a full round. Only after it
        // is the count final. A Sender must be stopped before it goes out of scope, because
        // destroying a running std::thread ends the program.
        stopping = true;
        thread.join();
        return sent;
    }

private:
    void run()
    {
        // PEER is the process whose network namespace the second host is. setns moves only the
        // calling thread, so the engine's thread stays where it is, and the socket must be made
        // after it to belong to the other host. Without PEER the string could not be built, which
        // is why each benchmark checks staged() first.
        const int host = open((std::string("/proc/") + getenv("PEER") + "/ns/net").c_str(), O_RDONLY);
        if (setns(host, CLONE_NEWNET))
            abort();
        close(host);
        const int fd = socket(AF_INET, SOCK_DGRAM, 0);
        const int on = 1;
        setsockopt(fd, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
        std::vector<std::vector<uint8_t>> packets;
        // Built before the first round, so that the sending loop only has to send.
        for (int u = 0; u < UNIVERSES; ++u)
            packets.push_back(traffic.packet(u));
        // The next round is reckoned from the last planned time and not from now: a late round is
        // made up for, and the average stays at 44 a second.
        for (auto next = std::chrono::steady_clock::now(); !stopping; next += SENDING_PERIOD) {
            std::this_thread::sleep_until(next);
            for (int u = 0; u < UNIVERSES; ++u) {
                sockaddr_in to = {};
                to.sin_family = AF_INET;
                to.sin_port = htons(uint16_t(traffic.port));
                to.sin_addr.s_addr = traffic.destination(u);
                // Adds 1 for a datagram that the system took and 0 for a failed send, so a packet
                // that never left does not count as lost.
                sent += sendto(fd, packets[size_t(u)].data(), packets[size_t(u)].size(), 0,
                               reinterpret_cast<sockaddr *>(&to), sizeof to) > 0;
            }
        }
        close(fd);
    }

    const Traffic &traffic;
    std::atomic<bool> stopping = false;
    std::atomic<uint32_t> sent = 0;
    // Must stay the last member: members are initialised in the order of declaration, and run()
    // uses the others at once.
    std::thread thread;
};

// This machine may allow more, but most cap a socket's buffer at 212992 bytes.
void use_ordinary_buffers()
{
    const int size = 212992;
    // The engine does not hand out its sockets, so every likely descriptor is tried. The call
    // simply fails on those that are closed or no sockets. It reaches only sockets that are open
    // already, so they must be opened before measure().
    for (int fd = 3; fd < 1024; ++fd)
        setsockopt(fd, SOL_SOCKET, SO_RCVBUF, &size, sizeof size);
}

double processor_seconds()
{
    timespec now;
    // Counts the calling thread alone: neither its sleep nor the sender's work is in the figure.
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

void set_up_engine(const Traffic &traffic)
{
    dmxnet_program = DMXNET_SCENIVA;
    engine_set_universes(UNIVERSES);
    for (int u = 0; u < UNIVERSES; ++u) {
        universe_flags[u] = UF_ENABLED | traffic.in_flag;
        universe_set_in_address(u, u);
    }
    // The address must be set before a socket is opened, because the open functions close their
    // sockets when there is none. It has to match to_us, and with the mask to_all.
    net_console_ip = inet_addr("10.77.0.1");
    net_console_mask = inet_addr("255.255.255.0");
    net_iface_table[NET_IFACE_PRIMARY].address = net_console_ip;
    net_iface_table[NET_IFACE_PRIMARY].mask = net_console_mask;
}

// Each pass sleeps until its time, then reads all that has queued up. In 40 ms the sender makes
// about 1.76 rounds, so a pass finds some 700 packets, and 250 passes take ten seconds. The
// counter behind received is cleared before the sender starts and must go up by one for each
// packet.
template <typename Poll>
void measure(
    benchmark::State &state, const Traffic &traffic, uint32_t *received, Poll poll,
    void (*meanwhile)() = [] {})
{
    use_ordinary_buffers();
    *received = 0;
    Sender sender(traffic);
    auto next = std::chrono::steady_clock::now();
    for (auto _ : state) {
        next += PASS;
        std::this_thread::sleep_until(next);
        const double start = processor_seconds();
        poll();
        state.SetIterationTime(processor_seconds() - start);
        // Runs after the time is taken, so work for a neighbour is not charged to the pass.
        meanwhile();
        ++engine_tick;
    }
    const uint32_t sent = sender.stop();
    // The last round may still be under way when the sender has stopped. This untimed poll
    // collects it; without it those packets would count as lost.
    std::this_thread::sleep_for(10ms);
    poll();
    // Subtracted as doubles, so that more packets received than sent shows as a negative number
    // and does not wrap.
    state.counters["lost"] = double(sent) - double(*received);
    state.counters["packets"] = sent;
}

bool staged(benchmark::State &state)
{
    // SkipWithError only marks the run and does not leave the function, so the caller has to
    // return on false.
    if (!getenv("PEER"))
        state.SkipWithError("run it through tools/stage");
    return getenv("PEER");
}

void engine(benchmark::State &state, const Traffic &traffic)
{
    if (!staged(state))
        return;
    set_up_engine(traffic);
    traffic.open();
    measure(state, traffic, &dmx_packets_received, [&] { traffic.poll(levels.data()); });
    net_console_ip = 0; // without an address both close their sockets
    sacn_open_socket();
    artnet_open_socket();
}

// Another program here needs the same universes, and the engine hands it a copy of each packet.
void with_neighbour(benchmark::State &state, const Traffic &traffic)
{
    if (!staged(state))
        return;
    static PortSockets neighbour;
    // Static, so that the lambdas below can use it without a capture: only then do they convert to
    // the plain function pointers that port_sockets_read and measure take.
    static uint32_t handed_on;
    handed_on = 0;
    const auto read_neighbour = [] {
        port_sockets_read(
            &neighbour, DATAGRAM_MAX, [](const uint8_t *, int, uint32_t, uint8_t *) { ++handed_on; },
            nullptr);
    };
    set_up_engine(traffic);
    port_sockets_open(&neighbour, traffic.kind, port_sockets_for_universes(UNIVERSES), INADDR_ANY);
    traffic.open();
    for (int pass = 0; pass < 3; ++pass) {
        read_neighbour();
        traffic.poll(levels.data());
    }
    measure(
        state, traffic, &dmx_packets_received, [&] { traffic.poll(levels.data()); }, read_neighbour);
    // The last poll in measure() is not followed by a read of the neighbour, so its copies are
    // fetched here before they are counted.
    read_neighbour();
    state.counters["handed on"] = handed_on;
    port_sockets_close(&neighbour);
    net_console_ip = 0;
    sacn_open_socket();
    artnet_open_socket();
}

// Globals, because copy_levels is passed as a plain function pointer and can carry no state but
// the buffer.
uint32_t copied;
int levels_at;

void copy_levels(const uint8_t *packet, int length, uint32_t, uint8_t *buffer)
{
    // Packets are stored in the order of arrival, not by universe: packet 400 goes to the start of
    // the buffer again. This costs the same copy without reading the header.
    memcpy(buffer + copied % UNIVERSES * UNIVERSE_SLOTS, packet + levels_at, size_t(length - levels_at));
    ++copied;
}

void plain_loop(benchmark::State &state, const Traffic &traffic)
{
    if (!staged(state))
        return;
    set_up_engine(traffic);
    PortSockets sockets;
    const bool multicast = traffic.destination == to_group;
    port_sockets_open(&sockets, traffic.kind,
                      multicast ? port_sockets_for_groups(UNIVERSES) : port_sockets_for_universes(UNIVERSES),
                      INADDR_ANY);
    if (!multicast)
        port_sockets_share(&sockets);
    for (int i = 0; i < sockets.count && multicast; ++i) {
        // By default Linux gives a socket the packets of groups that any socket on the host has
        // joined. With several sockets here, one packet would then be counted several times.
        const int off = 0;
        setsockopt(sockets.fds[i], IPPROTO_IP, IP_MULTICAST_ALL, &off, sizeof off);
    }
    // Groups are shared out in runs: the first GROUPS_PER_SOCKET universes join on the first
    // socket, the next ones on the second.
    for (int u = 0; u < UNIVERSES && multicast; ++u)
        port_socket_join(sockets.fds[u / GROUPS_PER_SOCKET], to_group(u), net_console_ip);
    // The levels end the packet, so what is left in front of them is the header, 18 bytes for
    // Art-Net. Must be set before measure() starts to read.
    levels_at = int(traffic.packet(0).size()) - UNIVERSE_SLOTS;
    measure(state, traffic, &copied, [&] { port_sockets_read(&sockets, 1526, copy_levels, levels.data()); });
    port_sockets_close(&sockets);
}

void add(const Traffic &traffic)
{
    const std::string name = std::string("400 universes, ") + traffic.name;
    // Both runs have the same signature, so the pointer also tells which name to give. The lambda
    // keeps a reference to traffic until the benchmark runs, so only objects that live as long as
    // the program may be passed in.
    for (auto *run : {engine, plain_loop})
        benchmark::RegisterBenchmark((name + (run == engine ? ", engine" : ", plain loop")).c_str(),
                                     [run, &traffic](benchmark::State &state) { run(state, traffic); })
            ->UseManualTime()
            ->Iterations(250)
            ->Unit(benchmark::kMicrosecond);
}

// The initialiser registers the benchmarks before main() starts.
const bool added = [] {
    for (const Traffic *traffic : {&sacn_multicast, &sacn_unicast, &artnet_broadcast, &artnet_unicast})
        add(*traffic);
    benchmark::RegisterBenchmark("400 universes, Art-Net unicast, engine and a neighbour",
                                 [](benchmark::State &state) { with_neighbour(state, artnet_unicast); })
        ->UseManualTime()
        ->Iterations(250)
        ->Unit(benchmark::kMicrosecond);
    return true;
}();
} // namespace
