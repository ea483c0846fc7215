// A timecode is whole seconds x 100 plus two digits, which are hundredths or a frame number as the show's
// settings say.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

// Options of the user. engine/show/settings/options.def has their values and names.
extern uint32_t timecode_options;
extern uint16_t timecode_mode;
extern int32_t timecode_offset;

// The running timecode. Any thread may read it; each field is exchanged for itself.
struct CurrentTimecode {
    std::atomic<uint64_t> tick;  // engine_tick when a received value came
    std::atomic<uint32_t> flags; // TimecodeFlag
    std::atomic<int32_t> raw;    // as received
    std::atomic<int32_t> value;  // with the show's offset
};
enum TimecodeFlag : uint32_t { TIMECODE_RECEIVED = 0x1, TIMECODE_DIRECT = 0x2 };

extern CurrentTimecode current_timecode;

// Passes a timecode on to the network, once that is up.
extern int (*timecode_send)(int stream, uint32_t time, int kind);

// A source of timecode calls both for every new value, in this order. `send` passes it on.
void set_timecode_value(int32_t raw);
void add_timecode_offset(int32_t raw, uint32_t send);
int timecode_publish_direct(int32_t value);

int timecode_frame_rate(uint16_t use_hundredths);
// '+', '-', or any other operator to set the value. Never below 0.
int32_t timecode_arith(int32_t a, int32_t b, char operation, uint16_t use_hundredths);
int32_t timecode_arith_if_given(int32_t a, int32_t b, char operation, uint16_t use_hundredths);
int32_t timecode_add(int32_t a, int32_t b, uint16_t use_hundredths);
// In time units when a flag is set: 4 with hundredths, 2 with frames.
int64_t timecode_diff_to_units(int32_t a, int32_t b, uint32_t flags);
uint32_t tc_hundredths_to_frames(uint32_t value);
uint32_t tc_frames_to_hundredths(uint32_t value);

constexpr size_t TIMECODE_TEXT_SIZE = 15;
int timecode_to_text(char *buffer, int32_t value); // "01/00/00.00"
