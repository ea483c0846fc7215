// The console's sockets: Sceniva polls on a port of its own.

#include "engine/comms/vislink/console_half.h"

#include <sys/socket.h>

#include "engine/comms/comms.h"
#include "engine/comms/ports.h"
#include "engine/comms/vislink/link_socket.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/settings/options.h"

namespace
{

// 0 until opened; wyg_poll tries again on each call that gets past its first test.
int poll_socket;

struct {
    uint64_t tick;
    uint16_t net_id;
    uint32_t address; // 0 = no visualiser has polled yet
} last_poll;

// Reads until no datagram waits or the pass limit is reached. A poll counts only in session mode,
// and the newest one replaces the one before, so one visualiser is remembered at a time.
bool read_link_socket(int socket, bool takes_commands)
{
    uint8_t packet[VISLINK_PACKET_MAX];
    uint32_t source;
    int count = 0;
    for (int length; count < VISLINK_PACKETS_A_PASS &&
                     (length = sock_recvfrom(socket, packet, sizeof packet, &source)) >= 0;
         ++count) {
        if (length >= VISLINK_POLL_SIZE && get_le16(packet + VISLINK_TYPE_AT) == VISLINK_POLL &&
            net_session_mode)
            last_poll = {engine_tick, get_le16(packet + VISLINK_NET_ID_AT), source};
        else if (takes_commands)
            wyg_apply_packet(packet, length);
    }
    return count;
}

} // namespace

int wyg_poll()
{
    if (net_tx_inhibit || (!universes_use(UF_WYG_OUT) && !net_session_mode) || !vislink_open_socket())
        return 0;
    if (!poll_socket)
        poll_socket = comms_open_port(SOCK_DGRAM, VISLINK_POLL_PORT);
    wyg_receive();
    return 1;
}

int wyg_receive()
{
    // The first result is kept in a variable because a direct || would skip the second socket
    // whenever the first had packets.
    const bool polled = read_link_socket(poll_socket, false);
    return read_link_socket(vislink_socket(), universes_use(UF_WYG_OUT)) || polled;
}

int vislink_vis_present()
{
    // In ticks: a poll at tick 1000 still counts at 1166 and has lapsed at 1167.
    constexpr double poll_lasts = 166.6665;
    return last_poll.address && double(engine_tick) < double(last_poll.tick) + poll_lasts &&
           net_session_mode && (!net_session_id || net_session_id == last_poll.net_id);
}

// The address outlasts the poll, so ask vislink_vis_present first.
uint32_t vislink_vis_address()
{
    return last_poll.address;
}
