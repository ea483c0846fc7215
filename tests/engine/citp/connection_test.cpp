/*
 * Checks reading and sending on a CITP connection through a real pair of sockets, with the test
 * holding the far end. Bytes written there arrive in pieces, joined together, broken or too late,
 * and each read must tell a whole message from nothing yet and from a failure. The log lines are
 * compared too, as they name the reason. The sending side is filled until the socket takes no
 * more, to see that the rest is kept and goes out in order.
 */
#include "engine/citp/connection.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/dmxnet/sockets.h"
#include "tests/support/citp_messages.h"
#include "tests/support/log_capture.h"

namespace
{
// The connection owns one end of the pair and msex_close ends it; the test closes the other. The
// id 3 is the number that the expected log lines name.
class CitpConnectionTest : public testing::Test
{
protected:
    CitpConnectionTest()
    {
        int pair[2];
        socketpair(AF_UNIX, SOCK_STREAM, 0, pair);
        link.socket = pair[0];
        link.id = 3;
        peer = pair[1];
    }
    ~CitpConnectionTest() override
    {
        close(peer);
        msex_close(&link);
    }

    void come(const QByteArray &data)
    {
        EXPECT_EQ(write(peer, data.data(), size_t(data.size())), data.size());
    }
    CitpRead read(uint64_t tick = 0) { return msex_read_message(&link, tick, &message); }

    const LogCapture log;
    CitpConnection link;
    int peer;
    // What the last read gave; the tests look at it before they read again.
    std::span<const uint8_t> message;
};

const QByteArray ask = clientMessage("GVSr", 0, {});
} // namespace

TEST_F(CitpConnectionTest, KeepsWhatHasComeOfAMessage)
{
    // The message comes in three parts: 10 bytes, 15 more, then the rest with a second message
    // right behind it. The second must be found without another write, and nothing may be left
    // after it.
    come(ask.left(10));
    EXPECT_EQ(read(), CitpRead::NOTHING);
    come(ask.mid(10, 15));
    EXPECT_EQ(read(), CitpRead::NOTHING);
    come(ask.mid(25) + ask);
    EXPECT_EQ(read(), CitpRead::MESSAGE);
    EXPECT_EQ(message.size(), size_t(ask.size()));
    EXPECT_EQ(read(), CitpRead::MESSAGE);
    EXPECT_EQ(read(), CitpRead::NOTHING);
    // The peer ends only its sending side, and no message is half read, so the connection goes on.
    shutdown(peer, SHUT_WR);
    EXPECT_EQ(read(), CitpRead::NOTHING) << "it may still listen";
}

TEST_F(CitpConnectionTest, EndsWithWhoeverDoesntSpeakCitp)
{
    const auto sized = [](uint32_t size) {
        QByteArray bytes = ask;
        // The message size stands in four bytes from byte 8, lowest first.
        put_le32(reinterpret_cast<uint8_t *>(bytes.data()) + 8, size);
        return bytes;
    };
    // One case has a wrong beginning, one a size that is too small and two a size that is too
    // large. 128 * 1024 + 1 is 131073, one above the limit, and the last would be negative if it
    // were read as signed.
    const struct {
        QByteArray bytes;
        const char *line;
    } cases[] = {{"GET / HTTP/1.1\r\nHost: vendrel\r\n", "MSEX: Server 3 non-CITP header"},
                 {sized(23), "MSEX: Server 3 message size 23"},
                 {sized(128 * 1024 + 1), "MSEX: Server 3 message size 131073"},
                 {sized(0xFFFFFFFF), "MSEX: Server 3 message size 4294967295"}};
    for (const auto &test : cases) {
        come(test.bytes);
        EXPECT_EQ(read(), CitpRead::FAILED);
        EXPECT_EQ(log.lines().last(), test.line);
        // Empties the socket and forgets what was received, so that the next case begins at a
        // message's start. MSG_DONTWAIT keeps this from hanging when nothing is left.
        char rest[100];
        recv(link.socket, rest, sizeof rest, MSG_DONTWAIT);
        link.received = 0;
    }
    // Unlike an end between messages, an end within one is a failure.
    come(ask.left(10));
    shutdown(peer, SHUT_WR);
    EXPECT_EQ(read(), CitpRead::FAILED) << "the rest never comes";
}

TEST_F(CitpConnectionTest, WaitsThreeSecondsForTheRest)
{
    // An idle read at tick 10 mustn't start the clock: counted from there, the wait would be over
    // by tick 1000. It runs from the first bytes, so 1099 still waits and 1100, a hundred ticks
    // on, gives up. 10 bytes stop within the header, 25 after it.
    EXPECT_EQ(read(10), CitpRead::NOTHING);
    for (const auto &[length, line] : {std::pair{10, "MSEX: Server 3 time out (header)."},
                                       std::pair{25, "MSEX: Server 3 time out (data)."}}) {
        come(ask.left(length));
        EXPECT_EQ(read(1000), CitpRead::NOTHING);
        EXPECT_EQ(read(1099), CitpRead::NOTHING);
        EXPECT_EQ(read(1100), CitpRead::FAILED);
        EXPECT_EQ(log.lines().last(), line);
        link.received = 0;
    }
}

TEST_F(CitpConnectionTest, SendsTheRestLater)
{
    static MsexPacket packet;
    const QByteArray content(60000, 'x');
    QByteArray sent, got;
    // 30 packets of about 60000 bytes make some 1.8 MB, more than the socket takes while nobody
    // reads. Each begins with its own number, so a lost or swapped one shows in the comparison.
    for (char i = 0; i < 30; ++i) {
        msex_packet_begin(&packet, 0, citp_code("EThn"));
        msex_put_u8(&packet, i);
        msex_put_bytes(&packet, content.data(), content.size());
        ASSERT_TRUE(msex_send(&link, &packet));
        sent.append(reinterpret_cast<const char *>(packet.bytes), packet.length);
    }
    EXPECT_GT(link.unsent(), 0u);
    QByteArray part(100000, 0);
    // Reading makes room and msex_send_rest fills it again. If it sent nothing while bytes were
    // still due, the next recv would find none and the test would end there instead of waiting
    // forever.
    while (got.size() < sent.size()) {
        const ssize_t count = recv(peer, part.data(), size_t(part.size()), MSG_DONTWAIT);
        ASSERT_GT(count, 0);
        got += part.left(int(count));
        ASSERT_TRUE(msex_send_rest(&link));
    }
    EXPECT_TRUE(got == sent);

    int messages = 0;
    // Nobody reads now, so each packet adds to what is unsent until msex_send refuses. That must
    // happen after more than 255 packets, about 15 MB, and before 400, about 24 MB. The 1000 ends
    // the loop if it never does.
    while (messages < 1000 && msex_send(&link, &packet))
        ++messages;
    EXPECT_GT(messages, 255) << "a library's thumbnails have room";
    EXPECT_LT(messages, 400) << "who never reads is let go";
}
