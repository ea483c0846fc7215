/*
 * Keeps a table of TCP links, cuts the bytes they receive into messages and queues what goes out.
 * kes_comms_rx reads the open links that aren't paused, dispatches their whole messages and then
 * flushes the queues. comms_current_link is set while a message is handled, which makes comms_send
 * queue answers instead of writing to the socket. To send, call comms_start_message, fill in the
 * fields and call comms_send before starting another message on that link.
 */
#include "engine/comms/links.h"

#include <algorithm>
#include <cerrno>
#include <chrono>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "engine/comms/comms.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"
#include "engine/comms/show_identity.h"
#include "engine/comms/sync/applying.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/console_hardware.h"

CommsLink comms_links[COMMS_LINKS];
int comms_current_link = -1;
const CommsMessage *comms_routed_message;

namespace
{

using LinkClock = std::chrono::steady_clock;

// The time for reading all links together: a quarter of Sceniva's tick.
constexpr std::chrono::microseconds READING_TIME(10000);

uint16_t own_flags()
{
    return uint16_t((own_product == PRODUCT_SCENIVA ? COMMS_PEER_VISUALISER : 0) |
                    (master_active ? COMMS_PEER_MASTER : 0) | (is_slave ? COMMS_PEER_SLAVE : 0));
}

// An interrupted call counts as waiting too, so that a signal doesn't close a working link; the
// read is tried again on the next call.
bool would_wait()
{
    return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR;
}

bool is_paused(int link)
{
    return comms_unsent_size(link) > COMMS_UNSENT_PAUSE;
}

// The answer to a routed message goes back the way that it came.
void queue_route(CommsLink &row, int length)
{
    uint8_t route[COMMS_ROUTED_AT] = {};
    comms_put_header(route, COMMS_ROUTED, COMMS_ROUTED_AT + length);
    // The old destination becomes the source, and the old source the destination. The header
    // counts the inner message too, so comms_send must append it right behind these 20 bytes.
    put_le32(route + 12, comms_routed_message->u32(16));
    put_le32(route + 16, comms_routed_message->u32(12));
    row.unsent.insert(row.unsent.end(), std::begin(route), std::end(route));
}

// wants_more: no whole message is left. out_of_time: dispatching stopped early, and whole messages
// may be left. over: the link was closed.
enum class Reading { wants_more, out_of_time, over };

// Dispatches the whole messages among the bytes that a link has received.
Reading dispatch_received(int link, bool *answered, LinkClock::time_point deadline)
{
    std::vector<uint8_t> &received = comms_links[link].received;
    Reading state = Reading::wants_more;
    size_t at = 0;
    while (state == Reading::wants_more && received.size() - at >= COMMS_HEADER_SIZE) {
        const int length = comms_message_length(received.data() + at);
        // A stream that has lost its place can't be picked up again. A length counts the header's
        // 10 bytes, and 0 means that no header was found.
        if (length < COMMS_HEADER_SIZE || length >= COMMS_BUFFER_SIZE) {
            comms_link_close(link);
            return Reading::over;
        }
        if (received.size() - at < size_t(length))
            break;
        // The handler gets a copy of the message, since it may close the link.
        const std::vector<uint8_t> message(received.begin() + ptrdiff_t(at),
                                           received.begin() + ptrdiff_t(at) + length);
        at += size_t(length);
        comms_links[link].received_any = true;
        comms_current_link = link;
        comms_dispatch(link, answered, message.data(), length);
        comms_current_link = -1;
        // Closing has emptied `received`, so erasing `at` bytes below would run past its end.
        if (!comms_link_is_open(link))
            return Reading::over;
        // Tested after the dispatch, so one whole message gets through even when the deadline has
        // passed already.
        if (is_paused(link) || LinkClock::now() >= deadline)
            state = Reading::out_of_time;
    }
    received.erase(received.begin(), received.begin() + ptrdiff_t(at));
    return state;
}

// Reads a link and dispatches its messages. False when some are left for the next call.
bool read_link(int link, bool *answered, LinkClock::time_point deadline)
{
    static uint8_t chunk[0x10000];
    CommsLink &row = comms_links[link];
    for (;;) {
        // Whole messages may be left from the last call, so they are handled before new bytes are
        // read.
        const Reading state = dispatch_received(link, answered, deadline);
        if (state != Reading::wants_more)
            return state == Reading::over;
        const ssize_t length = recv(row.socket, chunk, sizeof chunk, MSG_DONTWAIT);
        if (length <= 0) {
            // 0 means that the peer has closed its end.
            if (!length || !would_wait())
                comms_link_close(link);
            return true;
        }
        row.received.insert(row.received.end(), chunk, chunk + length);
    }
}

} // namespace

bool comms_link_is_open(int link)
{
    return comms_links[link].socket && !comms_links[link].connecting;
}

bool comms_link_is_greeted(int link)
{
    return comms_link_is_open(link) && !comms_links[link].is_new;
}

bool comms_link_follows(int link)
{
    return comms_link_is_open(link) && comms_links[link].peer_flags & COMMS_PEER_FOLLOWS;
}

int comms_link_to(uint32_t ip)
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_open(link) && comms_links[link].peer_ip == ip)
            return link;
    return -1;
}

int comms_followed_link()
{
    return show_data_sync_ip ? comms_link_to(show_data_sync_ip) : -1;
}

bool comms_peer_handled_all(int link)
{
    return !comms_links[link].receipts_due;
}

// ---- Sending ---------------------------------------------------------------------------------------------

uint8_t *comms_start_message(int link, int type)
{
    std::vector<uint8_t> &message = comms_links[link].message;
    // Bytes of the previous message may stay in the buffer, so write every field, including those
    // that are to be 0.
    message.resize(COMMS_BUFFER_SIZE);
    put_le16(message.data() + COMMS_TYPE_AT, type);
    return message.data();
}

int comms_send(int link, int length)
{
    CommsLink &row = comms_links[link];
    const int type = get_le16(row.message.data() + COMMS_TYPE_AT);
    const bool routed = comms_routed_message && link == comms_current_link && type != COMMS_ROUTED;
    // The 20 bytes of the route count too: an answer of 1048560 bytes fits alone, but not with its
    // route.
    if (length + (routed ? COMMS_ROUTED_AT : 0) >= COMMS_BUFFER_SIZE) {
        host_log_debug("COMMS message too big type %i size %i", type, length);
        return 0;
    }
    const size_t waiting = comms_unsent_size(link);
    // The queue is measured before this message is added, so it may pass the limit by one message.
    // The mark stays until the link is closed, and nothing more is queued meanwhile.
    row.overflowed |= waiting > COMMS_UNSENT_MOST;
    if (!comms_link_is_open(link) || row.overflowed)
        return 0;
    if (routed)
        queue_route(row, length);
    comms_put_header(row.message.data(), type, length);
    row.unsent.insert(row.unsent.end(), row.message.begin(), row.message.begin() + length);
    // Answers go out together when the reading is over, and a full socket is tried once a tick.
    if (comms_current_link < 0 && !waiting)
        comms_send_unsent(link);
    return 1;
}

size_t comms_unsent_size(int link)
{
    return comms_links[link].unsent.size() - comms_links[link].unsent_from;
}

void comms_send_unsent(int link)
{
    CommsLink &row = comms_links[link];
    while (comms_unsent_size(link)) {
        const ssize_t sent = send(row.socket, row.unsent.data() + row.unsent_from, comms_unsent_size(link),
                                  MSG_DONTWAIT | MSG_NOSIGNAL);
        if (sent <= 0)
            break; // a broken link is found when it is read
        if (is_paused(link))
            row.heard = engine_tick; // a paused link isn't read, but a peer that takes data is alive
        row.unsent_from += size_t(sent);
    }
    // The sent front is cut off once it is at least as long as the rest, so a cut never moves more
    // bytes than have gone out since the last one. With 3 MB queued and 1 MB sent nothing moves;
    // at 1.5 MB the other 1.5 MB move up.
    if (row.unsent_from >= comms_unsent_size(link)) {
        row.unsent.erase(row.unsent.begin(), row.unsent.begin() + ptrdiff_t(row.unsent_from));
        row.unsent_from = 0;
    }
}

int comms_send_hello(int link, int flags)
{
    const int sent = CommsDraft(COMMS_HELLO).u16(10, flags).u32(12, show_identity).send(link);
    // Only a hello that was queued and isn't itself a reply awaits an answer.
    comms_links[link].receipts_due += sent && !(flags & COMMS_HELLO_REPLY);
    return sent;
}

int comms_send_link_status(int link)
{
    return CommsDraft(COMMS_LINK_STATUS).u16(COMMS_HEADER_SIZE, own_flags()).send(link);
}

// ---- Opening and closing ---------------------------------------------------------------------------------

void comms_link_opened(int link, int socket, uint32_t ip)
{
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on); // a drag is many small messages
    sock_set_nonblocking(socket);
    // Clears whatever the row's last link left. The socket must be set before the hello below,
    // since comms_send refuses a link that isn't open.
    comms_links[link] = {};
    comms_links[link].socket = socket;
    comms_links[link].is_new = true;
    comms_links[link].peer_ip = ip;
    comms_links[link].heard = engine_tick;
    comms_note_call(ip, true);
    comms_send_hello(link, 0);
    comms_send_link_status(link); // a master sends its changes only to who says that it follows
}

void comms_link_close(int link)
{
    CommsLink &row = comms_links[link];
    sync_link_closed(link);
    comms_forget_console_show(row.peer_ip); // the console may come back with another show
    // Ask this before the row is cleared and show_data_sync_ip is reset: comms_followed_link looks
    // for an open link with that address.
    if (link == comms_followed_link()) {
        comms_state_flags &= ~COMMS_STATE_SYNCED;
        if (own_product == PRODUCT_SCENIVA) {
            show_data_sync_ip = 0;  // in other products the user sets show_data_sync_ip
            console_lock_state = 0; // without a link nobody could unlock the program
        }
    }
    sock_close(&row.socket);
    row = {};
}

// ---- Receiving -------------------------------------------------------------------------------------------

void kes_comms_rx()
{
    const auto open = std::count_if(std::begin(comms_links), std::end(comms_links),
                                    [](const CommsLink &row) { return row.socket != 0; });
    bool answered = false;
    bool show_is_coming = false;
    for (int link = 0; link < COMMS_LINKS; ++link) {
        if (!comms_link_is_open(link) || is_paused(link))
            continue;
        // Sockets that are still connecting count too, so with 4 in use each link gets 2500
        // microseconds.
        const bool read_all = read_link(link, &answered, LinkClock::now() + READING_TIME / open);
        show_is_coming |= !read_all && link == comms_followed_link();
    }
    // While messages of the followed console are left over, settling waits for a later call.
    if (!show_is_coming)
        sync_settle();
    for (int link = 0; link < COMMS_LINKS; ++link) {
        // Closed here rather than in comms_send, whose caller may still be using the row.
        if (comms_links[link].overflowed) {
            host_log_debug("COMMS link %i closed: its peer doesn't read", link + 1);
            comms_link_close(link);
        } else if (comms_link_is_open(link)) {
            comms_send_unsent(link);
        }
    }
}
