#include "engine/dmxnet/sockets.h"

#include <QElapsedTimer>
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <poll.h>

#include "engine/dmxnet/igmp_querier.h"
#include "engine/dmxnet/ping.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "tests/support/log_capture.h"
#include "tests/support/two_hosts.h"

TEST(Sockets, AConnectGivesUpInTime)
{
    TwoHosts hosts;
    LogCapture log;
    sockaddr_in nobody = {};
    nobody.sin_family = AF_INET;
    nobody.sin_port = htons(4911);
    nobody.sin_addr.s_addr = address("10.77.0.99");
    // Without a wait the connection is left pending, which also returns 1 but logs nothing; the
    // wait of 50 runs out and is logged.
    for (int wait : {0, 50}) {
        int fd = sock_open(AF_INET, SOCK_STREAM, 0);
        EXPECT_EQ(sock_connect_timeout(fd, reinterpret_cast<sockaddr *>(&nobody), sizeof nobody, wait), 1);
        EXPECT_EQ(log.lines().count("Select timed out"), wait ? 1 : 0);
        sock_close(&fd);
        EXPECT_EQ(sock_connect_wait(fd, 1), -1);
    }
    nobody.sin_addr.s_addr = address("10.77.0.2"); // there, but it doesn't listen
    int fd = sock_open(AF_INET, SOCK_STREAM, 0);
    EXPECT_EQ(sock_connect_timeout(fd, reinterpret_cast<sockaddr *>(&nobody), sizeof nobody, 1000), -1);
    sock_close(&fd);
}

TEST(Ping, TellsWhoAnswers)
{
    TwoHosts hosts;
    char text[16] = "10.77.0.2";
    EXPECT_GE(net_ping(0, text, 2), 1);
    EXPECT_STREQ(text, "10.77.0.2");
    // Silence gives 0, while -1 marks a ping that fails outright: a broadcast address, or neither
    // an address nor a text.
    EXPECT_EQ(net_ping(address("10.77.0.99"), nullptr, 1), 0);
    EXPECT_EQ(net_ping(address("255.255.255.255"), nullptr, 1), -1);
    EXPECT_EQ(net_ping(0, nullptr, 1), -1);
}

TEST(IgmpQuerier, LeavesTheAskingToTheLowestAddress)
{
    TwoHosts hosts;
    LogCapture log;
    ASSERT_EQ(system("ip addr add 10.77.0.9/24 dev stage0"), 0);
    net_iface_table[NET_IFACE_PRIMARY].address = address("10.77.0.9");
    const int peer = hosts.rawSocketThere(IPPROTO_IGMP);
    const auto seconds = [](double count) { return uint64_t(count * TICKS_PER_SECOND) + 1; };
    const auto queries = [&] {
        int count = 0;
        uint8_t packet[100];
        for (pollfd waiting = {peer, POLLIN, 0}; poll(&waiting, 1, 100) > 0;) {
            const auto length = recv(peer, packet, sizeof packet, 0);
            // The raw socket delivers the IP header too, so the eight-byte message is found from
            // the end; 0x11 is a membership query.
            count += length >= 8 && packet[length - 8] == 0x11;
        }
        return count;
    };

    option_igmp_querier = 10; // "Force Enabled"
    igmp_querier_service();
    EXPECT_TRUE(igmp_querier_active());
    EXPECT_EQ(queries(), 0);
    engine_tick = seconds(5);
    igmp_querier_service();
    EXPECT_EQ(queries(), 2);

    // The checksum is the complement of the sum of the 16-bit words: 0x1164 gives 0xEE9B.
    const uint8_t query[8] = {0x11, 100, 0xEE, 0x9B};
    TwoHosts::send(peer, "224.0.0.1", 0, query, sizeof query);
    EXPECT_EQ(queries(), 1); // its own comes back to it
    engine_tick = seconds(21);
    igmp_querier_service();
    EXPECT_TRUE(log.lines().contains("IGMP : Lower IP Querier on network IP 10.77.0.2"));
    EXPECT_EQ(queries(), 0);

    // After 126 seconds without another query from the peer, the console takes the asking back.
    engine_tick = seconds(21 + 126);
    igmp_querier_service();
    EXPECT_EQ(queries(), 2);

    option_igmp_querier = 8;
    igmp_querier_service();
    EXPECT_FALSE(igmp_querier_active());
    EXPECT_TRUE(log.lines().contains("IGMP : Closing socket"));
}

TEST(IgmpQuerier, KnowsOnlySoManyMembers)
{
    TwoHosts hosts;
    const int peer = hosts.rawSocketThere(IPPROTO_IGMP);
    option_igmp_querier = 10;
    igmp_querier_service();
    const auto members_after_a_report = [&](size_t before) {
        igmp_members.assign(before, {address("10.1.1.1"), 0, engine_tick});
        const uint8_t report[8] = {0x16, 0, 0xF9, 0xFE, 239, 255, 0, 1};
        // The report needs time to cross, so sending and servicing go on for about 100 ms.
        for (int i = 0; i < 20; ++i, usleep(5000)) {
            TwoHosts::send(peer, "224.0.0.1", 0, report, sizeof report);
            igmp_querier_service();
        }
        return igmp_members.size();
    };
    // Filling the one free place proves that the report arrives; without that, an unchanged full
    // list would prove nothing.
    EXPECT_EQ(members_after_a_report(IGMP_MEMBERS_MAX - 1), IGMP_MEMBERS_MAX);
    EXPECT_EQ(members_after_a_report(IGMP_MEMBERS_MAX), IGMP_MEMBERS_MAX);
}
