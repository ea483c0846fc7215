#pragma once
// What came in and went out: per universe and in total.

#include <cstdint>

#include "engine/show/settings/universes.h"

// Per engine universe. Ticks are engine ticks; 0 = never.
extern uint64_t universe_rx_tick[MAX_UNIVERSES];
extern uint64_t universe_rx_start_tick[MAX_UNIVERSES];    // reception (re)started after a gap
extern uint8_t universe_sample[MAX_UNIVERSES];            // slot 2 of the last packet
extern uint64_t universe_sample_tick[MAX_UNIVERSES];      // last change of the sample
extern uint64_t universe_longest_interval[MAX_UNIVERSES]; // between two changes
extern uint32_t universe_source[MAX_UNIVERSES];
extern uint32_t universe_conflicts[MAX_UNIVERSES]; // changes of source, and others sending on our address
extern uint64_t universe_conflict_tick[MAX_UNIVERSES];
extern uint64_t universe_foreign_tick[MAX_UNIVERSES]; // when another sender was seen on our output
extern uint64_t universe_output_tick[MAX_UNIVERSES];

// When levels last came by the network port that has the console's address.
extern uint64_t own_network_rx_tick;

extern uint32_t dmx_packets_sent;
extern uint32_t dmx_packets_received;
extern uint32_t vis_packets_sent;
extern uint32_t mirror_packets_sent;
extern uint32_t mirror_packets_received;
extern uint32_t dmx_send_errors;
extern uint32_t mirror_send_errors;
extern uint32_t vis_send_errors;

// The eight counters' totals for the last second.
struct NetSecond {
    uint32_t dmx_sent;
    uint32_t dmx_received;
    uint32_t vis_sent;
    uint32_t mirror_sent;
    uint32_t mirror_received;
    uint32_t dmx_errors;
    uint32_t mirror_errors;
    uint32_t vis_errors;
};
extern NetSecond net_last_second;

// Every sender tells of each packet; a result below 1 is a failure.
void dmx_count_sent(int result);

// Every receiver tells of each packet for input universe u. `sample` is its second slot, `out_flag` the
// protocol's output flag and `address` the packet's port address.
void dmx_input_stats(int universe, uint32_t source, int sample, uint32_t out_flag, int address);
// The part of dmx_input_stats that only notes when levels came.
void universe_mark_received(int universe, uint32_t source = 0);

void net_stats_reset();
void net_stats_clear_sources();
void net_stats_per_second(); // call it as often as you like
void net_stats_mark_output(int universe, int on);
