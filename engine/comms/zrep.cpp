/*
 * Receives remote-control datagrams on one UDP port and passes their data to the caller.
 * zrep_open_socket must succeed first, since zrep_receive returns 0 without a socket. A datagram
 * then goes through fixed stages: the console's own are skipped, the message handler gets its
 * dump, the session rules accept or refuse the sender, and the header is taken off. The socket,
 * its port, the handler and the last header byte are kept between calls.
 */
#include "engine/comms/zrep.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

#include <QHostAddress>
#include <QStringList>

#include "engine/comms/comms.h"
#include "engine/comms/panel_link.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"

uint8_t zrep_header_byte;

namespace
{

enum ZrepField { ZREP_HEADER_BYTE = 6, ZREP_LENGTH = 8, ZREP_DATA = 10, ZREP_SIZE = 1000 };
constexpr uint16_t DEBUG_REMOTE = 1 << 5;
constexpr int DROPS_PER_CALL = 100; // reading stops here, so that a flood doesn't hold up the tick
// Newer consoles send their playbacks over their links, not to this port.
constexpr int LAST_ZREP_SYNC_VERSION = 25;
constexpr uint16_t SYNC_MULTI_CONTROL = 3, SYNC_BY_USER = 4;

int zrep_socket;
int zrep_port;
std::function<void(const QString &)> zrep_message_handler;

// In loopback mode the console hears its own datagrams, unless own_remote_ignored is set.
bool is_own_remote(uint32_t source)
{
    const bool hears_itself = net_host_flags & NET_HOST_LOOPBACK && !dmxnet_program.own_remote_ignored;
    return !hears_itself && net_is_own_address(source, NET_SYNC_AND_REMOTE);
}

// Needs a handler: calling an empty std::function throws, so zrep_receive tests for one first.
void show_datagram(const uint8_t *datagram, int length, uint32_t source)
{
    QStringList bytes;
    for (int i = 0; i < length; ++i)
        bytes += QString::number(int8_t(datagram[i]), 16);
    zrep_message_handler(QString::number(length, 16) + " bytes: " + bytes.join(", ") +
                         " from:" + QHostAddress(ntohl(source)).toString());
}

// By user, the sender must have the show for this session and user. Multi control asks for a
// linked console that isn't the master, but only while master_active is set; without it, as in
// other modes, the configured address decides, and 0 there admits any sender.
bool sync_mode_accepts(uint32_t source)
{
    if (option_playback_sync == SYNC_BY_USER)
        return !(comms_state_flags & COMMS_STATE_NO_USER_SYNC) &&
               comms_console_has_show(net_session_id, current_user, source);
    if (master_active && option_playback_sync == SYNC_MULTI_CONTROL)
        return comms_is_linked_non_master(source);
    return !option_playback_sync_ip || option_playback_sync_ip == source;
}

bool session_accepts(uint32_t source)
{
    // The rules apply only while some peer may still send its playbacks here: a lowest version of
    // 25 keeps them, 26 lifts them.
    if (!net_session_mode || comms_min_peer_version() > LAST_ZREP_SYNC_VERSION)
        return true;
    return sync_mode_accepts(source) && (!net_session_id || comms_is_known_console(source));
}

// The length of the data, and -1 for a datagram to drop.
int take_zrep_data(const uint8_t *datagram, int length, uint8_t *buffer, int capacity)
{
    // A datagram that starts with neither text is data from its first byte.
    if (!memcmp(datagram, "ZREP", 4) || !memcmp(datagram, "PERZ", 4)) {
        zrep_header_byte = datagram[ZREP_HEADER_BYTE];
        const int stated = get_le16(datagram + ZREP_LENGTH);
        if (engine_debug_flags & DEBUG_REMOTE)
            host_log_debug("Got ZREP header, data len %i", stated);
        // More than the 990 bytes that fit behind the header can't be true, so the datagram is
        // dropped.
        if (stated > ZREP_SIZE - ZREP_DATA)
            return -1;
        // The stated length is only an upper limit: 40 bytes received with 100 stated leave 30
        // bytes of data.
        length = std::min(stated, length - ZREP_DATA);
        datagram += ZREP_DATA;
    }
    // A datagram shorter than its header comes out negative above and becomes 0 here.
    length = std::max(std::min(length, capacity), 0);
    std::copy_n(datagram, length, buffer);
    return length;
}

} // namespace

// Keeps an open socket unless the port option changed or `force` is set. remote_out_reset runs in
// either case.
int zrep_open_socket(int force)
{
    remote_out_reset();
    if (zrep_socket && zrep_port == option_remote_port && !force)
        return 1;
    sock_close(&zrep_socket);
    zrep_port = option_remote_port;
    zrep_socket = sock_open_broadcasting(INADDR_ANY, zrep_port);
    if (!zrep_socket)
        return 0;
    host_log_debug("Opened ZREP socket on port:%i", zrep_port);
    return 1;
}

int zrep_receive(uint8_t *buffer, int capacity, uint32_t *source)
{
    for (int i = 0; zrep_socket && i < DROPS_PER_CALL; ++i) {
        // Zeroed, so that the header test and the debug line read defined bytes after a short
        // datagram.
        uint8_t d[ZREP_SIZE] = {};
        uint32_t sender;
        const int length = sock_recvfrom(zrep_socket, d, sizeof d, &sender);
        // EAGAIN only means that nothing waits, so it isn't logged.
        if (length < 0 && errno != EAGAIN)
            host_log_debug("remote ether err:%i %s", errno, strerror(errno));
        if (length <= 0)
            break;
        if (engine_debug_flags & DEBUG_REMOTE)
            host_log_debug(
                "Got message on ZREP remote port len %i : %02x %02x %02x %02x %02x %02x %02x %02x %02x %02x",
                length, d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7], d[8], d[9]);
        if (is_own_remote(sender))
            continue;
        // Before the session rules, so the message window also shows datagrams that are then
        // refused.
        if (zrep_message_handler)
            show_datagram(d, length, sender);
        // Also set for a datagram that is dropped afterwards, so it names the sender only when
        // data is returned.
        if (source)
            *source = sender;
        if (const int taken = session_accepts(sender) ? take_zrep_data(d, length, buffer, capacity) : -1;
            taken >= 0)
            return taken;
    }
    return 0;
}

void zrep_set_message_handler(std::function<void(const QString &)> handler)
{
    zrep_message_handler = std::move(handler);
}
