#pragma once

#include <cstdint>

// Milliseconds to the answer (at least 1), 0 without one, -1 for an address that can't be asked, -2 when
// nothing could be sent. Blocks for up to `timeout` seconds. With `text` (16 characters) and no ip, the name
// in it is looked up; it then holds the address asked. Needs the right to open raw sockets.
int net_ping(uint32_t ip, char *text, int timeout);

const char *icmp_type_name(int type);
