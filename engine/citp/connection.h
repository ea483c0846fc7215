#pragma once
// A TCP connection that speaks CITP. Nothing here waits: what has come of a message is kept until the rest is
// there, and what the other side doesn't take yet is sent by later calls.

#include <cstdint>
#include <span>
#include <vector>

#include "engine/citp/packet.h"

struct CitpConnection {
    int socket = 0; // 0 = closed
    int id = 0;     // in the log
    std::vector<uint8_t> incoming;
    size_t received = 0;
    uint64_t first_byte_tick = 0; // of the message that comes in
    std::vector<uint8_t> outgoing;
    size_t sent = 0; // of `outgoing`

    size_t unsent() const { return outgoing.size() - sent; }
};

enum class CitpRead { NOTHING, MESSAGE, FAILED };

// A message stands in `message` until the next call. `tick` is the engine's. After FAILED, close it.
CitpRead msex_read_message(CitpConnection *link, uint64_t tick, std::span<const uint8_t> *message);

// False when the connection is of no more use: close it.
bool msex_send(CitpConnection *link, MsexPacket *packet);
bool msex_send_rest(CitpConnection *link);

void msex_close(CitpConnection *link);
