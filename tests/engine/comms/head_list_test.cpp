/*
 * Checks that a list of heads with their levels goes to linked consoles and not to visualisers,
 * and how it is laid out. Each peer is one end of a socket pair whose other end is handed to the
 * link table.
 */
#include "engine/comms/head_list.h"

#include <sys/socket.h>
#include <unistd.h>

#include <gtest/gtest.h>

#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/palettes/palettes.h"

namespace
{

// What a linked peer is sent after the greeting.
class Peer
{
public:
    // The flags are set after the link has been opened, and read() then discards the greeting so
    // that later reads see only what the test caused.
    Peer(int link, uint16_t flags)
    {
        int ends[2];
        EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
        own_end = ends[1];
        comms_link_opened(link, ends[0], 0x0a4d0002u + uint32_t(link));
        comms_links[link].peer_flags = flags;
        read();
    }
    // Closes only the peer's end. The other belongs to the link and goes with comms_link_close().
    ~Peer() { close(own_end); }
    Peer(const Peer &) = delete;
    Peer &operator=(const Peer &) = delete;

    std::vector<uint8_t> read() const
    {
        std::vector<uint8_t> bytes(1000);
        const ssize_t length = recv(own_end, bytes.data(), bytes.size(), MSG_DONTWAIT);
        // With nothing waiting recv() gives -1, which becomes an empty vector.
        bytes.resize(size_t(std::max<ssize_t>(length, 0)));
        return bytes;
    }

private:
    int own_end;
};

} // namespace

TEST(HeadList, GoesToConsolesOnly)
{
    const Peer console(0, COMMS_PEER_MASTER), visualiser(1, COMMS_PEER_VISUALISER);
    Palette *values = alloc_palette(2);
    values->entries[0] = {101, 0x80, 0, 0};
    values->entries[1] = {70000, 0xff, 0, 0};
    // The result counts the peers that were sent the list, here the console alone.
    EXPECT_EQ(comms_send_head_list_to_masters(values), 1);
    free_palette(values);

    const std::vector<uint8_t> message = console.read();
    // Twelve bytes come before the heads, and each head takes four: 12 + 2 * 4 = 20.
    ASSERT_EQ(message.size(), 20u);
    EXPECT_EQ(comms_message_length(message.data()), 20);
    EXPECT_EQ(get_le16(&message[8]), 41);
    EXPECT_EQ(get_le16(&message[10]), 2);
    // The level is in the top byte and the head's number in the 24 bits below: 101 is 0x65, and
    // 70000 is 0x011170, which wouldn't fit in 16 bits.
    EXPECT_EQ(get_le32(&message[12]), 0x80000065u);
    EXPECT_EQ(get_le32(&message[16]), 0xff011170u);
    EXPECT_TRUE(visualiser.read().empty());
    comms_link_close(0);
    comms_link_close(1);
}
