/*
 * Checks the links between consoles over real sockets: whom the program follows, how a show is
 * synced, how messages are put together, and when a link ends. The other side is a separate
 * console program, a bare listener, a plain connection or a LinkPeer. The tests drive the service
 * themselves, mostly through runUntil(), which also moves engine_tick on much faster than real
 * time. Tests about silence move the clock by hand instead, since runUntil() marks the links as
 * just heard.
 */
#include "engine/comms/links.h"

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/comms/messages.h"
#include "engine/dmxnet/artnet/artnet.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/showfile/show_file.h"
#include "tests/support/link_peer.h"
#include "tests/support/log_capture.h"
#include "tests/support/patch.h"
#include "tests/support/test_console.h"
#include "tests/support/two_hosts.h"
#include "tests/support/source_tree.h"

#include <QDeadlineTimer>
#include <QFile>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>
#include <utime.h>

namespace
{

// Each test starts with a fresh link table and an open Art-Net socket, and closes its links at the
// end while the two hosts still exist.
class LinksTest : public testing::Test
{
protected:
    LinksTest()
    {
        own_product = PRODUCT_SCENIVA;
        engine_set_universes(1);
        comms_init();
        artnet_open_socket();
    }
    ~LinksTest() override { comms_close_all(); }

    // The engine's clock runs far ahead of the console's, which must not seem silent for that.
    static void passASecond()
    {
        // 34 ticks stand for a second. Marking the links and consoles as just heard keeps them
        // from timing out. An entry whose last_seen is 0 is unused and must stay so.
        engine_tick += 34;
        for (CommsLink &link : comms_links)
            link.heard = engine_tick;
        for (ConsoleInfo &console : console_info)
            console.last_seen = console.last_seen ? engine_tick : 0;
    }

    // Runs the service until something holds.
    static bool runUntil(const auto &condition)
    {
        std::vector<uint8_t> levels(static_cast<size_t>(channel_count));
        // The limit of 60000 ms is real time. Each pass sleeps 20 ms but counts as a second for
        // the engine, so a wait of 1000 ticks takes about 30 passes.
        for (const QDeadlineTimer patience(60000); !condition(); usleep(20000)) {
            if (patience.hasExpired())
                return false;
            // Input comes before the service, so what a pass hears can be acted on in the same
            // pass.
            artnet_poll_input(levels.data());
            comms_service();
            comms_sync_request_poll();
            passASecond();
        }
        return true;
    }

    // Calls this program as another console does.
    static int call()
    {
        const int fd = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in own = {};
        own.sin_family = AF_INET;
        own.sin_port = htons(COMMS_TCP_PORT);
        own.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        comms_service(); // listens
        // The system completes the connection as soon as the port listens. The program itself
        // takes the call in a later comms_service().
        if (connect(fd, reinterpret_cast<const sockaddr *>(&own), sizeof own))
            ADD_FAILURE() << "nobody listens";
        return fd;
    }

    static bool isClosed(int fd)
    {
        char rest[1000];
        pollfd waiting = {fd, POLLIN, 0};
        // Data that still waits is read away first, since the end of the stream comes after it. If
        // nothing waits, the connection counts as open.
        while (poll(&waiting, 1, 0) > 0)
            if (recv(fd, rest, sizeof rest, 0) <= 0)
                return true;
        return false;
    }

    TwoHosts hosts;
};

} // namespace

TEST_F(LinksTest, FollowAConsoleWhileItIsThere)
{
    const EmptyPatch patch;
    TestConsole console(hosts, {}, {"--name", "FOH"});
    ASSERT_TRUE(runUntil([] { return comms_has_non_master_link(); }));
    EXPECT_EQ(show_data_sync_ip, address("10.77.0.2"));
    // A newly followed console has yet to give its show, so a resync is pending.
    EXPECT_TRUE(comms_state_flags & COMMS_STATE_RESYNC);
    char label[64];
    EXPECT_TRUE(comms_console_label(show_data_sync_ip, label));
    EXPECT_STREQ(label, "FOH 10.77.0.2");
    EXPECT_EQ(comms_min_peer_version(), COMMS_VERSION);

    // Set by hand, as nothing has been synced here. Losing the console must clear it along with
    // the followed address.
    comms_state_flags |= COMMS_STATE_SYNCED;
    console.quit();
    EXPECT_TRUE(runUntil([] { return !comms_has_non_master_link(); }));
    EXPECT_EQ(show_data_sync_ip, 0u);
    EXPECT_FALSE(comms_state_flags & COMMS_STATE_SYNCED);
}

// The home hangs: its system takes calls, but nobody says hello. Another one refuses them.
TEST_F(LinksTest, GoToAConsoleThatAnswersAndHomeOnceThatDoes)
{
    const uint32_t home = address("10.77.0.2"), deaf = address("10.77.0.3"), backup = address("10.77.0.4");
    // Only the home and the backup have listeners, so calls to the third address are refused.
    const int at_home = hosts.listenerThere("10.77.0.2", COMMS_TCP_PORT);
    const int at_backup = hosts.listenerThere("10.77.0.4", COMMS_TCP_PORT);
    for (const uint32_t ip : {home, deaf, backup}) {
        // The last byte of the address, 2, 3 or 4, serves as the place in the table. A last_seen
        // other than 0 makes passASecond() keep the entry alive.
        ConsoleInfo &console = console_info[ip >> 24];
        console.last_seen = console.flags = 1;
        console.ip = ip;
    }
    comms_home_ip = home;
    // Says hello to whoever calls the given listener, and tells whether that console is followed.
    // The calls that the home takes in the first two waits get no answer, as only the backup's
    // listener is passed. The accepted sockets stay open so that the link lasts.
    const auto is_followed = [home](uint32_t ip, int listener) {
        uint8_t hello[12] = {};
        comms_put_header(hello, COMMS_HELLO, sizeof hello);
        pollfd callers = {listener, POLLIN, 0};
        while (poll(&callers, 1, 0) > 0)
            send(accept(listener, nullptr, nullptr), hello, sizeof hello, MSG_NOSIGNAL);
        // Until the home answers, no console but the awaited one may be followed.
        EXPECT_TRUE(!show_data_sync_ip || show_data_sync_ip == ip || ip == home);
        return show_data_sync_ip == ip;
    };
    ASSERT_TRUE(runUntil([&] { return is_followed(backup, at_backup); }));
    const uint64_t later = engine_tick + 1000;
    // Also ends early if the backup is dropped, which the next line then reports.
    EXPECT_TRUE(runUntil([&] { return !is_followed(backup, at_backup) || engine_tick > later; }));
    EXPECT_EQ(show_data_sync_ip, backup);
    EXPECT_TRUE(runUntil([&] { return is_followed(home, at_home); }));
}

TEST_F(LinksTest, AreSyncedOnlyWithAWholeShow)
{
    const EmptyPatch patch(16);
    const LogCapture log;
    // The quotes can't stay in a directory's name and come out as underscores in the path checked
    // below.
    TestConsole console(hosts, "show/demo.shw", {"--name", "The \"House\""});
    QFile saved(QString::fromStdString(console.run("path show/demo.shw")).trimmed());
    // Within a record: a file that ends between two is a shorter show.
    ASSERT_TRUE(saved.open(QIODevice::ReadWrite));
    // Cuts the file 15 bytes after the line break before an H record, which is inside that record.
    ASSERT_TRUE(saved.resize(saved.readAll().indexOf("\nH,") + 15));
    saved.close();

    const auto complaints = [&log] { return log.lines().filter("The console's show is damaged").size(); };
    ASSERT_TRUE(runUntil([&] { return complaints() > 0; }));
    // Lets another 1500 ticks pass with the damaged show still on offer. The complaint must not be
    // repeated with each try.
    const uint64_t tries_later = engine_tick + 1500;
    runUntil([&] { return engine_tick > tries_later; });
    EXPECT_EQ(complaints(), 1);
    EXPECT_FALSE(comms_state_flags & COMMS_STATE_SYNCED);

    // Twelve older synced shows, with day 1 the oldest by its file time.
    for (int day = 1; day <= 12; ++day) {
        const QString older = QString("show/synced/Guest 10.77.0.%1/tour").arg(day);
        patch.data.write(older + ".console/models/stage.vmo", "");
        patch.data.write(older + ".shw", "");
        const utimbuf times = {day, day};
        utime(qPrintable(patch.data.path(older + ".shw")), &times);
    }
    comms_home_ip = address("10.77.0.1"); // which hasn't been on since
    comms_target_ip = TestConsole::ip();  // the user has chosen this one
    // Saving writes the whole file again, so the next try can succeed.
    console.run("save");
    EXPECT_TRUE(runUntil([] { return comms_state_flags & COMMS_STATE_SYNCED; }));
    EXPECT_EQ(QString(show_file_name), patch.data.path("show/synced/The _House_ 10.77.0.2/demo.shw"));
    // A new show makes room by dropping an old one's .console directory. The home's is spared
    // although it is the oldest, so day 2 goes.
    for (int day = 1; day <= 12; ++day)
        EXPECT_EQ(patch.data.has(QString("show/synced/Guest 10.77.0.%1/tour.console").arg(day)), day != 2)
            << day;
    EXPECT_NE(patched_channels, nullptr);
}

TEST_F(LinksTest, PutMessagesTogetherAndCloseOnOtherData)
{
    const int fd = call();
    uint8_t hello[12] = {};
    comms_put_header(hello, COMMS_HELLO, sizeof hello);
    // Five of the twelve bytes aren't a message yet. They wait in received, and the version stays
    // 0 until the rest has come.
    ASSERT_EQ(send(fd, hello, 5, 0), 5);
    ASSERT_TRUE(runUntil([] { return comms_links[0].received.size() == 5; }));
    EXPECT_EQ(comms_links[0].peer_version, 0);
    ASSERT_EQ(send(fd, hello + 5, 7, 0), 7);
    EXPECT_TRUE(runUntil([] { return comms_links[0].peer_version == COMMS_VERSION; }));

    // Offset 6 holds the length. With a length below the header's there is no telling where the
    // next message starts, so the link is closed.
    put_le16(hello + 6, 9); // shorter than its own header
    ASSERT_EQ(send(fd, hello, sizeof hello, 0), 12);
    EXPECT_TRUE(runUntil([fd] { return isClosed(fd); }));
    EXPECT_EQ(comms_links[0].socket, 0);
    close(fd);
}

TEST_F(LinksTest, EndWhenThePeerFallsSilent)
{
    const int fd = call();
    ASSERT_TRUE(runUntil([] { return comms_link_is_open(0); }));
    // The clock moves without passASecond(), so the peer really seems silent. 300 ticks are still
    // tolerated, 334 are not.
    engine_tick += 300;
    comms_service();
    EXPECT_TRUE(comms_link_is_open(0));
    engine_tick += 34;
    comms_service();
    EXPECT_FALSE(comms_link_is_open(0));
    close(fd);
}

TEST_F(LinksTest, TakeOneCallFromEachAddressAndNoneWhileStopped)
{
    // Both calls come from the loopback address. The second is closed and the first stays.
    const int first = call(), second = call();
    EXPECT_TRUE(runUntil([second] { return isClosed(second); }));
    EXPECT_FALSE(isClosed(first));
    comms_close_all();
    EXPECT_TRUE(runUntil([first] { return isClosed(first); }));
    // After comms_close_all() even a later service pass must not open a link. Only comms_reopen()
    // allows calls again.
    engine_tick += 34;
    comms_service();
    EXPECT_EQ(comms_links[0].socket, 0);
    comms_reopen();
    engine_tick += 34;
    const int third = call();
    EXPECT_TRUE(runUntil([] { return comms_links[0].socket != 0; }));
    for (int fd : {first, second, third})
        close(fd);
}

TEST_F(LinksTest, APeerThatReadsNoAnswersCannotMakeThemPileUp)
{
    LinkPeer peer(0, "10.77.0.3");
    CommsDraft hello(COMMS_HELLO, 12);
    const CommsMessage one = hello.message();
    // Each hello calls for an answer, and this peer never reads any.
    std::vector<uint8_t> flood;
    for (int i = 0; i < 2000; ++i)
        flood.insert(flood.end(), one.bytes, one.bytes + one.length);
    // First fills the queue of answers past the point where reading from the peer should pause.
    while (comms_unsent_size(0) <= COMMS_UNSENT_PAUSE) {
        peer.offer(flood);
        kes_comms_rx();
    }
    // Twenty more floods of 2000 messages are offered. What is held may grow by less than 100000
    // bytes, which works only if the program has stopped reading.
    for (int pass = 0; pass < 20; ++pass) {
        peer.offer(flood);
        kes_comms_rx();
    }
    EXPECT_LT(comms_unsent_size(0) + comms_links[0].received.size(), COMMS_UNSENT_PAUSE + 100000);
    // More than the 334 ticks that end a silent link, so a peer that is no longer read from is
    // dropped as well.
    engine_tick += 400;
    comms_service();
    EXPECT_FALSE(comms_link_is_open(0));
}

TEST_F(LinksTest, EndWhenTooMuchWaitsForThePeer)
{
    const LinkPeer peer(0, "10.77.0.3");
    const CommsDraft large(COMMS_TEST, COMMS_BUFFER_SIZE - 1);
    // A message must stay below COMMS_BUFFER_SIZE, so one byte less is the largest that can be
    // sent.
    EXPECT_FALSE(CommsDraft(COMMS_TEST, COMMS_BUFFER_SIZE).send(0));
    size_t sent = 0;
    // The limit of 100 keeps the loop finite should send() never refuse.
    while (sent < 100 && large.send(0))
        ++sent;
    // The queue takes about COMMS_UNSENT_MOST bytes. The tolerance of 2 covers rounding and what
    // the socket itself has taken.
    EXPECT_NEAR(double(sent), COMMS_UNSENT_MOST / COMMS_BUFFER_SIZE, 2);
    // After a refused message the link must be gone by the end of the next receiving pass.
    kes_comms_rx();
    EXPECT_FALSE(comms_link_is_open(0));
}
