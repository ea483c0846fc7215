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
