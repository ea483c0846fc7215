#pragma once
// Keeps up what the programs on a port have agreed on, so that each has what is sent to this machine alone.

#include <cstdint>
#include <span>

#include "engine/dmxnet/port_sockets.h"

// Deals the packets out and tells the others about this program: after any change, and once a second.
void port_agree(PortSockets *set);
// Whether the others may have dealt without this program, because it was stopped or held up for long. The
// packets that have waited for it are then older than those that the others have by now.
bool port_was_replaced(const PortSockets &set);
void port_take_leave(const PortSockets &set); // before the sockets close

struct PortDatagram {
    std::span<const uint8_t> bytes;
    uint32_t source;
    int adapter; // the system's number of the port that brought it; 0 = it comes from this machine
};

// Takes a note that another program, or this one, has sent to socket `index`. True for a packet that was
// handed on, which is then in `datagram` as it came to the other program.
bool port_take_note(PortSockets *set, int index, PortDatagram *datagram);

// Hands a packet that came to this program alone to the others that need it.
void port_hand_on(const PortSockets &set, const PortDatagram &datagram);
