#pragma once
// Protocols and port addresses in the set-up copy of the universes, which count from 0.

#include <cstdint>

// Sets the input of a universe with UF_HOT_TAKEOVER to the protocols and address of its output. 3 when the
// input has to keep an address of its own, because an automation is triggered by DMX, else 1.
int univ_follow_output(int universe);

// The first enabled universe with this protocol bit at this address, as index << 32 | 1.
constexpr uint64_t UNIV_NO_CLASH = 0xFFFFFFFF00000000;
uint64_t univ_find_address_clash(uint32_t flags, int address, int own, int ignore_own);

// Sets a universe's output: by sACN, whose addresses count from 1, else by Art-Net. Gives 1 when another
// universe has the address; then nothing changes, unless `take_over` switches that one off.
int univ_set_output(int universe, int address, int sacn, int take_over);

int univ_has_output(int universe);
// Questions about the first `count` universes.
int univ_any_output(int count);
int univ_any_input_from_output(int count);
int univ_input_needs_address(int count);
