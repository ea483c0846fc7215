#pragma once
// A console's side of the link to visualisers: levels for Sceniva, and levels and commands of an outside
// visualiser ("Wyg"). Neither program uses it; the test console does. Buffers hold universe u from u * 512
// on.

#include <cstdint>

#include "engine/show/settings/universes.h"

constexpr uint32_t UF_WYG_OUT = 0x10000000; // in universe_flags
constexpr uint16_t SECOND_OUTPUT_FOR_VISUALISERS = 0x2;

extern uint16_t vislink_universe_marks[MAX_UNIVERSES]; // not 0: the universe goes over the link
extern uint16_t second_output_on;
extern uint16_t second_output_mode;
extern uint32_t net_unicast_ip; // the address that gets all Wyg universes; 0 = each universe goes its own way

// Levels
void wyg_send_universes(const uint8_t *buffer);
void vislink_send_console_universes(
    const uint8_t *buffer); // sends to the linked visualiser, else to the visualiser that polled last
int vislink_send_universe(const uint8_t *buffer, int universe, uint32_t address, uint32_t flags,
                          int header_universe); // gives the number of bytes sent
int vislink_send_universe_to(const uint8_t *buffer, int universe, uint32_t address, int header_universe);
const uint8_t *vislink_universe_source(int universe); // null when the universe isn't marked

// Polls and commands
int wyg_poll();    // call this every tick; 1 when the socket was read
int wyg_receive(); // 1 when something came
int vislink_vis_present();
uint32_t vislink_vis_address(); // the address of the visualiser that polled last
void wyg_apply_packet(const uint8_t *packet, int length);
int wyg_14bit(const uint8_t *bytes);

// The outside visualiser's whole patch, which it has written to "wygpatch.csv" in the show folder.
int wyg_patch_check();
int wyg_read_patch_check_file();
void wyg_remove_patch_check_file();
