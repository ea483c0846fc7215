#pragma once
// The bytes of TolvNet frames. Numbers are little-endian; IPv4 addresses stand first octet first, so that the
// engine's address words are read and written as little-endian numbers too.

#include <cstdint>

#include "engine/dmxnet/devices/net_port.h"
#include "engine/foundation/wire/wire.h"

constexpr int TNET_PORT = 25957;
constexpr int TNET_HEADER_SIZE = 20;
constexpr int TNET_DATAGRAM_MAX = 1600;
constexpr int TNET_SESSION_SIZE = 16;
constexpr int TNET_NAME_FIELD = 40;
constexpr int TNET_PORT_RECORD_SIZE = 68;

// Places in a node block.
constexpr int NODE_SNAPSHOT_COUNT = 2;
constexpr int NODE_STATE = 6;
constexpr int NODE_COMMAND = 7;
constexpr int NODE_CHECK_VALUE = 64;
constexpr int NODE_OWNER_KIND = 66;
constexpr int NODE_OWNER_ADDRESS = 75;

// A received frame. `payload` is followed by zeros up to the size of the largest datagram, so a fixed field
// that didn't arrive reads as 0.
struct TolvNetFrame {
    uint32_t source;
    int opcode;
    const uint8_t *payload;
    int length; // of the payload that arrived
};

// Puts the header before `length` bytes of payload and scrambles both.
void tnet_seal_frame(uint8_t *frame, int opcode, int length);
// Unscrambles a datagram in a buffer of TNET_DATAGRAM_MAX bytes. False when it isn't a frame.
bool tnet_open_frame(uint8_t *datagram, int length, uint32_t source, TolvNetFrame *frame);

// Unscrambles what devices send. They scramble with other constants than the console does.
void tnet_unscramble(void *data, int length);
// The value that a device makes of a session identifier, to prove that it hears that console.
uint16_t tnet_check_value(const uint8_t *session);

void tnet_write_port(uint8_t *record, const NetPort &port);
NetPort tnet_read_port(const uint8_t *record);

// Reads a text field of a frame, which needn't end with a zero, into `size` characters.
void tnet_read_text(char *text, int size, const uint8_t *field);
// Writes a text into a zeroed field of `size` bytes, of which the last stays zero.
void tnet_write_text(uint8_t *field, int size, const char *text);
