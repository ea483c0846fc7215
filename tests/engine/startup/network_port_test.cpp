/*
 * Checks which local address the engine uses and when it also listens on the other ports. Two
 * tables try the bare rules, choose_address() and listens_everywhere(), without a network. The
 * other tests build real interfaces with the ip command between two hosts, change them, and call
 * followLocalAddress() once for each second that is to pass. They share the chosen port, the
 * address in use and engine_tick, which is moved by hand, so nothing here waits for real time to
 * run out.
 */
#include "engine/startup/network_port.h"

#include <QProcess>
#include <gtest/gtest.h>

#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/status_files.h"
#include "engine/startup/startup.h"
#include "tests/support/two_hosts.h"

TEST(NetworkPort, TheRuleForTheAddress)
{
    const auto port = [](const char *name, const char *ip, bool connected = true) {
        // The mask is the same for all rows, as the choice is tried by name, address and
        // connection.
        return LocalAddress{address(ip), address("255.255.255.0"), name, connected};
    };
    const LocalAddress cable = port("eth0", "192.168.1.5"), wifi = port("wlan0", "192.168.7.5");
    const LocalAddress unplugged = port("eth0", "192.168.1.5", false);
    const LocalAddress other = port("eth0", "192.168.1.9"), ten = port("eth1", "10.0.0.3");
    const LocalAddress two = port("eth2", "2.0.0.7"), bridge = port("docker0", "172.17.0.1", false);
    const uint32_t on_cable = cable.ip, on_wifi = wifi.ip;
    const struct {
        const char *what;
        std::vector<LocalAddress> there;
        // As the rows use it: the chosen port and its last address, the local address that reaches
        // the console, the name and address of the port in use, and whether a port that has
        // vanished is still waited for.
        PortWishes wishes;
        uint32_t taken; // 0 = the one in use stays
    } cases[] = {
        {"nothing", {}, {}, 0},
        {"2.x first", {two, ten, wifi}, {}, two.ip},
        {"then 10.x", {ten, wifi}, {}, ten.ip},
        {"any", {wifi}, {}, on_wifi},
        {"a port without a cable", {cable, bridge}, {}, on_cable},
        {"only such a port", {unplugged}, {}, on_cable},

        {"the user's choice", {cable, two, wifi}, {"eth0", 0, on_wifi, "wlan0", on_wifi, true}, on_cable},
        {"at another address today", {other, wifi}, {"eth0", on_cable, 0, {}, 0, false}, other.ip},
        {"one of its two addresses", {cable, other}, {"eth0", on_cable, 0, {}, other.ip, true}, on_cable},
        {"not there, or not plugged in", {unplugged, wifi}, {"eth0", on_cable, 0, {}, 0, false}, on_wifi},

        {"where the console is", {cable, two, wifi}, {{}, 0, on_cable, "eth2", two.ip, true}, on_cable},
        {"the address changes", {other, wifi}, {{}, 0, 0, "eth0", on_cable, true}, other.ip},
        {"between two addresses", {wifi}, {{}, 0, 0, "eth0", on_cable, true}, 0},
        {"a cable kicked out", {unplugged, wifi}, {{}, 0, 0, "eth0", on_cable, true}, 0},
        {"gone for good", {wifi}, {{}, 0, 0, "eth0", on_cable, false}, on_wifi},
        {"and back", {cable, wifi}, {{}, 0, 0, "eth0", on_wifi, true}, on_cable},
        {"a better one comes", {cable, two}, {{}, 0, 0, "eth0", on_cable, true}, on_cable},
    };
    for (const auto &row : cases) {
        // Null means that no change is due. With eth0 gone, the flag decides: true gives null and
        // the address stays, false gives the Wi-Fi. A chosen port wins even over a 2.x address,
        // but if it is unplugged and no longer waited for, another one is taken.
        const LocalAddress *taken = choose_address(row.there, row.wishes);
        EXPECT_EQ(taken ? taken->ip : 0, row.taken) << row.what;
    }
}

TEST(NetworkPort, TheRuleForTheOtherPorts)
{
    constexpr int half_a_minute = 1000;
    const struct {
        const char *what;
        // In order: whether the user chose the port, whether levels come by it, the ticks since
        // this universe was last heard, and whether levels come by another port. The limit itself
        // is still too early: 1000 ticks give false, 1001 true.
        LevelsHeard levels;
        bool everywhere;
    } cases[] = {
        {"the program has just started", {false, false, half_a_minute, false}, false},
        {"nothing has come for long", {false, false, half_a_minute + 1, false}, true},
        {"levels come by another port", {false, false, 0, true}, true},
        {"and by the one in use again", {false, true, 0, true}, false},
        {"only this universe is missing", {false, true, 5 * half_a_minute, false}, false},
        {"the user chose a port that brings nothing", {true, false, 5 * half_a_minute, true}, false},
    };
    for (const auto &row : cases)
        EXPECT_EQ(listens_everywhere(row.levels), row.everywhere) << row.what;
}

// As the second hand of a program does it, on a computer whose network comes late.
TEST(NetworkPort, IsFollowedWhileTheProgramRuns)
{
    const TwoHosts hosts;
    engine_set_universes(1);
    chosen_port = {};
    // Changes the network and then lets one second pass; true means that the address in use has
    // changed.
    const auto follows = [](const char *commands) { return system(commands) == 0 && followLocalAddress(); };
    // Takes away the one address of the stage network, so that the program starts with nothing but
    // the loopback.
    ASSERT_EQ(system("ip addr del 10.77.0.1/24 dev stage0"), 0);
    pickLocalAddress();
    EXPECT_EQ(net_console_ip, address("127.0.0.1"));
    EXPECT_FALSE(followLocalAddress());
    EXPECT_TRUE(follows("ip addr add 10.77.0.9/24 dev stage0"));
    EXPECT_EQ(net_console_ip, address("10.77.0.9"));
    // Stores the port by name, which is why a new address on stage0 is followed below, while the
    // 2.x port is ignored although it would come first without a choice.
    choosePortOf(net_console_ip);
    EXPECT_STREQ(chosen_port.name, "stage0");
    EXPECT_FALSE(follows("ip link add other0 type veth peer name other1 && ip link set other1 up && "
                         "ip addr add 2.0.0.1/8 dev other0 && ip link set other0 up"));
    EXPECT_TRUE(follows("ip addr add 192.168.3.4/16 dev stage0 && ip addr del 10.77.0.9/24 dev stage0"));
    EXPECT_EQ(net_console_ip, address("192.168.3.4"));
    EXPECT_EQ(net_console_mask, address("255.255.0.0"));
    EXPECT_FALSE(followLocalAddress());

    // Its address goes for a moment, and then for good.
    ASSERT_EQ(system("ip addr del 192.168.3.4/16 dev stage0"), 0);
    int seconds = 1;
    for (; !followLocalAddress() && seconds < 60; ++seconds) {
    }
    // Four calls leave things as they are and the fifth changes the address, so a short outage
    // doesn't move the program to another port. The 60 just ends the loop if that never happens.
    EXPECT_EQ(seconds, 5);
    EXPECT_EQ(net_console_ip, address("2.0.0.1"));
    EXPECT_TRUE(follows("ip addr add 192.168.3.5/24 dev stage0"));
    EXPECT_EQ(net_console_ip, address("192.168.3.5"));

    // Without a choice it is back after an outage, unless levels have come by the other port.
    chosen_port = {};
    engine_tick = 1000;
    const struct {
        const char *before, *meanwhile; // who sends
        const char *taken;
    } outages[] = {{"192.168.3.2", nullptr, "192.168.3.5"},
                   {"2.0.0.9", nullptr, "192.168.3.5"}, // two networks with the same addresses
                   {"192.168.3.2", "192.168.3.2", "192.168.3.5"},
                   {"192.168.3.2", "2.0.0.9", "2.0.0.1"}};
    for (const auto &outage : outages) {
        universe_mark_received(0, address(outage.before));
        // Sets what was heard before the outage apart from what comes after it; the second row has
        // a sender that would otherwise seem to belong to the other port.
        ++engine_tick;
        ASSERT_EQ(system("ip addr del 192.168.3.5/24 dev stage0"), 0);
        // One more than the five seconds after which the port is given up.
        for (int second = 0; second < 6; ++second)
            followLocalAddress();
        ASSERT_EQ(net_console_ip, address("2.0.0.1"));
        if (outage.meanwhile)
            universe_mark_received(0, address(outage.meanwhile));
        // The result isn't checked, since the last row is meant to stay where it is.
        follows("ip addr add 192.168.3.5/24 dev stage0");
        EXPECT_EQ(net_console_ip, address(outage.taken));
    }
}

// The program started before the console's cable was plugged in, or follows it by Wi-Fi since that was out.
TEST(NetworkPort, LevelsComeByAnotherOneOnceTheOwnHasLongBeenSilent)
{
    const TwoHosts hosts;
    const int console = hosts.socketThere("10.77.0.2", 0);
    QProcess other_end;
    // This process gives the new link's far end a network namespace to live in. It tries until
    // wifi1 has arrived there, so it is still running when its process id is used below.
    hosts.startThere(&other_end, "sh",
                     {"-c", "until ip link set wifi1 up; do sleep 0.01; done 2>/dev/null; "
                            "ip addr add 2.0.0.9/8 dev wifi1; ip addr add 10.77.0.8/24 dev wifi1"});
    const std::string other_host = std::to_string(other_end.processId());
    // A veth end reports UP once its peer is up as well, so the wait also covers the work of the
    // other process.
    ASSERT_EQ(system(("ip link add wifi0 type veth peer name wifi1 netns " + other_host +
                      " && ip link set wifi0 up && "
                      "until ip link show wifi0 | grep -q 'state UP'; do sleep 0.01; done")
                         .c_str()),
              0);
    other_end.waitForFinished();
    const struct {
        const char *own; // the address in use
        const char *sender_there;
        int universes; // a socket has 20 groups, and only so many are joined in a pass
    } networks[] = {
        {"2.0.0.1/8", "2.0.0.9", 2},
        {"10.77.0.9/24", "10.77.0.8", 2},
        {"2.0.0.1/8", "2.0.0.9", 100},
        {"2.0.0.1/8", "10.77.0.8", 2}, // a sACN console may have an address of any network
    };
    for (const auto &network : networks) {
        const std::string port = std::string(network.own) + " dev wifi0";
        SCOPED_TRACE(port + ", universes: " + std::to_string(network.universes) + ", " +
                     network.sender_there);
        // The last universe is the one looked at, as its group is the last to be joined when there
        // are many.
        const int last = network.universes - 1;
        // sACN puts the universe's number into the last two bytes of the group; up to 255 the
        // third byte is 0. The packet below carries the same number, counted from 1, while the
        // buffers count from 0.
        const std::string group = "239.255.0." + std::to_string(network.universes);
        chosen_port = {};
        engine_set_universes(network.universes);
        ASSERT_EQ(system(("ip addr add " + port).c_str()), 0);
        initEngineBuffers([&] {
            for (int u = 0; u <= last; ++u) {
                universe_flags[u] = UF_ENABLED | UF_SACN_IN;
                universe_set_in_address(u, u);
                // Starts the silence of all universes at the present tick.
                universe_mark_received(u);
            }
        });

        // Sends one level to the last universe and tells whether it has arrived in the buffer.
        // Each call needs a level of its own, or one left from an earlier packet would count as
        // received.
        const auto comes = [&](uint8_t level, int sender) {
            uint8_t packet[SACN_HEADER_SIZE + 1];
            sacn_init_packet(packet, reinterpret_cast<const uint8_t *>("a test's console"), "test", 100,
                             network.universes, 1, 0, 0);
            packet[SACN_HEADER_SIZE] = level;
            TwoHosts::send(sender, group.c_str(), SACN_PORT, packet, sizeof packet);
            sacn_poll_input(dmx_input_buffer);
            return dmx_input_buffer[last * UNIVERSE_SLOTS] == level;
        };
        // Lets time pass and makes sure that the address in use doesn't change: listening
        // elsewhere isn't a change of port. Five passes are enough for 100 universes at 20 groups
        // for a socket.
        const auto follow_after = [](uint64_t ticks) {
            engine_tick += ticks;
            EXPECT_FALSE(followLocalAddress(net_console_ip));
            for (int pass = 0; pass < 5; ++pass)
                sacn_poll_input(dmx_input_buffer);
        };
        follow_after(900);
        EXPECT_FALSE(comes(1, console));
        universe_mark_received(0); // one of them comes all the same
        // The last universe has now been silent for 900 + 200 = 1100 ticks, more than the 1000
        // allowed, although universe 0 was marked just 200 ticks ago.
        follow_after(200);
        EXPECT_TRUE(comes(2, console));
        // About a second later the levels from the other port keep it open.
        follow_after(33);
        EXPECT_TRUE(comes(3, console));

        // This sender is at the far end of wifi0, so the levels come by the port in use, and one
        // tick later the other ports are no longer listened to.
        EXPECT_TRUE(comes(4, hosts.socketThere(network.sender_there, 0)));
        follow_after(1);
        EXPECT_FALSE(comes(5, console));
        choosePortOf(net_console_ip);
        // Twice the limit, but a port that the user chose is never supplemented by others.
        follow_after(2000);
        EXPECT_FALSE(comes(6, console));
        // On Linux a socket may by default receive groups that another program has joined on
        // another port. The packet now does reach this computer, and the engine must still not
        // take it. The socket stays open until then, since closing it leaves the group.
        int other_program = sock_open(AF_INET, SOCK_DGRAM, 0);
        ASSERT_TRUE(port_socket_join(other_program, address(group.c_str()), address("10.77.0.1")));
        EXPECT_FALSE(comes(7, console));
        sock_close(&other_program);
        // wifi0 is shared by all rows, so the next one must find it without an address.
        ASSERT_EQ(system(("ip addr del " + port).c_str()), 0);
    }
}
