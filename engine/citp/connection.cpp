/*
 * Carries CITP messages over a stream socket without ever waiting for the peer. Reading gathers
 * bytes in the link until one whole message is there, over as many calls as that takes. Sending
 * puts a message behind what is still unsent and writes as much as the socket accepts;
 * msex_send_rest has to be called again for the remainder. A failure is only reported: closing the
 * link with msex_close is left to the caller.
 */
#include "engine/citp/connection.h"

#include <cerrno>
#include <cstring>

#include <sys/socket.h>

#include "engine/dmxnet/sockets.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"

namespace
{
// Ticks are whole numbers, so 99 still pass and 100 are too many.
constexpr double MESSAGE_TIMEOUT_TICKS = 99.9999;
// A peer that leaves more than the thumbnails of a whole library unread has stopped reading.
constexpr size_t UNSENT_MAX = 260 * size_t(MSEX_PACKET_SIZE);

// Looks at errno, so it must be called straight after the recv or send that failed. An interrupted
// call counts as one to repeat later.
bool would_block()
{
    return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR;
}

void log_error(const CitpConnection &link)
{
    host_log_debug("MSEX: Error on server %i - %s", link.id, strerror(errno));
}

// The size that the message has as far as is known. 0 when it isn't one.
size_t message_size(const CitpConnection &link)
{
    // Until the header is complete, only the header is asked for, as the message's length stands
    // in it.
    if (link.received < CITP_HEADER_SIZE)
        return CITP_HEADER_SIZE;
    if (memcmp(link.incoming.data(), "CITP", 4)) {
        host_log_debug("MSEX: Server %i non-CITP header", link.id);
        return 0;
    }
    const uint32_t size = get_le32(link.incoming.data() + CITP_SIZE_OFFSET);
    // A size below the header's would make the count of missing bytes in msex_read_message wrap
    // around. The upper limit bounds how far a peer can make the buffer grow.
    if (size >= CITP_HEADER_SIZE && size <= CITP_MESSAGE_MAX)
        return size;
    host_log_debug("MSEX: Server %i message size %u", link.id, size);
    return 0;
}

CitpRead nothing_came(const CitpConnection &link, uint64_t tick)
{
    // Counted from the message's first byte, not its latest, so a peer that trickles bytes runs
    // out of time as well. Between messages there is no limit.
    if (!link.received || double(tick - link.first_byte_tick) <= MESSAGE_TIMEOUT_TICKS)
        return CitpRead::NOTHING;
    const char *part = link.received < CITP_HEADER_SIZE ? "header" : "data";
    host_log_debug("MSEX: Server %i time out (%s).", link.id, part);
    return CitpRead::FAILED;
}
} // namespace

// On MESSAGE, the span points into the link's own buffer and holds until the next read or the
// close.
CitpRead msex_read_message(CitpConnection *link, uint64_t tick, std::span<const uint8_t> *message)
{
    for (;;) {
        const size_t size = message_size(*link);
        if (!size)
            return CitpRead::FAILED;
        // Reached at the earliest in the pass after the header came in, when message_size gives
        // the real length. A message that is nothing but a header is complete right then.
        if (link->received == size) {
            *message = {link->incoming.data(), size};
            link->received = 0;
            return CitpRead::MESSAGE;
        }
        if (link->incoming.size() < size)
            link->incoming.resize(size);
        // Never asks for more than this message lacks, so the start of the next one stays in the
        // socket.
        const ssize_t count =
            recv(link->socket, link->incoming.data() + link->received, size - link->received, MSG_DONTWAIT);
        if (count < 0 && would_block())
            return nothing_came(*link, tick);
        if (count < 0)
            log_error(*link);
        if (count <= 0) // a peer that closed between messages may still read
            return count == 0 && !link->received ? CitpRead::NOTHING : CitpRead::FAILED;
        if (!link->received)
            link->first_byte_tick = tick;
        link->received += size_t(count);
    }
}

// True means that the message was accepted, not that it has left: up to UNSENT_MAX bytes may still
// be waiting.
bool msex_send(CitpConnection *link, MsexPacket *packet)
{
    const std::span<const uint8_t> message = msex_packet_finish(packet);
    link->outgoing.insert(link->outgoing.end(), message.begin(), message.end());
    if (!msex_send_rest(link))
        return false;
    if (link->unsent() <= UNSENT_MAX)
        return true;
    host_log_debug("MSEX: Server %i doesn't read", link->id);
    return false;
}

bool msex_send_rest(CitpConnection *link)
{
    while (link->unsent()) {
        const ssize_t count = send(link->socket, link->outgoing.data() + link->sent, link->unsent(),
                                   MSG_DONTWAIT | MSG_NOSIGNAL);
        if (count < 0 && would_block())
            break;
        if (count < 0) {
            log_error(*link);
            return false;
        }
        // The socket may take only part of it; the next turn goes on from there.
        link->sent += size_t(count);
    }
    // Moving the rest to the front each time would cost more than the sending.
    if (link->sent > link->outgoing.size() / 2) {
        // With 1,000 bytes, 500 sent leave the buffer alone, and 501 move the other 499 to the
        // front. When all is sent, this empties it.
        link->outgoing.erase(link->outgoing.begin(), link->outgoing.begin() + ptrdiff_t(link->sent));
        link->sent = 0;
    }
    return true;
}

void msex_close(CitpConnection *link)
{
    if (!link->socket)
        return;
    sock_close(&link->socket);
    host_log_debug("Closed MSEX socket id %i", link->id);
    // Only the id survives the reset. Half-read and unsent bytes go, so that a new connection
    // doesn't start with them.
    const int id = link->id;
    *link = {};
    link->id = id;
}
