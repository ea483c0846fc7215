#pragma once
// The DMX inputs of all protocols together.

#include <cstdint>

void dmx_open_inputs();                // after a change of the universes or of the network
void dmx_poll_inputs(uint8_t *buffer); // takes in all levels that have come
