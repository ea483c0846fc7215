#pragma once
// Art-Net 4: the socket, DMX in both directions, and the loop that reads every packet.
// artnet_nodes.h has the other nodes, artnet_rdm.h RDM, artnet_messages.h what consoles tell one another.

#include <cstdint>

#include "engine/show/settings/universes.h"

constexpr int ARTNET_PORT = 6454;

enum ArtNetOpCode : uint16_t {
    ARTNET_POLL = 0x2000,
    ARTNET_CONSOLE_ANNOUNCE = 0x2050, // ours
    ARTNET_CONSOLE_INFO = 0x2051,     // ours
    ARTNET_TEXT = 0x2060,             // ours
    ARTNET_POLL_REPLY = 0x2100,
    ARTNET_DMX = 0x5000,
    ARTNET_SYNC = 0x5200,
    ARTNET_ADDRESS = 0x6000,
    ARTNET_TOD_REQUEST = 0x8000,
    ARTNET_TOD_DATA = 0x8100,
    ARTNET_TOD_CONTROL = 0x8200,
    ARTNET_RDM = 0x8300,
    ARTNET_TIMECODE = 0x9700,
    ARTNET_TRIGGER = 0x9900,
    ARTNET_IP_PROG = 0xF800,
    ARTNET_IP_PROG_REPLY = 0xF900,
};

// Option "Art-Net type".
enum ArtNetOption : uint16_t {
    ARTNET_V4_UNICAST = 0x1,
    ARTNET_UNICAST_ONLY = 0x2,
    ARTNET_V4_SYNC = 0x4,
    ARTNET_NO_POLL = 0x8,
    ARTNET_NO_RDM = 0x10,
};

int artnet_open_socket(); // 1 when open
int artnet_socket();
extern bool artnet_output_pending; // true until the socket was first opened

// Sends to a node, or with ip 0 to the broadcast address of every interface that carries Art-Net. Gives the
// result of the last send.
int artnet_sendto(uint32_t ip, const void *data, int length);

int artnet_poll_input(uint8_t *buffer);
int artnet_receive(uint8_t *buffer);
// Takes one datagram from `source`.
void artnet_receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer);

// `physical` is the engine universe. Neither counts the packet: the caller does.
int artnet_send_dmx(const uint8_t *levels, uint32_t ip, int port_address, int physical, bool sequenced);
int artnet_send_dmx_packet(const uint8_t *levels, uint32_t ip, int port_address, int physical,
                           bool sequenced);

// `reduced_rate` is the option "Reduced rate output".
int artnet_send_all(const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate);
int artnet_send_universe(int universe, const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate);
int artnet_send_visualiser(const uint8_t *levels, int port_address, int universe, bool sequenced);

// Per port address 0 to 399.
extern uint32_t artnet_universe_rx_count[MAX_UNIVERSES];
struct ArtNetSourceStats {
    uint32_t packets_period;
    uint32_t packets_last_period;
    uint32_t source;
    uint32_t source_changes;
    uint32_t source_changes_period;
    uint32_t source_changes_last_period;
    uint64_t tick;
};
extern ArtNetSourceStats artnet_stats[MAX_UNIVERSES];
void artnet_stats_reset();

// A copy of all universes for another console. Nothing arms it yet.
constexpr int ARTNET_MIRROR_SOURCES = 10;
struct ArtNetMirrorSource {
    uint32_t ip;
    uint64_t count; // 0 = free
};
extern uint32_t artnet_mirror_dest; // 0 = off
extern uint16_t artnet_mirror_counter[MAX_UNIVERSES];
extern ArtNetMirrorSource artnet_mirror_sources[ARTNET_MIRROR_SOURCES];
void artnet_mirror_universe(int universe, const uint8_t *out_buffer);
void artnet_mirror_universe_if_armed(int universe, const uint8_t *out_buffer);
void artnet_mirror_round(const uint8_t *out_buffer);
