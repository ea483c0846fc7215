#pragma once
// TolvNet, the console's own protocol for its nodes, scene controllers and wall panels: the sockets and the
// tick. Neither program polls it. tnet_devices.h has the devices, tnet_config.h sets them up,
// tnet_snapshots.h and tnet_firmware.h run the long exchanges.

#include <cstdint>

#include "engine/dmxnet/devices/tnet_wire.h"
#include "engine/foundation/vocabulary/product.h"

extern uint8_t tnet_session_id[TNET_SESSION_SIZE]; // new whenever the sockets are opened
void tnet_make_session_id();

bool tnet_open_sockets(bool force);
int tnet_first_socket();

// Sends a frame to `destination`, or with 0 to the multicast group of the device with the id `group`;
// detection and sync go to all devices. Gives the bytes of the last send, 0 when nothing was sent.
int tnet_send(const void *payload, int length, OPCODE opcode, int group, uint32_t destination);

int tnet_receive(int socket);
void tnet_receive_datagram(const uint8_t *datagram, int length, uint32_t source);

int tnet_poll(); // every tick. 0 when the service is off
