#pragma once
// Pathport: universes in both directions.

#include <cstdint>

constexpr int PATHPORT_PORT = 3792;

struct PathportDevice {
    uint32_t id;
    uint32_t mask;
};
const PathportDevice *pathport_device_record();

struct PathportCounts {
    uint32_t packets;
    uint32_t dmx_blocks;
    uint32_t info_requests;
};
extern PathportCounts pathport_counts; // received

bool pathport_needed();
int pathport_open_socket();
int pathport_poll_input(uint8_t *buffer);
int pathport_receive(uint8_t *buffer);
// Takes one datagram from `source`.
void pathport_parse(const uint8_t *packet, int length, uint8_t *buffer, uint32_t source);

int pathport_send_all(const uint8_t *out_buffer, uint8_t *in_buffer);
bool pathport_send_dmx(const uint8_t *levels, int port_address, int count);
bool pathport_send_dmx_checked(const uint8_t *levels, int port_address, int count);
void pathport_send_info();
int pathport_is_own_id(uint32_t id);

// Sends `data` as it is to one of the three groups. Gives `length`, or 1 when the send fails.
int pathport_send_raw_1(const void *data, int length);
int pathport_send_raw_2(const void *data, int length);
int pathport_send_raw_all(const void *data, int length);
