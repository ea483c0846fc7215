#pragma once
// Messages between consoles. TCP carries the links, UDP the announcements, whose words are scrambled.
// Everything is little-endian. A message whose count, text or size passes its own end is dropped.

#include <cstdint>

constexpr int COMMS_TCP_PORT = 4911;
constexpr int COMMS_UDP_PORT = 4910;

// "TORK", version, bits 16 to 23 of the length, length of the whole message, type.
constexpr int COMMS_HEADER_SIZE = 10;
constexpr uint8_t COMMS_VERSION = 27;
constexpr uint8_t COMMS_LONG_VERSION = 7; // older ones have no third byte of the length

enum CommsType : uint16_t {
    COMMS_HELLO = 1,          // 10 flags (16)
    COMMS_ANNOUNCE = 4,       // 10 announcement record; UDP only
    COMMS_LINK_STATUS = 6,    // 10 flags of the sender (16), COMMS_PEER_*
    COMMS_MEDIA_SERVERS = 27, // 10 count (16), then each one's IPv4 and name with its zero
    COMMS_UNIVERSES = 36,     // 10 count (16), then for each its output's kind (8), 0 (8), port address (16)
    COMMS_SNAPSHOT = 37,      // 12 icon id (32), 16 options (16)
    COMMS_HEAD_LIST = 41,     // 10 count (16), then for each its channel (24) and level (8)
};

constexpr uint16_t COMMS_HELLO_REPLY = 0x1;

// Fills in the header; `length` counts it.
void comms_put_header(uint8_t *message, int type, int length);
// The whole length that the header at `message` names, 0 when there is no header.
int comms_message_length(const uint8_t *message);
