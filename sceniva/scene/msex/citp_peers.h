#pragma once
// Media servers and outside visualisers, which announce themselves by CITP. Any thread may call these: none
// holds the table's lock while it connects.

#include <cstdint>
#include <span>
#include <vector>

enum class CitpPeerKind { MEDIA_SERVER, VISUALISER, CONSOLE };
enum class CitpPeerFamily { OTHER, MBOX, VENDREL, MEDIAMASTER };

struct CitpPeer {
    uint32_t address;
    uint16_t port;
    CitpPeerKind kind;
    CitpPeerFamily family;
    uint32_t version;   // of Vendrel: 1983 for v1.9.8.3
    uint64_t last_seen; // engine ticks
    uint64_t previous_seen;
};

int citp_poll_peers();         // every tick; 1 while the multicast socket is open
int citp_poll_peers_connect(); // 1 when the link to an outside visualiser was made

void citp_receive_datagram(uint32_t sender, std::span<const uint8_t> bytes);
std::vector<CitpPeer> citp_peers(); // in the order in which they were first heard
void citp_forget_peer(const CitpPeer &peer);

// What the show's servers have sent to the group, mostly pictures. It waits for the "Media" thread, so that
// the window never decodes one.
struct MsexDatagram {
    int slot;
    std::vector<uint8_t> bytes;
};
std::vector<MsexDatagram> citp_take_datagrams();
