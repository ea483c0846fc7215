#pragma once
// RDM over Art-Net: requests and replies, and the tables of devices (ToD) that nodes keep.

#include <cstdint>

constexpr int ARTNET_ALL_UNIVERSES = 0xFFFF;

// `frame` starts with the start code 0xCC and `length` counts it.
int artnet_send_rdm(uint32_t ip, int port_address, const uint8_t *frame, int length);
int artnet_send_tod_request(int node, int universe);
int artnet_flush_tod(int node, int universe);
int artnet_send_tod_control(uint32_t ip, int port_address);
int artnet_send_tod_data(uint32_t ip, int port_address, const uint64_t *uids, int count);
int artnet_send_tod_data_checked(uint32_t ip, int port_address, const uint64_t *uids, int count);
int artnet_tod_pending_expire(); // once per engine tick; 1 while no node owes its ToD

// Received packets.
void artnet_receive_tod_request(const uint8_t *packet, int length, uint32_t source);
void artnet_receive_tod_control(const uint8_t *packet, int length, uint32_t source);
void artnet_receive_tod_data(const uint8_t *packet, int length, uint32_t source);
void artnet_receive_rdm(const uint8_t *packet, int length, uint32_t source);
void artnet_finish_tod_data(); // after the last packet of a pass: sorts the devices once for all ToDs
