#pragma once
// What all Art-Net packets share.

#include <cstdint>
#include <cstring>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/foundation/wire/wire.h"

constexpr char ARTNET_ID[8] = "Art-Net";
constexpr int ARTNET_VERSION = 14;
constexpr int ARTNET_OP_CODE_AT = 8;

// Clears the packet and writes its id, OpCode and protocol version.
template <size_t N> void artnet_start_packet(uint8_t (&packet)[N], int op_code)
{
    memset(packet, 0, N);
    memcpy(packet, ARTNET_ID, sizeof ARTNET_ID);
    put_le16(packet + ARTNET_OP_CODE_AT, op_code);
    packet[11] = ARTNET_VERSION;
}
