// Sends a packet by the route on which its device was found. A route is a device's entry, or a copy of one.
#pragma once

#include <cstdint>

struct RdmDevice;
struct RdmRequest;

extern uint64_t rdm_controller_uid; // the source of every request

// Starts the wait for the reply, unless it is a broadcast. Gives what the Art-Net or RDMnet sender gives,
// else 0.
int rdm_transmit(const RdmDevice *route, const uint8_t *packet, int length);

// Sends a request at once, past the ring. `destination` replaces the device's UID, as for a broadcast on its
// line. 0 without a device or with more data than a packet holds.
int rdm_send(const RdmDevice *device, uint8_t transaction, int command_class, int pid, const uint8_t *data,
             int size, uint64_t destination = 0);

// Drops a request whose data can't be encoded or whose device is unknown. A broadcast goes out on every line
// that has a device for it.
void rdm_send_request(const RdmRequest *request, uint8_t transaction);

// Sends the first device a command that was typed: "30,82,41-42" is class, PID and data in hexadecimal.
int rdm_send_text_command(const char *text);
