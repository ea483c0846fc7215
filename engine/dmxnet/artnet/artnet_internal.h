#pragma once
// What the sources of Art-Net ask of one another.

#include "engine/dmxnet/port_sockets.h"

constexpr int DMX_HEADER = 18;
constexpr int MIRROR_BASE = 0xF000;

// The state of a port in a poll reply.
constexpr uint8_t GOOD_DATA = 0x80;
constexpr uint8_t GOOD_SACN = 0x01;

PortSockets *artnet_sockets();
void artnet_reset_sequences();
// Called for each port address that is sent. When another sender uses the address, too, that counts as a
// change of source.
void artnet_note_output(int address, uint32_t ip);
