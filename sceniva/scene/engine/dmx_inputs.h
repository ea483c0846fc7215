#pragma once
// Which DMX the visualiser receives, and from which levels it draws. GUI thread.

#include <cstdint>

// Makes the two channel buffers and opens the network's inputs. Ends the program when memory runs out.
void vis_init_engine_buffers();

// Each universe listens where the console sends it. With several consoles universe i is Art-Net's port
// address i.
void vis_setup_input_universes(unsigned count, int multi_console);
int vis_poll_inputs();

// The levels that fixtures are drawn from; null before the start.
void vis_set_dmx_buffer(const uint8_t *buffer);
const uint8_t *vis_dmx_buffer();
// The levels of the second picture while live and preview are shown side by side, else null.
void vis_set_preview_dmx_buffer(const uint8_t *buffer);
const uint8_t *vis_preview_dmx_buffer();
