/*
 * Keeps the one UDP socket of the visualiser link and writes the common packet header.
 * vislink_open_socket must be called again and again: it notices changed network settings, closes
 * the old socket and spaces out the attempts to open a new one. vislink_socket only reports the
 * present state.
 */
#include "engine/comms/vislink/link_socket.h"

#include <cstring>

#include <netinet/in.h>

#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/settings/universes.h"

namespace
{

constexpr double OPEN_TICKS = 66.6666; // between two attempts to open the socket

struct {
    int socket;
    NetSettings opened_with;
    uint64_t open_tick;
} link_port;

// Strict hosts bind to their own address, others to any. The loopback address is a fallback, tried
// only in loopback mode after the first attempt failed.
int open_bound(const NetSettings &settings)
{
    const uint32_t own = settings.host_flags & NET_HOST_STRICT ? settings.ip : htonl(INADDR_ANY);
    const int socket = sock_open_broadcasting(own, VISLINK_PORT);
    if (socket > 0 || !(settings.host_flags & NET_HOST_LOOPBACK))
        return socket;
    return sock_open_broadcasting(htonl(INADDR_LOOPBACK), VISLINK_PORT);
}

} // namespace

int vislink_open_socket()
{
    const NetSettings settings = net_settings_in_use();
    if (settings != link_port.opened_with) {
        link_port.opened_with = settings;
        sock_close(&link_port.socket);
    }
    if (link_port.socket)
        return 1;
    // After an attempt at tick 100 the next comes at 167 at the earliest, also when the settings
    // change in between.
    if (double(engine_tick) < double(link_port.open_tick) + OPEN_TICKS)
        return 0;
    link_port.open_tick = engine_tick;
    link_port.socket = open_bound(settings);
    if (!link_port.socket)
        return 0;
    sock_set_buffers(link_port.socket);
    host_log_debug("Opened Wyg socket");
    return 1;
}

int vislink_socket()
{
    return link_port.socket;
}

void vislink_put_header(uint8_t *packet, VislinkType type, int length)
{
    // Six bytes include the text's closing 0, which completes the 16-bit version 1.
    memcpy(packet, "SWYG\1", 6);
    put_le16(packet + VISLINK_TYPE_AT, type);
    put_le16(packet + 8, length);
}
