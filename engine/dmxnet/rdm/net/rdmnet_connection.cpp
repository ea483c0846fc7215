// The TCP connection to the broker: making it, keeping it alive, and cutting its stream into messages.

#include <algorithm>
#include <cerrno>
#include <sys/socket.h>
#include <utility>

#include "engine/dmxnet/rdm/net/clients.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/options.h"

int rdmnet_socket;

namespace
{
constexpr double CONNECT_TICKS = 2 * TICKS_PER_SECOND;
constexpr double HEARTBEAT_TICKS = 15 * TICKS_PER_SECOND;
constexpr double SILENCE_TICKS = 45 * TICKS_PER_SECOND;
constexpr int CONNECTIONS_TRIED_MAX = 4;
constexpr int GREETINGS_MAX = 6;

constexpr size_t STREAM_PREAMBLE = sizeof ACN_PACKET_ID + 4;
constexpr size_t MESSAGE_MIN = ACN_AT_SENDER;
constexpr size_t MESSAGE_MAX = STREAM_PREAMBLE + UINT16_MAX; // a list of 1400 clients
constexpr size_t READ_PER_PASS = 32 << 10;
constexpr size_t UNSENT_MAX =
    1 << 20; // a long client list brings more requests than the socket takes at once

int connecting_socket;
bool broker_answered;
bool attempted; // since the last forced poll
int attempts;   // attempts to connect; once connected, greetings sent
uint64_t attempt_tick, greeting_tick, sent_tick, received_tick;
std::vector<uint8_t> rdmnet_rx_buffer, unsent;

bool older_than(uint64_t tick, double ticks)
{
    return double(engine_tick - tick) > ticks;
}

// Gives the result of sock_connect_timeout.
int begin_connecting(uint32_t ip, int port)
{
    connecting_socket = std::max(sock_open(AF_INET, SOCK_STREAM, 0), 0);
    if (!connecting_socket)
        return -1;
    host_log_debug("Trying to open RDMNet to %i.%i.%i.%i", uint8_t(ip), uint8_t(ip >> 8), uint8_t(ip >> 16),
                   uint8_t(ip >> 24));
    attempt_tick = engine_tick;
    const sockaddr_in broker = sock_address(ip, port);
    return sock_connect_timeout(connecting_socket, reinterpret_cast<const sockaddr *>(&broker), sizeof broker,
                                0);
}

bool try_connecting()
{
    if (!connecting_socket) {
        if (attempted && attempts >= CONNECTIONS_TRIED_MAX)
            return false;
        attempted = true;
        ++attempts;
    }
    if (!rdmnet_connect(option_rdmnet_ip, option_rdmnet_port))
        return false;
    attempts = 0;
    return true;
}

void greet_broker()
{
    received_tick = greeting_tick = engine_tick;
    if (attempts >= GREETINGS_MAX)
        return rdmnet_disconnect();
    ++attempts;
    rdmnet_send_connect();
}

// False when the connection was closed.
bool flush_unsent()
{
    const ssize_t sent = unsent.empty() ? 0 : send(rdmnet_socket, unsent.data(), unsent.size(), MSG_NOSIGNAL);
    if (sent > 0) {
        unsent.erase(unsent.begin(), unsent.begin() + sent);
        sent_tick = engine_tick;
    }
    if ((sent < 0 && errno != EAGAIN && errno != EINTR) || unsent.size() > UNSENT_MAX)
        rdmnet_disconnect();
    return rdmnet_socket;
}

// The size of the message that starts these bytes, when its preamble is sound; else 0.
size_t announced_size(AcnBytes stream)
{
    const size_t size = STREAM_PREAMBLE + get_be32(stream.data() + sizeof ACN_PACKET_ID);
    const bool sound = std::ranges::equal(stream.first(sizeof ACN_PACKET_ID), ACN_PACKET_ID);
    return sound && size >= MESSAGE_MIN && size <= MESSAGE_MAX ? size : 0;
}
} // namespace

bool rdmnet_is_configured()
{
    return option_rdmnet_ip && option_rdmnet_port;
}

int rdmnet_is_connected()
{
    return rdmnet_socket != 0;
}

int rdmnet_connect(uint32_t ip, int port)
{
    if (rdmnet_socket || net_tx_inhibit)
        return rdmnet_is_connected();
    const int result =
        connecting_socket ? sock_connect_wait(connecting_socket, 0) : begin_connecting(ip, port);
    if (result == 0) {
        host_log_debug("RDMNet connected ok");
        rdmnet_socket = std::exchange(connecting_socket, 0);
        sent_tick = received_tick = engine_tick;
    } else if (result < 0 || older_than(attempt_tick, CONNECT_TICKS)) {
        host_log_debug("RDMNet connect failed");
        sock_close(&connecting_socket);
    }
    return rdmnet_is_connected();
}

void rdmnet_disconnect()
{
    sock_close(&rdmnet_socket);
    sock_close(&connecting_socket);
    broker_answered = false;
    rdmnet_rx_buffer.clear();
    unsent.clear();
    rdmnet_clear_clients();
}

void rdmnet_note_connect_reply()
{
    broker_answered = true;
}

void rdmnet_poll(int force)
{
    if (force || (!option_rdmnet_ip && (rdmnet_socket || connecting_socket))) {
        attempted = false;
        rdmnet_disconnect();
    }
    if (!option_rdmnet_ip || (!rdmnet_socket && !try_connecting()) || !flush_unsent())
        return;
    if (!broker_answered && older_than(greeting_tick, TICKS_PER_SECOND))
        greet_broker();
    else if (unsent.empty() && older_than(sent_tick, HEARTBEAT_TICKS))
        rdmnet_send_null();
    if (rdmnet_receive() && older_than(received_tick, SILENCE_TICKS))
        rdmnet_disconnect();
}

int rdmnet_send_root(AcnBytes data, uint32_t vector)
{
    if (!rdmnet_socket)
        return 0;
    const std::vector<uint8_t> root = acn_root_pdu(vector, data);
    unsent =
        std::move(AcnWriter{std::move(unsent)}.data(ACN_PACKET_ID).number(root.size(), 4).data(root).bytes);
    return flush_unsent();
}

int rdmnet_receive()
{
    if (!rdmnet_socket)
        return 0;
    // The stream is taken out of the buffer, since handling a message can close the connection and clear the
    // buffer.
    std::vector<uint8_t> stream = std::exchange(rdmnet_rx_buffer, {});
    uint8_t arrived[READ_PER_PASS];
    const ssize_t count = recv(rdmnet_socket, arrived, sizeof arrived, 0);
    stream.insert(stream.end(), arrived, arrived + std::max<ssize_t>(count, 0));

    AcnBytes rest = stream;
    while (rdmnet_socket && rest.size() >= MESSAGE_MIN) {
        const size_t size = announced_size(rest);
        if (size > rest.size())
            break;
        received_tick = engine_tick;
        if (!size || !rdmnet_handle_message(rest.first(size))) {
            host_log_debug("RDMNet closed: the broker sent a broken message");
            rdmnet_disconnect();
        }
        rest = rest.subspan(size);
    }
    if (rdmnet_socket)
        rdmnet_rx_buffer.assign(rest.begin(), rest.end());
    return rdmnet_is_connected();
}
