#pragma once
// Finds the universes of a port address without walking all 400 for every packet.
//
//   universe_index_refresh();  // once before a batch of packets
//   for (int u = universe_first_in(address); u >= 0; u = universe_next_in(u))
//
// Universes come in ascending order, only those in use, whatever their flags.

#include <cstdint>
#include <span>

// Makes the index anew when the universe words have changed: they are plain globals that anyone may write.
void universe_index_refresh();
unsigned universe_index_changes(); // changes of the universe words found so far

int universe_first_in(int address); // -1 = none
int universe_next_in(int universe);
int universe_first_out(int address);
int universe_next_out(int universe);

// Marks a universe that this console sends on `address`: another sender uses the address too.
void universe_note_foreign(int address, uint32_t out_flag, uint32_t in_flag, uint32_t source);

// A run of levels for some channels of a universe.
struct DmxBlock {
    int address;
    int first_slot; // from 0
    std::span<const uint8_t> levels;
    uint32_t source_ip;
    uint32_t sender; // the sender's id in the protocol
};
// Puts a block into the first universe that listens to its address by this protocol.
void universe_take_block(const DmxBlock &block, uint32_t out_flag, uint32_t in_flag, uint8_t *buffer);
