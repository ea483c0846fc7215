/*
 * Keeps one link to outside equipment and passes what arrives to the host. custom_comms_open
 * closes the old link and starts a new one, custom_comms_poll then completes a pending TCP connect
 * and reads, and custom_comms_send writes. They share custom_socket, where 0 means no socket, and
 * custom_connected, which must be set before anything is read or sent. The options are read afresh
 * on each call, so a change of type, address or port needs custom_comms_open again before the
 * socket fits them.
 */
#include "engine/console/remote/custom_link.h"

#include <algorithm>
#include <cerrno>
#include <string>

#include "engine/dmxnet/ipv4.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/options.h"

namespace
{

// Values of option_custom_tcp_type. CUSTOM_TCP and CUSTOM_UDP hand text to host_udp_text_input;
// CUSTOM_UDP_ZREP hands raw datagrams to host_udp_message, whose answer goes back to the poll.
enum CustomType { CUSTOM_NONE, CUSTOM_TCP, CUSTOM_UDP, CUSTOM_UDP_ZREP };
constexpr int CUSTOM_READ_MAX = 1000, CUSTOM_READS_PER_POLL = 30;
constexpr int CUSTOM_CONNECT_MS = 50;
constexpr int CUSTOM_TEXT_CHANNEL = 21;
constexpr int LOG_CUSTOM_DUMP = 38, LOG_CUSTOM_TEXT = 43;
constexpr uint16_t LOG_EVENTS = 0x2;

int custom_socket;
bool custom_connected;

void close_custom_link()
{
    sock_close(&custom_socket);
    custom_connected = false;
}

std::string custom_peer()
{
    char text[16];
    return ip_to_text(ntohl(option_custom_tcp_ip), text);
}

// Takes what sock_connect_timeout and sock_connect_wait give.
void follow_connect(int result)
{
    // A negative result gives the link up, a positive one leaves the connect pending for the next
    // poll, and only 0 makes the link usable.
    if (result < 0)
        close_custom_link();
    if (result)
        return;
    sock_set_nonblocking(custom_socket);
    sock_set_buffers(custom_socket);
    custom_connected = true;
    host_log_debug("Connected custom TCPIP comms to %s", custom_peer().c_str());
}

void connect_custom_tcp()
{
    host_log_debug("Trying to connect custom TCP to %s", custom_peer().c_str());
    const sockaddr_in peer = sock_address(option_custom_tcp_ip, option_custom_tcp_port);
    follow_connect(sock_connect_timeout(custom_socket, reinterpret_cast<const sockaddr *>(&peer), sizeof peer,
                                        CUSTOM_CONNECT_MS));
}

void bind_custom_udp()
{
    if (!sock_bind(custom_socket, INADDR_ANY, option_custom_tcp_port)) {
        sock_log_error("Custom UDP failed to bind()");
        return close_custom_link();
    }
    host_log_debug("Custom UDP opened");
    // An address whose low byte is 255 is taken as a broadcast address; the system refuses to send
    // to one until the socket has the broadcast option.
    if (uint8_t(option_custom_tcp_ip) == 255)
        sock_set_broadcast(custom_socket);
    sock_set_nonblocking(custom_socket);
    custom_connected = true;
}

// The host takes one message at a time and says how many bytes that was.
void read_custom_stream()
{
    // The spare zeroed byte ends the text even when recv fills all 1000 bytes, which the "%s"
    // below relies on.
    char text[CUSTOM_READ_MAX + 1] = {};
    const int length = int(recv(custom_socket, text, CUSTOM_READ_MAX, MSG_DONTWAIT));
    // A length of 0 means that the peer has closed the connection. EAGAIN and EINTR only mean that
    // nothing could be read now, so the link stays.
    if (length == 0 || (length < 0 && errno != EAGAIN && errno != EINTR))
        close_custom_link();
    if (length <= 0)
        return;
    // With 25 bytes holding messages of 10 and 15, `at` goes from 0 to 10 to 25. A refusal or a
    // count of 0 ends the loop, which would otherwise offer the same bytes for ever.
    for (int at = 0; at < length;) {
        int used = 0;
        if (!host_udp_text_input(CUSTOM_TEXT_CHANNEL, text + at, length - at, &used) || used <= 0)
            break;
        at += std::min(used, length);
    }
    host_log_error(LOG_CUSTOM_TEXT, 0, option_custom_tcp_ip, "%s", text);
}

void read_custom_text()
{
    char text[CUSTOM_READ_MAX + 1] = {};
    uint32_t source;
    const int length = sock_recvfrom(custom_socket, text, CUSTOM_READ_MAX, &source);
    if (length <= 0)
        return;
    // A datagram is offered once, as a single message, so the count in `used` isn't needed here.
    int used = 0;
    host_udp_text_input(CUSTOM_TEXT_CHANNEL, text, length, &used);
    host_log_error(LOG_CUSTOM_TEXT, 0, source, "%s", text);
}

void log_custom_dump(const uint8_t *data, int length, uint32_t source)
{
    std::string dump;
    // Control bytes become decimal numbers in brackets: the bytes 65, 13 are logged as "A[13]".
    // This also keeps a zero byte from cutting the "%s" short.
    for (int i = 0; i < length; ++i)
        dump += data[i] < ' ' ? '[' + std::to_string(data[i]) + ']' : std::string(1, char(data[i]));
    host_log_error(LOG_CUSTOM_DUMP, 0, source, "%s", dump.c_str());
}

// Gives the host's answer to the last datagram of this poll, or 0 when none came; earlier answers
// are overwritten.
int read_custom_messages()
{
    int answer = 0;
    // The limit keeps a steady stream of datagrams from holding up the caller; the rest wait in
    // the socket for the next poll.
    for (int i = 0; i < CUSTOM_READS_PER_POLL; ++i) {
        uint8_t data[CUSTOM_READ_MAX + 1] = {};
        uint32_t source;
        const int length = sock_recvfrom(custom_socket, data, CUSTOM_READ_MAX, &source);
        if (length <= 0)
            break;
        if (log_options & LOG_EVENTS)
            log_custom_dump(data, length, source);
        answer = host_udp_message(data, length, source);
    }
    return answer;
}

} // namespace

int custom_comms_open()
{
    close_custom_link();
    if (option_custom_tcp_type == CUSTOM_NONE || !option_custom_tcp_ip || !option_custom_tcp_port)
        return 0;
    const bool tcp = option_custom_tcp_type == CUSTOM_TCP;
    // A failed open is turned into 0, the mark for no socket.
    custom_socket = std::max(sock_open(AF_INET, tcp ? SOCK_STREAM : SOCK_DGRAM, 0), 0);
    if (custom_socket)
        tcp ? connect_custom_tcp() : bind_custom_udp();
    // The connect and bind steps close the link when they fail, so a socket that is left is either
    // ready or still connecting.
    return custom_socket != 0;
}

int custom_comms_poll()
{
    // Only TCP gets here with a socket that isn't connected, because bind_custom_udp either
    // finishes or closes.
    if (custom_socket && !custom_connected)
        follow_connect(sock_connect_wait(custom_socket, 0));
    if (!custom_connected)
        return 0;
    if (option_custom_tcp_type == CUSTOM_UDP_ZREP)
        return read_custom_messages();
    if (option_custom_tcp_type == CUSTOM_TCP)
        read_custom_stream();
    else if (option_custom_tcp_type == CUSTOM_UDP)
        read_custom_text();
    return 0;
}

int custom_comms_send(const void *data, int length)
{
    if (!custom_connected)
        return 0;
    // Without MSG_NOSIGNAL, writing to a connection that the peer has closed would raise SIGPIPE
    // and could end the program. The socket doesn't block, so fewer bytes than asked may be sent;
    // an error counts as 0 and leaves the link open.
    if (option_custom_tcp_type == CUSTOM_TCP)
        return std::max(int(send(custom_socket, data, size_t(length), MSG_NOSIGNAL)), 0);
    return std::max(sock_sendto(custom_socket, option_custom_tcp_ip, option_custom_tcp_port, data, length),
                    0);
}
