#pragma once
// TCNet, the timecode network of DJ players: the console lists their nodes and announces itself as a gateway.

#include <cstdint>

constexpr int TCNET_NODES = 20;

struct TcNetNode {
    uint64_t last_seen; // engine tick
    uint32_t ip;        // 0 = free
    uint16_t value;
    char names[2][9];
};
extern TcNetNode tcnet_nodes[TCNET_NODES];

void tcnet_poll(); // every tick; it follows the option "Timecode decode"

int tcnet_open(); // each gives 1 when the sockets are open
int tcnet_ensure_open();
void tcnet_send_status();
void tcnet_send_status_unless_inhibited();
void tcnet_receive_nodes();
void tcnet_note_node(const uint8_t *datagram, int length, uint32_t source);
void tcnet_drain();
