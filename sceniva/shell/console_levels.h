#pragma once
// DMX levels that a console sends to its visualiser beside the network's protocols, and the outside
// visualisers that announce themselves by CITP. Every tick polls them.

#include <cstdint>

int vislink_send_poll();              // tells consoles, when it is time, that this visualiser is here
int vislink_receive(uint8_t *buffer); // channel_count bytes
int citp_poll_peers();
