#pragma once
// Consoles send this visualiser the levels of their universes. In the multi-console mode up to four consoles
// stand side by side in dmx_second_buffer, `universes` apart. Call it from the engine's pass.
// IPv4 words hold the first octet in the lowest byte.

#include <cstdint>

#include "engine/comms/vislink/link_socket.h"

constexpr int CONSOLE_SLOTS = 4;

int vislink_send_poll();                   // tells consoles, when it is time, that this visualiser is here
int vislink_receive(uint8_t *main_buffer); // channel_count bytes; 1 when something came

// Turns the multi-console mode on, or off with 0 universes. The consoles sort out by `net_id` whom to answer.
void vislink_set_console_universes(int universes, uint16_t net_id);
uint32_t vislink_console_address(int slot); // 0 = no console there

int vislink_broadcast_poll(uint16_t net_id); // the bytes sent
// Each gives 1 and the console's slot, or 0 when all are taken.
int vislink_find_slot(uint32_t address, int *slot);
int vislink_assign_slot(uint32_t address, int *slot);
void vislink_sort_slots(); // by address, free ones last
