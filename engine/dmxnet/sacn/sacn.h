#pragma once
// Streaming ACN (ANSI E1.31): universes in both directions, with priorities.

#include <cstdint>
#include <memory>

#include "engine/dmxnet/sacn/sacn_packet.h"
#include "engine/show/settings/universes.h"

extern int sacn_socket;                      // 0 = closed
extern uint8_t sacn_sequence[MAX_UNIVERSES]; // output sequence numbers

enum SacnOption : uint16_t {
    SACN_SYNC = 0x1,
    SACN_TTL1 = 0x2,
    SACN_NO_JOIN = 0x4,
    SACN_NONZERO_START = 0x1000,
};

// Five sources a universe, entries u * 5 to u * 5 + 4.
constexpr int SACN_SOURCES = 5;
struct SacnSource {
    bool in_use;
    uint8_t priority;
    uint8_t cid[SACN_CID_SIZE];
    uint32_t ip;                       // network byte order
    uint64_t expiry;                   // engine tick
    int slot_count;                    // of `levels`
    std::unique_ptr<uint8_t[]> levels; // the last levels, kept only where equal priorities are merged
};
extern SacnSource sacn_source_slots[MAX_UNIVERSES * SACN_SOURCES];

// Per sACN universe 1 to 399. The program's statistics clear the `_period` counts.
struct SacnUniverseStats {
    uint32_t packets;
    uint32_t packets_period;
    uint32_t source;
    uint32_t source_changes;
    uint32_t source_changes_period;
    uint64_t tick;
};
extern SacnUniverseStats sacn_stats[MAX_UNIVERSES];
void sacn_stats_reset();
// Called for each universe that is sent. When another sender uses it, too, that counts as a change of source.
void sacn_note_output(int universe);

bool sacn_open_socket();
int sacn_poll_input(uint8_t *buffer);
int sacn_receive(uint8_t *buffer);
// Takes one datagram from `source`.
void sacn_receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer);

const uint8_t *sacn_cid();
int sacn_build_data(uint8_t *packet, int universe, int address, const uint8_t *out_buffer);
// `reduced_rate` is the option "Reduced rate output".
void sacn_send_all(const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate);
int sacn_send_universe(int universe, const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate);
int sacn_send_universe_checked(int universe, const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate);
void sacn_send_sync(int universe);
void sacn_send_sync_checked(int universe);
int sacn_iface_for_universe(int universe);
