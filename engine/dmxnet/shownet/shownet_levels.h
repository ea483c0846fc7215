#pragma once
// The run-length code of Shownet levels: a byte with bit 7 set repeats the next byte, one without is followed
// by that many levels.

#include <cstdint>

constexpr int SHOWNET_PACKED_MAX = 1024; // bytes for 512 levels: a single level can take two

int shownet_pack(const uint8_t *levels, int count, uint8_t *packed);

// Gives how many levels came out. Half a run at the end of the input is left out.
int shownet_expand(const uint8_t *packed, int length, uint8_t *levels, int room);
