#pragma once
// What the sources of Art-Net ask of one another.

#include "engine/dmxnet/port_sockets.h"

const PortSockets &artnet_sockets();
void artnet_reset_sequences();
// This console sent port address `address` to `ip`: counts a change of source when somebody else does so too.
void artnet_note_output(int address, uint32_t ip);
