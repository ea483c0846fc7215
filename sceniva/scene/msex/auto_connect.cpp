// Keeps an entry in the table of media servers for each Vendrel on the network.

#include <QDebug>

#include "engine/citp/engine_view.h"
#include "sceniva/scene/msex/citp_peers.h"
#include "sceniva/scene/msex/client.h"

namespace
{

int slot_with_address(uint32_t address)
{
    const std::lock_guard lock(media_preview_lock);
    return int(std::ranges::find(media_servers, address, &MediaServerEntry::address) - media_servers);
}

bool has_gone(const CitpPeer &peer, uint64_t tick)
{
    constexpr int missed_announcements = 5;
    const uint64_t patience = (peer.last_seen - peer.previous_seen) * missed_announcements;
    return patience > 0 && peer.last_seen + patience < tick;
}

void add_vendrel(const CitpPeer &peer, uint64_t tick)
{
    const int slot = slot_with_address(0);
    if (!media_server_valid(slot)) {
        qWarning("Too many Media Servers");
        return;
    }
    MediaServerEntry entry = {};
    snprintf(entry.name, sizeof entry.name, "Vendrel %zu", size_t(slot));
    entry.address = peer.address;
    entry.type = MEDIA_TYPE_MSEX;
    entry.flags = MEDIA_ENABLED | MEDIA_REQUEST_WANTED | MEDIA_JPEG_FRAMES;
    entry.sub_type = uint16_t(peer.version);
    media_server_store(slot, entry);
    MsexSlot &row = msex_slot(slot);
    row.last_attempt = tick;
    const bool connected = msex_connect(slot, peer.port);
    if (!connected)
        row.state = MsexState::DISCONNECTED;
    qInfo() << "Connected Media Server" << slot << "version:" << peer.version << "rc:" << connected;
}

void drop_vendrel(int slot, const CitpPeer &peer)
{
    msex_close_socket(slot);
    citp_forget_peer(peer);
    msex_slot(slot).state = MsexState::DISCONNECTED;
    const std::lock_guard lock(media_preview_lock);
    media_servers[slot].address = 0;
    media_servers[slot].type = 0;
}

void keep_vendrel(int slot, const CitpPeer &peer, uint64_t tick)
{
    constexpr double retry_ticks = 99.9999;
    MsexSlot &row = msex_slot(slot);
    if (row.state == MsexState::DISCONNECTED && double(tick - row.last_attempt.value_or(0)) > retry_ticks) {
        row.last_attempt = tick;
        if (msex_connect(slot, peer.port))
            qInfo() << "Reconnected to Vendrel media server:" << slot;
    } else if (!row.link.socket) {
        row.state = MsexState::DISCONNECTED;
    }
}

} // namespace

void msex_auto_connect()
{
    const std::lock_guard lock(media_mutex);
    const uint64_t tick = engine_view().tick;
    for (const CitpPeer &peer : citp_peers()) {
        if (peer.kind != CitpPeerKind::MEDIA_SERVER || peer.family != CitpPeerFamily::VENDREL)
            continue;
        const int slot = slot_with_address(peer.address);
        if (!media_server_valid(slot))
            add_vendrel(peer, tick);
        else if (has_gone(peer, tick))
            drop_vendrel(slot, peer);
        else
            keep_vendrel(slot, peer, tick);
    }
}
