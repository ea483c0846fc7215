#pragma once
// The UDP link on which consoles give visualisers their levels: its packets and its socket. Sceniva's half is
// in sceniva/scene/link, the console's in console_half.h. Numbers are little-endian.

#include <cstdint>

constexpr int VISLINK_PORT = 4912;
constexpr int VISLINK_POLL_PORT = 4913;
constexpr int VISLINK_PACKET_MAX = 1000;
constexpr int VISLINK_PACKETS_A_PASS =
    4096; // enough for all universes of four full consoles, sent twice; the socket drops the rest of a flood

// "SWYG", 4 version 1 (16), 6 type (16), 8 length (16).
constexpr int VISLINK_TYPE_AT = 6;
enum VislinkType : uint16_t {
    VISLINK_WYG_UNIVERSE = 1, // 10 universe (16), 12 512 (16), 14 levels and a 0
    VISLINK_WYG_PATCH_HEAD = 2,
    VISLINK_WYG_UNPATCH_UNIVERSE = 3,
    VISLINK_WYG_COMMAND = 4,
    VISLINK_WYG_SET_LEVELS = 5,
    VISLINK_WYG_SELECT = 6,
    VISLINK_WYG_PATCH_CHECK = 7,
    VISLINK_UNIVERSE = 8, // 10 universe (16), 12 VislinkFlag (32), 32 512 (16), 34 levels and a 0
    VISLINK_POLL = 9,     // 32 net id (16), 34 0 (16)
};

enum VislinkFlag : uint32_t {
    VISLINK_TO_SECOND_BUFFER = 0x1,
    VISLINK_BY_CONSOLE = 0x2, // the universe's place in the second buffer follows from the sender's address
};

constexpr int VISLINK_UNIVERSE_AT = 10;
constexpr int VISLINK_FLAGS_AT = 12;
constexpr int VISLINK_LEVELS_AT = 34;
constexpr int VISLINK_NET_ID_AT = 32;
constexpr int VISLINK_POLL_SIZE = 36;

int vislink_open_socket(); // 1 when it is open; tries about every two seconds
int vislink_socket();      // 0 = closed

void vislink_put_header(uint8_t *packet, VislinkType type, int length);
