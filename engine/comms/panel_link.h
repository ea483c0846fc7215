#pragma once
// Datagrams to and from remote panels on UDP 6554: key LEDs and names. Neither program polls it.

#include <cstdint>

constexpr int REMOTE_SLOTS = 48;
constexpr int REMOTE_NO_SLOT = -1;

extern uint16_t remote_panels_enabled; // 0: remote_udp_poll does nothing
extern bool remote_direct_ids;         // a unit's id is its slot

int remote_udp_open(); // 1 when it is open
void remote_udp_reset();
int remote_udp_receive(); // 1 when a datagram was read
void remote_udp_drain();
void remote_udp_poll();
void remote_udp_decode(const uint8_t *datagram, int length);

// The remote_udp_send functions give true when the datagram was sent.
bool remote_udp_send(int message_class, int kind, const void *data, int length);
bool remote_udp_send_pair(int a, int b);
bool remote_udp_send_key(int key, bool on);
bool remote_udp_send_156();
bool remote_udp_send_152();

// Slots tell which remote unit stands for which playbacks of the wings.
int remote_slot_register(uint8_t id, uint32_t value); // the slot, or REMOTE_NO_SLOT
int remote_slot_of(int id);
bool remote_slot_used(int slot);
bool remote_wings_present();

// Collects outgoing data of one key; another key starts anew. 0 when the data is too long.
int remote_out_append(const void *data, int length, int key);
void remote_out_reset();

bool remote_set_flag(int value); // sets nothing: true when `value` is 0

int aux_udp_open(); // holds UDP 6550, which nothing reads
