#pragma once
// The packets of ANSI E1.31, as bytes.

#include <cstdint>

constexpr int SACN_PORT = 5568;
constexpr int SACN_CID_SIZE = 16;
constexpr int SACN_HEADER_SIZE = 126; // up to slot 1
constexpr int SACN_DATA_SIZE = 638;   // with 512 levels
constexpr int SACN_SYNC_SIZE = 49;
constexpr int SACN_DEFAULT_PRIORITY = 100;
constexpr uint8_t SACN_OPTION_FORCE_SYNC = 0x20;
constexpr uint8_t SACN_OPTION_TERMINATED = 0x40; // nothing more comes: receivers needn't wait for it

struct SacnData {
    const uint8_t *cid; // 16 bytes of the packet
    char source_name[64];
    uint8_t priority;
    uint8_t options;
    uint8_t start_code;
    uint8_t sequence;
    uint16_t universe;
    int slot_count; // no more than came with the packet
    const uint8_t *levels;
};

// Root, framing and DMP layers of a data packet without its levels.
void sacn_init_packet(uint8_t *packet, const uint8_t *cid, const char *name, int priority, int universe,
                      int slot_count, int options, int sync_universe);
void sacn_set_sequence(uint8_t *packet, int sequence);
void sacn_build_sync(uint8_t *packet, const uint8_t *cid, int sequence, int sync_universe);

// Reads a packet. False when it isn't a data packet.
bool sacn_parse(const uint8_t *packet, int length, SacnData *data);
// The same as sacn_parse, but also false when the packet gives a wrong size for its preamble.
bool sacn_parse_checked(const uint8_t *packet, int length, SacnData *data);

void sacn_pdu_set_flags(uint8_t *pdu, bool inherit_vector, bool inherit_header, bool inherit_data);
void sacn_pdu_set_length(uint8_t *pdu, uint32_t length, bool own_bytes);

// Multicast group of a sACN universe in host byte order, 0 for a universe outside 1-63999.
uint32_t sacn_group(int universe);
