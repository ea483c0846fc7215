#pragma once
// The times that somebody typed for a value: a fade and a delay, or a spread of them over the heads.

#include <cstdint>

enum CueTimesFlag : uint32_t {
    CTF_FADE = 0x1,
    CTF_DELAY = 0x2,
    CTF_SPREAD = 0x4,
    CTF_TOTAL = 0x8, // the times are totals over the fan
    CTF_FADE_BACKWARDS = 0x10,
    CTF_DELAY_BACKWARDS = 0x20,
    CTF_ORDER = 0x3C0,       // fan order 0 to 15
    CTF_MODE = 0x3C00,       // 1 = mirrored
    CTF_GROUP_FAN = 0x3C000, // 0 none, 2 by group, else by position in the group
    CTF_KEEP_FADE = 0x40000, // with CTF_TOTAL: a fade was typed, too, as in "3/1*"
    CTF_STEPS = 0x80000,
};

struct CueTimes {
    uint32_t fade; // ms, all four
    uint32_t delay;
    uint32_t fade_start;
    uint32_t delay_start;
    uint16_t fan_repeat;
    uint16_t fan_grouping;
    uint32_t flags;
};
static_assert(sizeof(CueTimes) == 24);

void cmd_parse_fade_times_into(const char *text, CueTimes *times);
uint32_t cue_times_pack_flags(const CueTimes *times);
void cue_times_unpack_flags(CueTimes *times, uint32_t stored);
