// Opens and closes the connections to media servers.

#include <netinet/tcp.h>

#include "engine/citp/engine_view.h"
#include "engine/citp/log.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/time/engine_tick.h"
#include "sceniva/scene/msex/citp_peers.h"
#include "sceniva/scene/msex/client.h"
#include "sceniva/scene/msex/media_worker.h"

namespace
{

constexpr int MEDIA_WINDOW = 4;
constexpr int VENDREL_PORT = 4820;
constexpr int LIVE_WAIT_MS = 5; // enough on a local network; a longer wait would hold up the other pictures
enum ConnectResult { CONNECT_FAILED = -1, CONNECT_DONE = 0, CONNECT_GOES_ON = 1 };

void greet_server(int slot)
{
    constexpr int versions[] = {0x0100, 0x0101, 0x0102};
    qCDebug(log_category_citp_verbose) << "Sending CITP_CINF message to" << slot;
    MsexPacket packet;
    msex_packet_begin(&packet, 2, citp_code("CInf"));
    msex_put_list(&packet, false, versions, [&packet](int version) { msex_put_u16(&packet, version); });
    msex_send_message(slot, &packet);
}

void take_connection(int slot)
{
    MsexSlot &row = msex_slot(slot);
    row.link.socket = std::exchange(row.connecting, 0);
    row.link.id = slot;
    row.state = MsexState::CONNECTED;
    // A server that loses its power says nothing. The system alone would go on trying for a quarter of an
    // hour.
    const int unanswered_ms = 5000;
    setsockopt(row.link.socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &unanswered_ms, sizeof unanswered_ms);
    host_log_debug("Connected to MSEX id:%i port:%i", slot, row.port);
    host_refresh_window(MEDIA_WINDOW);
    greet_server(slot);
    media_worker_tell_change();
}

bool settle_attempt(int slot, int result)
{
    MsexSlot &row = msex_slot(slot);
    if (result == CONNECT_DONE) {
        take_connection(slot);
    } else if (result == CONNECT_FAILED || row.connect_deadline.hasExpired()) {
        media_log(slot, "Failed to connect to MSEX");
        sock_close(&row.connecting);
        citp_forget_peer({row.address, uint16_t(row.port), {}, {}, 0, 0, 0});
    }
    return row.link.socket;
}

void adapt_to_peer(int slot, const CitpPeer &peer)
{
    constexpr uint16_t variant_of_msex_1_1 = 2;
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[slot];
    entry.flags &= ~MEDIA_JPEG_FRAMES;
    if (peer.family != CitpPeerFamily::OTHER || entry.type == MEDIA_TYPE_ONE_OUTPUT)
        entry.flags |= MEDIA_JPEG_FRAMES;
    if (peer.family == CitpPeerFamily::MEDIAMASTER)
        entry.sub_type = std::max(entry.sub_type, variant_of_msex_1_1);
}

std::vector<int> usual_ports(const MediaServerEntry &entry)
{
    if (entry.is_local())
        return {VENDREL_PORT};
    if (entry.sub_type == 0 || entry.sub_type == 3)
        return {4811, 4814, VENDREL_PORT};
    return {};
}

} // namespace

bool msex_connect(int slot, int port, int wait_ms)
{
    const std::lock_guard lock(media_mutex);
    MsexSlot &row = msex_slot(slot);
    if (row.link.socket)
        return true;
    sock_close(&row.connecting);
    row.address = media_server_copy(slot).address;
    row.port = port;
    if (!row.address || !(row.connecting = std::max(sock_open(AF_INET, SOCK_STREAM, 0), 0)))
        return false;
    host_log_debug("Got MSEX socket");
    row.connect_deadline.setRemainingTime(wait_ms < MSEX_CONNECT_MS ? MSEX_CONNECT_MS : 0);
    const sockaddr_in address = sock_address(row.address, port);
    return settle_attempt(slot,
                          sock_connect_timeout(row.connecting, reinterpret_cast<const sockaddr *>(&address),
                                               sizeof address, wait_ms));
}

bool msex_connect_via_peers(int slot, bool fallback)
{
    MsexSlot &row = msex_slot(slot);
    if (row.connecting)
        return settle_attempt(slot, sock_connect_wait(row.connecting, fallback ? MSEX_CONNECT_MS / 1000 : 0));
    citp_poll_peers();
    const uint64_t tick = engine_view().tick;
    if (row.last_attempt && double(tick - *row.last_attempt) < TICKS_PER_SECOND)
        return false;
    row.last_attempt = tick;

    const MediaServerEntry entry = media_server_copy(slot);
    for (const CitpPeer &peer : citp_peers()) {
        if (peer.address != entry.address || peer.kind != CitpPeerKind::MEDIA_SERVER)
            continue;
        adapt_to_peer(slot, peer);
        if (msex_connect(slot, peer.port, fallback ? MSEX_CONNECT_MS : LIVE_WAIT_MS) || row.connecting)
            return row.link.socket;
    }
    return fallback &&
           std::ranges::any_of(usual_ports(entry), [slot](int port) { return msex_connect(slot, port); });
}

void msex_close_socket(int slot)
{
    const std::lock_guard lock(media_mutex);
    MsexSlot &row = msex_slot(slot);
    sock_close(&row.connecting);
    if (!row.link.socket)
        return;
    msex_close(&row.link);
    row.state = MsexState::DISCONNECTED;
    // Pictures and source ids are dropped: the last picture would look like a live one, and a restarted
    // server may number its sources differently.
    row.main_source = 0;
    row.layer_sources = {};
    media_free_images(slot);
    host_refresh_window(MEDIA_WINDOW);
    media_worker_tell_change();
}
