#pragma once
// Decisions that the senders of all protocols share in one round of output.

#include <cstdint>

// Option "Reduced rate output".
enum ReducedRate : uint16_t {
    RATE_MIXED_ORDER = 0x04,
    RATE_CHANGES_ONLY = 0x10,
    RATE_NO_REFRESH_BROADCAST = 0x20,
    RATE_NO_SEQUENCE = 0x80,
};

// A round sends from this universe on to the last one, then from 0 on. It moves from round to round, so that
// on a slow network not always the same universes come last.
int first_universe_of_round(uint64_t round, int universes, int reduced_rate);

// The tick on which a universe is sent even when nothing changed, about once a second.
bool universe_refresh_due(int universe);
// Whether a universe has changed, or is sent on this tick anyway.
bool universe_send_due(int universe);

// Whether a universe goes out by the protocol of `out_flag`. Hot takeover may hold it back, and the host is
// told what comes in for a universe that waits for its turn.
bool universe_goes_out(int universe, uint32_t out_flag, uint32_t in_flag, const uint8_t *in_buffer);
// True while hot takeover holds back any universe. Some protocols then send none at all.
bool round_is_inhibited();
// Whether a universe is to go out by the protocol of `out_flag`, apart from hot takeover.
bool universe_takes_part(int universe, uint32_t out_flag);
// Tells the host what comes in for the universes that wait for their turn.
void report_waiting_inputs(uint32_t in_flag, const uint8_t *in_buffer);

// Option "Visualiser type": the protocol by which a visualiser gets its copies of the universes. With
// VIS_AS_OUTPUT, each copy goes out by the protocol of its universe. With VIS_SEQUENTIAL, the copies are
// numbered from option_visualiser_offset on, instead of keeping the addresses of their universes.
enum VisualiserType : uint32_t {
    VIS_AS_OUTPUT = 0,
    VIS_ARTNET = 1,
    VIS_SACN = 2,
    VIS_KIND = 0xF,
    VIS_SEQUENTIAL = 0x10,
};
bool universe_is_unicast(int universe);                      // unicast doesn't reach a visualiser by itself
int visualiser_address(int universe);                        // port address of a universe's copy
uint32_t visualiser_ip(int universe);                        // network byte order
const uint8_t *visualiser_levels(const uint8_t *out_buffer); // a session's master sends its own levels
