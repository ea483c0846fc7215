/*
 * Cuts the byte stream of the CITP link into messages without ever waiting for data.
 * citp_peer_receive() connects when that is due. read_citp_message() then fills the buffer up to a
 * whole header, learns the message's size from it and reads on to that size. Each complete message
 * goes to citp_peer_handle(). Progress is kept in citp_input, so a message that comes in pieces is
 * continued on a later tick.
 */
#include "sceniva/enginebuild/citp_receive.h"

#include <cerrno>
#include <vector>

#include <sys/socket.h>

#include "engine/citp/message.h"
#include "engine/comms/citp_link.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "sceniva/scene/msex/citp_peers.h"

namespace
{

constexpr size_t USUAL_CAPACITY = 10000;
constexpr size_t LARGEST_MESSAGE = 16 << 20; // a picture, or the patch of a large rig
constexpr int MESSAGES_A_STEP = 1000;
constexpr double CONNECT_TICKS = 66.6666;

// The first `read` bytes of the buffer are filled. The buffer's size is its capacity, not the
// length of a message.
struct {
    std::vector<uint8_t> buffer;
    size_t read;
    size_t expected; // 0 while the header is incomplete
    uint64_t connect_tick;
} citp_input;

bool connect_if_due()
{
    citp_input.read = citp_input.expected = 0;
    // With a last try at tick 100, tick 166 is still too early and 167 connects.
    if (double(engine_tick) < double(citp_input.connect_tick) + CONNECT_TICKS)
        return false;
    citp_input.connect_tick = engine_tick;
    return citp_poll_peers_connect() || citp_poll_broadcast();
}

bool give_up(const char *reason)
{
    citp_close(reason);
    citp_input.read = citp_input.expected = 0;
    // Makes the next try wait the full interval after a failure, too.
    citp_input.connect_tick = engine_tick;
    return false;
}

// Reads the message up to byte `end`. False while that much hasn't come yet.
bool read_up_to(size_t end)
{
    while (citp_input.read < end) {
        const ssize_t length = recv(citp_link_socket(), citp_input.buffer.data() + citp_input.read,
                                    end - citp_input.read, MSG_DONTWAIT);
        // Nothing is lost here: `read` stays, and the next call goes on from there. A length of 0
        // is different: the peer has closed the connection.
        if (length < 0 && (errno == EAGAIN || errno == EINTR))
            return false;
        if (length <= 0)
            return give_up("Closed by the peer");
        citp_input.read += size_t(length);
    }
    return true;
}

bool take_header()
{
    const size_t size = get_le32(citp_input.buffer.data() + CITP_SIZE_OFFSET);
    if (get_le32(citp_input.buffer.data()) != citp_code("CITP") || size < CITP_HEADER_SIZE)
        return give_up("Bad header");
    if (size > LARGEST_MESSAGE) {
        host_info_message("Capture command size too big");
        return give_up("Capture command size too big");
    }
    // Only ever grows the buffer, and keeps the header that is already in it.
    citp_input.buffer.resize(std::max(size, citp_input.buffer.size()));
    citp_input.expected = size;
    return true;
}

bool read_citp_message()
{
    // Never reads past the current message, so the next one starts at byte 0 again.
    return (citp_input.expected || (read_up_to(CITP_HEADER_SIZE) && take_header())) &&
           read_up_to(citp_input.expected);
}

} // namespace

int citp_peer_receive()
{
    if (!citp_capture_in_use() || (!citp_is_open() && !connect_if_due()))
        return 0;
    if (citp_input.buffer.empty())
        citp_input.buffer.resize(USUAL_CAPACITY);
    citp_link_send_rest();
    for (int count = 0; count < MESSAGES_A_STEP && citp_is_open() && read_citp_message(); ++count) {
        citp_peer_handle({citp_input.buffer.data(), citp_input.expected});
        citp_input.read = citp_input.expected = 0;
    }
    // Only between messages, as a new buffer would drop the bytes of a half-read one.
    if (!citp_input.read && citp_input.buffer.size() > USUAL_CAPACITY)
        citp_input.buffer = std::vector<uint8_t>(USUAL_CAPACITY);
    return 1;
}

size_t citp_receive_capacity()
{
    return citp_input.buffer.size();
}
