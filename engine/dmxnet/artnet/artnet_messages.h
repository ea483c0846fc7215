#pragma once
// What consoles tell one another over Art-Net, and the small standard packets around DMX.

#include <cstdint>

constexpr int ARTNET_CONSOLE_ANNOUNCE_SIZE = 20;
constexpr int ARTNET_CONSOLE_INFO_SIZE = 272;

int artnet_send_comms_short(const uint8_t *record);
int artnet_send_comms_packet(uint32_t ip, const uint8_t *record); // ip 0 = broadcast
int artnet_send_text(int a, uint32_t b, const char *text, uint32_t c);

// `time` is seconds * 100 + frame. `kind` is the frame type: 0 EBU, 1 SMPTE, 2 NTSC, otherwise film.
int artnet_send_timecode(int stream, uint32_t time, int kind);
int artnet_send_sync();
int artnet_send_trigger(uint32_t ip, int oem_low, int key, int sub_key, const void *data, int length);
int artnet_send_trigger_checked(uint32_t ip, int oem_low, int key, int sub_key, const void *data, int length);
int artnet_send_trigger_words(uint32_t ip, const uint16_t *words, int count);

// Received packets.
void artnet_receive_console_announce(const uint8_t *packet, int length);
void artnet_receive_console_info(const uint8_t *packet, int length);
void artnet_receive_text(const uint8_t *packet, int length);
