#pragma once
// The remote-control port. Its datagrams pass the rules of the network session and go to the caller.

#include <cstdint>
#include <functional>

#include "engine/show/edits/links.h"

class QString;

extern uint8_t zrep_header_byte; // of the last datagram with a header

// The data of the next datagram, cut to the capacity. 0 when none waits.
int zrep_receive(uint8_t *buffer, int capacity, uint32_t *source);

// Gets a dump of each datagram, for a message window.
void zrep_set_message_handler(std::function<void(const QString &text)> handler);
