/*
 * Keeps the running timecode and calculates with times whose last two digits are hundredths or
 * frames. A received value is stored as it came, then offered to the network hook and stored again
 * with the offset, together with a flag and the tick. A direct value takes a shorter way that
 * leaves the raw value and the tick alone. The sums can't use plain integers, because the two
 * digits carry into the seconds at 24, 25, 30 or 100 as the settings say.
 */
#include "engine/foundation/time/timecode.h"

#include "engine/foundation/time/engine_tick.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdio>

uint32_t timecode_options;
uint16_t timecode_mode;
int32_t timecode_offset;
CurrentTimecode current_timecode;
int (*timecode_send)(int stream, uint32_t time, int kind);

namespace
{

enum TimecodeOption : uint32_t { TIMECODE_FRAMES = 0x1 };

int frames_per_second()
{
    switch (timecode_mode) {
    case 1:
    case 2: // drop-frame counts 30
        return 30;
    case 3:
        return 24;
    }
    return 25;
}

int64_t whole_seconds(int64_t value)
{
    return value / 100 * 100;
}

// Carries the sub-second digits into the seconds at `rate`.
int32_t add_at_rate(int64_t a, int64_t b, int rate)
{
    // Both times become counts of frames before they are added. At 25, 1.20 and 0.10 make 55
    // frames, which is 2.05. Division toward zero lets a negative offset work too: 5.00 with -1.10
    // gives 3.15.
    const int64_t sum = b % 100 + a % 100 + rate * (b / 100 + a / 100);
    return int32_t(sum % rate + sum / rate * 100);
}

int64_t subtract(int64_t a, int64_t b, int rate)
{
    if (a <= b)
        return 0;
    if (a % 100 >= b % 100)
        return a - b;
    // Borrows one second as `rate` frames: at 25, 5.00 less 1.10 is 3.15. Since a is the larger,
    // it has a second to lend.
    return whole_seconds(a - whole_seconds(b) - 100) + rate + a % 100 - b % 100;
}

int64_t add(int64_t a, int64_t b, int rate)
{
    const int64_t digits = a % 100 + b % 100;
    // One carry is enough while the digits of both times are below the rate.
    return digits < rate ? a + b : whole_seconds(a + whole_seconds(b)) + 100 + digits - rate;
}

} // namespace

void set_timecode_value(int32_t raw)
{
    current_timecode.raw.exchange(raw);
}

void add_timecode_offset(int32_t raw, uint32_t send)
{
    // Only the low byte of `send` counts, and the hook stays null until something sets it.
    if (send & 0xFF && timecode_send)
        timecode_send(0, raw, timecode_mode & 0xFF);
    // The offset counts frames even where the show's digits are hundredths.
    const int32_t value = timecode_offset ? add_at_rate(raw, timecode_offset, frames_per_second()) : raw;
    // Stored before the flag, so a thread that sees the flag appear can already read a value.
    current_timecode.value.exchange(value);
    current_timecode.flags.fetch_or(TIMECODE_RECEIVED);
    current_timecode.tick.exchange(engine_tick);
}

int timecode_publish_direct(int32_t value)
{
    current_timecode.flags.fetch_or(TIMECODE_DIRECT);
    current_timecode.value.exchange(value);
    return 1;
}

int timecode_frame_rate(uint16_t use_hundredths)
{
    return use_hundredths && !(timecode_options & TIMECODE_FRAMES) ? 100 : frames_per_second();
}

int32_t timecode_arith(int32_t a, int32_t b, char operation, uint16_t use_hundredths)
{
    int64_t operand = b;
    if (operand < 0) {
        // Subtracting -5 is adding 5. Widening first gives even the lowest 32-bit number a
        // positive counterpart.
        operand = -operand;
        operation = operation == '+' ? '-' : operation == '-' ? '+' : operation;
    }
    const int rate = timecode_frame_rate(use_hundredths);
    const int64_t result = operation == '+'   ? add(a, operand, rate)
                           : operation == '-' ? subtract(a, operand, rate)
                                              : operand;
    return int32_t(std::clamp<int64_t>(result, 0, INT32_MAX));
}

int32_t timecode_arith_if_given(int32_t a, int32_t b, char operation, uint16_t use_hundredths)
{
    // A zero operand counts as not given, except with a space, which sets the time to 0.
    return b != 0 || operation == ' ' ? timecode_arith(a, b, operation, use_hundredths) : a;
}

int32_t timecode_add(int32_t a, int32_t b, uint16_t use_hundredths)
{
    return b == 0 ? a : add_at_rate(a, b, timecode_frame_rate(use_hundredths));
}

int64_t timecode_diff_to_units(int32_t a, int32_t b, uint32_t flags)
{
    // Flag 4 wins over flag 2. A difference of 1.00 gives 33 units, as the fraction is dropped.
    if (flags & 4) {
        const int32_t difference = b == 0 ? a : timecode_arith(a, b, '-', 1);
        return int64_t(difference * TICKS_PER_SECOND / 100);
    }
    if (flags & 2) {
        const int32_t difference = b == 0 ? a : timecode_arith(a, b, '-', 0);
        return int64_t(difference % 100 * TICKS_PER_SECOND / frames_per_second() +
                       difference / 100 * TICKS_PER_SECOND);
    }
    return int64_t(a) - b;
}

// The frame in which the hundredth ends, so that the way back from tc_frames_to_hundredths is exact.
uint32_t tc_hundredths_to_frames(uint32_t value)
{
    constexpr uint32_t END = 99; // of 100 parts
    // At 24 frames, frame 7 is 29 hundredths. Without END that would come back as 6.
    return value / 100 * 100 + (value % 100 * 100 + END) * uint32_t(frames_per_second()) / 10000;
}

uint32_t tc_frames_to_hundredths(uint32_t value)
{
    return value / 100 * 100 + uint32_t(lround(value % 100 * 100.0 / frames_per_second()));
}

int timecode_to_text(char *buffer, int32_t value)
{
    // In 64 bits the lowest value has a magnitude as well. Its four hour digits, the sign and the
    // terminator fill the 15 bytes exactly.
    const int64_t v = std::abs(int64_t(value));
    snprintf(buffer, TIMECODE_TEXT_SIZE, "%s%02i/%02i/%02i.%02i", value < 0 ? "-" : "", int(v / 360000),
             int(v % 360000 / 6000), int(v % 6000 / 100), int(v % 100));
    return 1;
}
