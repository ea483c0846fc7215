#include "engine/comms/links.h"

#include <cerrno>

#include <sys/socket.h>

#include "engine/comms/comms.h"
#include "engine/comms/messages.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/console_hardware.h"

CommsLink comms_links[COMMS_LINKS];
int comms_current_link = -1;

namespace
{

uint16_t own_flags()
{
    return uint16_t((own_product == PRODUCT_SCENIVA ? COMMS_PEER_VISUALISER : 0) |
                    (master_active ? COMMS_PEER_MASTER : 0) | (is_slave ? COMMS_PEER_SLAVE : 0));
}

bool would_wait()
{
    return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR;
}

// Hands on the whole messages at the begin of what was received. False when these are none.
bool dispatch_received(int link, bool *answered)
{
    std::vector<uint8_t> &received = comms_links[link].received;
    size_t at = 0;
    while (received.size() - at >= COMMS_HEADER_SIZE) {
        const int length = comms_message_length(received.data() + at);
        if (length < COMMS_HEADER_SIZE || length >= COMMS_BUFFER_SIZE)
            return false;
        if (received.size() - at < size_t(length))
            break;
        const std::vector<uint8_t> message(received.begin() + ptrdiff_t(at),
                                           received.begin() + ptrdiff_t(at) + length);
        at += size_t(length);
        comms_links[link].received_any = true;
        comms_current_link = link;
        comms_dispatch(link, answered, message.data(), length);
        comms_current_link = -1;
        if (!comms_link_is_open(link))
            return true;
    }
    received.erase(received.begin(), received.begin() + ptrdiff_t(at));
    return true;
}

void receive(int link, bool *answered)
{
    static uint8_t chunk[0x10000];
    while (comms_link_is_open(link)) {
        CommsLink &row = comms_links[link];
        const ssize_t length = recv(row.socket, chunk, sizeof chunk, MSG_DONTWAIT);
        if (length < 0 && would_wait())
            return;
        if (length > 0)
            row.received.insert(row.received.end(), chunk, chunk + length);
        if (length <= 0 || !dispatch_received(link, answered))
            comms_link_close(link);
    }
}

} // namespace

bool comms_link_is_open(int link)
{
    return comms_links[link].socket && !comms_links[link].connecting;
}

int comms_link_to(uint32_t ip)
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_open(link) && comms_links[link].peer_ip == ip)
            return link;
    return -1;
}

// ---- Sending ---------------------------------------------------------------------------------------------

uint8_t *comms_start_message(int link, int type)
{
    std::vector<uint8_t> &message = comms_links[link].message;
    message.resize(COMMS_BUFFER_SIZE);
    put_le16(message.data() + 8, type);
    return message.data();
}

int comms_send(int link, int length)
{
    CommsLink &row = comms_links[link];
    const int type = get_le16(row.message.data() + 8);
    if (length >= COMMS_BUFFER_SIZE) {
        host_log_debug("COMMS message too big type %i size %i", type, length);
        return 0;
    }
    if (!comms_link_is_open(link))
        return 0;
    comms_put_header(row.message.data(), type, length);
    row.unsent.insert(row.unsent.end(), row.message.begin(), row.message.begin() + length);
    comms_send_unsent(link);
    return 1;
}

void comms_send_unsent(int link)
{
    CommsLink &row = comms_links[link];
    while (!row.unsent.empty()) {
        const ssize_t sent =
            send(row.socket, row.unsent.data(), row.unsent.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
        if (sent <= 0)
            return; // a broken link is found when it is read
        row.unsent.erase(row.unsent.begin(), row.unsent.begin() + sent);
    }
}

int comms_send_hello(int link, int flags)
{
    put_le16(comms_start_message(link, COMMS_HELLO) + COMMS_HEADER_SIZE, flags);
    return comms_send(link, COMMS_HEADER_SIZE + 2);
}

int comms_send_link_status(int link)
{
    put_le16(comms_start_message(link, COMMS_LINK_STATUS) + COMMS_HEADER_SIZE, own_flags());
    return comms_send(link, COMMS_HEADER_SIZE + 2);
}

// ---- Opening and closing ---------------------------------------------------------------------------------

void comms_link_opened(int link, int socket, uint32_t ip)
{
    sock_set_nonblocking(socket);
    comms_links[link] = {};
    comms_links[link].socket = socket;
    comms_links[link].is_new = true;
    comms_links[link].peer_ip = ip;
    comms_links[link].heard = engine_tick;
    comms_send_hello(link, 0);
}

void comms_link_close(int link)
{
    CommsLink &row = comms_links[link];
    if (comms_link_is_open(link) && row.peer_ip == show_data_sync_ip) {
        comms_state_flags &= ~COMMS_STATE_SYNCED;
        if (own_product == PRODUCT_SCENIVA)
            show_data_sync_ip = 0; // elsewhere the user's option
    }
    sock_close(&row.socket);
    row = {};
}

// ---- Receiving -------------------------------------------------------------------------------------------

void kes_comms_rx()
{
    bool answered = false;
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_open(link))
            receive(link, &answered);
}
