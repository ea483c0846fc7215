#pragma once
// Shownet: universes in both directions, run-length compressed.

#include <cstdint>

constexpr int SHOWNET_PORT = 2501;
constexpr int SHOWNET_PACKET_SIZE = 560;

struct ShownetPacket {
    uint32_t destination; // network byte order
    uint8_t data[SHOWNET_PACKET_SIZE];
};

bool shownet_needed();
int shownet_open_socket();
int shownet_poll_input(uint8_t *buffer);
int shownet_receive(uint8_t *buffer);
// Takes one datagram from `source`.
void shownet_decode(const uint8_t *packet, int length, uint8_t *buffer, uint32_t source);

int shownet_send_all(const uint8_t *out_buffer, uint8_t *in_buffer);
int shownet_send_dmx(const uint8_t *levels, int port_address, int count);
int shownet_sendto(ShownetPacket *packet);
