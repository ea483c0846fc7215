#include "sceniva/scene/msex/citp_peers.h"

#include <QRegularExpression>
#include <algorithm>
#include <cstring>
#include <mutex>

#include "engine/citp/engine_view.h"
#include "engine/citp/message.h"
#include "engine/citp/multicast.h"
#include "engine/comms/citp_link.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/identifiers.h"
#include "sceniva/scene/msex/client.h"

namespace
{

constexpr size_t PEERS_MAX = 100;
constexpr size_t DATAGRAMS_MAX = 128; // most datagrams that can wait, and most that one poll reads

std::mutex peer_mutex;
std::vector<CitpPeer> peer_table;
std::vector<MsexDatagram> waiting_datagrams;

CitpPeerKind kind_of_peer(const char *type)
{
    if (!strcasecmp(type, "LightingConsole"))
        return CitpPeerKind::CONSOLE;
    return strcasecmp(type, "Visualizer") ? CitpPeerKind::MEDIA_SERVER : CitpPeerKind::VISUALISER;
}

CitpPeerFamily family_of_peer(const QString &name)
{
    if (name.startsWith("mbox"))
        return CitpPeerFamily::MBOX;
    if (name.startsWith("vendrel"))
        return CitpPeerFamily::VENDREL;
    return name.startsWith("mediamaster") ? CitpPeerFamily::MEDIAMASTER : CitpPeerFamily::OTHER;
}

uint32_t version_in_name(const QString &name)
{
    static const QRegularExpression pattern(R"( v(\d+)\.(\d+)\.(\d+)\.(\d+))");
    const QRegularExpressionMatch match = pattern.match(name);
    uint32_t version = 0;
    for (int part = 1; part <= 4; ++part)
        version = version * 10 + match.captured(part).toUInt();
    return version;
}

void note_announcement(uint32_t sender, CitpCursor fields)
{
    char type[CITP_STRING_SIZE], text[CITP_STRING_SIZE];
    const uint16_t port = citp_read_u16(&fields);
    citp_read_string(&fields, type);
    const QString name = QString(citp_read_string(&fields, text)).toLower();
    if (fields.cut)
        return;
    const uint64_t tick = engine_view().tick;
    const std::lock_guard lock(peer_mutex);
    auto peer = std::ranges::find_if(
        peer_table, [&](const CitpPeer &known) { return known.address == sender && known.port == port; });
    if (peer == peer_table.end()) {
        if (peer_table.size() == PEERS_MAX) {
            peer_table.clear(); // those that are still there will be heard again
            return;
        }
        host_log_debug("CITP PLOC : %s %s", ip_to_cstr(sender), type);
        peer = peer_table.insert(peer, {sender, port, {}, {}, 0, 0, 0});
    }
    if (peer->last_seen != tick)
        peer->previous_seen = std::exchange(peer->last_seen, tick);
    peer->kind = kind_of_peer(type);
    peer->family = family_of_peer(name);
    peer->version = peer->family == CitpPeerFamily::VENDREL ? version_in_name(name) : 0;
}

int streaming_slot_at(uint32_t address)
{
    const std::lock_guard lock(media_preview_lock);
    for (int slot = 0; slot < MEDIA_SERVERS; ++slot) {
        const MediaServerEntry &entry = media_servers[slot];
        if (entry.address == address && msex_speaks(entry) && entry.has(MEDIA_ENABLED | MEDIA_REQUEST_WANTED))
            return slot;
    }
    return -1;
}

void queue_datagram(uint32_t sender, std::span<const uint8_t> bytes)
{
    const int slot = streaming_slot_at(sender);
    if (slot < 0)
        return;
    const std::lock_guard lock(peer_mutex);
    if (waiting_datagrams.size() == DATAGRAMS_MAX)
        waiting_datagrams.erase(waiting_datagrams.begin());
    waiting_datagrams.push_back({slot, {bytes.begin(), bytes.end()}});
    media_request_task();
}

} // namespace

void citp_receive_datagram(uint32_t sender, std::span<const uint8_t> bytes)
{
    CitpMessage message;
    if (!citp_open_message(bytes, &message) || memcmp(bytes.data(), "CITP", 4))
        return;
    if (message.layer == CITP_PINF && message.type == citp_code("PLoc"))
        note_announcement(sender, message.fields);
    else if (message.layer == CITP_MSEX)
        queue_datagram(sender, bytes);
}

int citp_poll_peers()
{
    if (!citp_open_multicast_socket())
        return 0;
    uint8_t bytes[MSEX_PACKET_SIZE];
    for (size_t i = 0; i < DATAGRAMS_MAX; ++i) {
        uint32_t sender;
        const int length = citp_multicast_receive(bytes, &sender);
        if (length < 0)
            break;
        citp_receive_datagram(sender, {bytes, size_t(length)});
    }
    return 1;
}

int citp_poll_peers_connect()
{
    citp_poll_peers();
    for (const CitpPeer &peer : citp_peers()) {
        if (peer.kind != CitpPeerKind::VISUALISER)
            continue;
        if (citp_connect(peer.address, peer.port, MSEX_CONNECT_MS))
            return 1;
        citp_forget_peer(peer);
    }
    return 0;
}

std::vector<CitpPeer> citp_peers()
{
    const std::lock_guard lock(peer_mutex);
    return peer_table;
}

void citp_forget_peer(const CitpPeer &peer)
{
    const std::lock_guard lock(peer_mutex);
    std::erase_if(peer_table, [&](const CitpPeer &known) {
        return known.address == peer.address && known.port == peer.port;
    });
}

std::vector<MsexDatagram> citp_take_datagrams()
{
    const std::lock_guard lock(peer_mutex);
    return std::exchange(waiting_datagrams, {});
}
