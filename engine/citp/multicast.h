#pragma once
// The multicast group in which media servers and consoles announce themselves, and pictures are streamed.
// Any thread may call these.

#include <cstdint>
#include <span>

// Opens the socket when it is closed, and anew when the network has changed. After some failures it waits for
// five seconds. True when it is open.
bool citp_open_multicast_socket();

// Sends to the group. On failure errno tells why, and the socket is closed.
bool citp_multicast(std::span<const uint8_t> message);

// The length of the next datagram, -1 when none waits.
int citp_multicast_receive(std::span<uint8_t> buffer, uint32_t *sender);
