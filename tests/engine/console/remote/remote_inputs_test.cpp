/*
 * Sends datagrams and a TCP stream between the addresses that TwoHosts provides and checks what
 * the remote inputs make of them. One test watches a separate test console through its "heard"
 * command, while the others call the receiving functions in this process. Arrival takes an unknown
 * time, so most network results are polled for. Wing slots and sun times are checked by direct
 * calls without a network.
 */
#include <gtest/gtest.h>

#include <QDeadlineTimer>
#include <QProcess>
#include <QThread>

#include "engine/comms/panel_link.h"
#include "engine/comms/zrep.h"
#include "engine/console/remote/custom_link.h"
#include "engine/console/remote/sun_times.h"
#include "engine/console/remote/tcnet.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "tests/support/test_console.h"
#include "tests/support/two_hosts.h"

#include <arpa/inet.h>
#include <unistd.h>

using namespace std::string_literals;

// Tries the condition every 2 ms for up to a minute and returns at the first success. The
// condition runs many times, so it may do the polling itself, but it must bear repetition.
static bool eventually(const std::function<bool()> &condition)
{
    for (const QDeadlineTimer deadline(60'000); !deadline.hasExpired(); QThread::msleep(2))
        if (condition())
            return true;
    return false;
}

// Passes the length on, so zero bytes inside the text are sent too. Literals containing them need
// the s suffix, since a plain one would end at the first zero.
static void sendText(int fd, const char *ip, int port, const std::string &text)
{
    TwoHosts::send(fd, ip, port, text.data(), int(text.size()));
}

TEST(RemoteInputs, EachReachesTheTestConsole)
{
    const TwoHosts hosts;
    TestConsole console(hosts);
    console.run("remote-inputs 10.77.0.1 7000");
    const int here = socket(AF_INET, SOCK_DGRAM, 0);
    // Some literals are split because an escape would otherwise swallow the next character: \x03
    // followed by F would read as one hex number, \0 followed by 01 as one octal number. The PERZ
    // header gives a length of 4, so "01,5" is taken and the rest ignored. Without a header the
    // whole datagram counts. In the name, the zero byte becomes a blank and the text is padded to
    // 12.
    const struct {
        int port;
        std::string datagram, effect;
    } cases[] = {
        {6554, "tolvssP\x40\x05\x40\x02\x0d\x01"s, "key 40 LED 1\n"},
        {6554,
         "TolvSSP\x40\x0f\x48\x03"
         "Front\0wash"s,
         "name 3 \"Front wash  \"\n"},
        {6553,
         "PERZ\0\0\1\0\x04\0"
         "01,5Hsurplus"s,
         "remote control \"01,5\"\n"},
        {6553, "77,1H", "remote control \"77,1H\"\n"},
        {7000, "GO 3", "text \"GO 3\" on channel 21\n"},
        {60000,
         "\0\0\1\0\0\0\2\2"
         "PLAYER-1DECK-ONE"s,
         "player PLAYER-1 DECK-ONE\n"},
    };
    for (const auto &c : cases) {
        sendText(here, "10.77.0.2", c.port, c.datagram);
        EXPECT_TRUE(eventually([&] { return console.run("heard").find(c.effect) != std::string::npos; }))
            << c.effect;
    }
}

TEST(RemoteInputs, ZrepKeepsToTheBufferTheDatagramAndTheSession)
{
    const TwoHosts hosts;
    option_remote_port = 6553;
    ASSERT_TRUE(zrep_open_socket(0));
    const int stranger = hosts.socketThere("10.77.0.3", 0), master = hosts.socketThere("10.77.0.2", 0);
    const auto next = [] {
        std::vector<uint8_t> buffer(8);
        int length = 0;
        // The assignment is the condition, so waiting ends at the first length that isn't zero.
        // After a timeout the result is an empty text.
        eventually([&] { return length = zrep_receive(buffer.data(), 8, nullptr); });
        return std::string(buffer.begin(), buffer.begin() + length);
    };
    sendText(master, "10.77.0.1", 6553, std::string(1000, 'x'));
    EXPECT_EQ(next(), "xxxxxxxx");
    // This header promises 0x3DF = 991 bytes and the datagram is dropped. The next one promises 64
    // but brings 3, and is cut to those.
    sendText(master, "10.77.0.1", 6553, "ZREP\0\0\0\0\xdf\x03too long"s);
    sendText(master, "10.77.0.1", 6553, "ZREP\0\0\0\0\x40\0cut"s);
    EXPECT_EQ(next(), "cut");

    net_session_mode = 1;
    option_playback_sync_ip = address("10.77.0.2");
    // The stranger sends first, so reading "yes" next means that "no" was discarded.
    sendText(stranger, "10.77.0.1", 6553, "no");
    sendText(master, "10.77.0.1", 6553, "yes");
    EXPECT_EQ(next(), "yes");
}

TEST(RemoteInputs, ACustomStreamIsHandedOnLineByLineAndEndsWithItsPeer)
{
    const TwoHosts hosts;
    QProcess server;
    // The server prints an empty line once it is listening, which is the sign that connecting can
    // succeed. It adds the line ends itself, so "one" comes back as a complete line.
    hosts.startThere(&server, "python3",
                     {"-uc", "import socket\ns=socket.create_server(('',7000))\nprint()\nc=s.accept()[0]\n"
                             "c.sendall(c.recv(9)+b'\\ntwo\\n')"});
    ASSERT_TRUE(server.waitForReadyRead(60'000));
    // Static, because the handler below captures nothing and can't reach a local variable
    // otherwise.
    static std::vector<std::string> lines;
    host_udp_text_input = [](int, const char *text, int length, void *used) {
        lines.emplace_back(text, std::find(text, text + length, '\n'));
        *static_cast<int *>(used) = int(lines.back().size()) + 1;
        return 1;
    };
    option_custom_tcp_type = 1;
    option_custom_tcp_ip = address("10.77.0.2");
    option_custom_tcp_port = 7000;
    ASSERT_TRUE(custom_comms_open());
    // Sending fails until the connection stands. The comma runs the poll before each attempt.
    ASSERT_TRUE(eventually([] { return custom_comms_poll(), custom_comms_send("one", 3); }));
    ASSERT_TRUE(eventually([] { return custom_comms_poll(), lines.size() == 2; }));
    EXPECT_EQ(lines, (std::vector<std::string>{"one", "two"}));
    server.waitForFinished();
    EXPECT_TRUE(eventually([] { return custom_comms_poll(), !custom_comms_send("x", 1); }));
}

TEST(RemoteInputs, TheGatewayCountsPlayersUntilTheyFallSilent)
{
    const TwoHosts hosts;
    const int player = hosts.socketThere("0.0.0.0", 60000);
    ASSERT_EQ(system("ip route add default dev stage0"), 0);
    option_timecode_decode = 6;
    ASSERT_TRUE(tcnet_ensure_open());
    const uint8_t status[24] = {0, 0, 1, 0, 0, 0, 2, 2};
    engine_tick = 100;
    tcnet_note_node(status, sizeof status, address("10.77.0.2"));
    tcnet_note_node(status, sizeof status, address("10.77.0.1")); // the console's own, as broadcasts return
    tcnet_poll();
    char gateway[40];
    ASSERT_EQ(TwoHosts::receive(player, gateway, sizeof gateway), 25);
    // Bytes 4 and 5 are left out of the comparison. The last byte counts one player, as the
    // console's own packet isn't included.
    EXPECT_EQ(std::string(gateway, 4) + std::string(gateway + 6, 19), "ff\1\0\2\2GW-TolvaGW-VEROD\1"s);
    // Moving the tick by hand makes the player fall silent without any real waiting.
    engine_tick += 167;
    tcnet_poll();
    EXPECT_EQ(tcnet_nodes[0].ip, 0u);
}

TEST(RemoteInputs, UnitsGetTheSlotsOfTheirWings)
{
    wing_table[2].flags = 0x10;
    wing_table[2].words_2[0] = 20;
    // Unit 23 is 3 above the wing's base of 20, and wing 2 with six slots per wing gives 2 * 6 + 3
    // = 15. Unit 26 is 6 above the base and falls outside.
    EXPECT_EQ(remote_slot_register(23, 0), 15);
    EXPECT_EQ(remote_slot_of(23), 15);
    EXPECT_EQ(remote_slot_register(26, 0), REMOTE_NO_SLOT);
    remote_direct_ids = true;
    EXPECT_EQ(remote_slot_register(47, 0), 47);
    EXPECT_EQ(remote_slot_register(48, 0), REMOTE_NO_SLOT);
}

TEST(RemoteInputs, TheSunRisesAsTheAlmanacSays)
{
    constexpr time_t day = 646272000; // 25 June 1990, its example for Wayne, New Jersey
    time_t rise, set;
    // Any moment of the day will do, hence the added 5000 seconds. The rise is expected at about
    // 5:26 local time, within 36 seconds.
    sun_times(&rise, &set, 40.9, -74.3, -4, day + 5000);
    EXPECT_NEAR(double(rise - day) / 3600, 5.441, 0.01);
    // At 80 degrees north the sun doesn't set in June, and both results must then be 0.
    sun_times(&rise, &set, 80, 15, 1, day);
    EXPECT_EQ(rise | set, 0);
}
