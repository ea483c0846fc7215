// The period of a chase or an FX in the form that the user has chosen.
#pragma once

#include <cstddef>
#include <cstdint>

// Values of time_display_mode.
enum TimeDisplayMode : uint16_t {
    TIME_DISPLAY_MIXED = 0, // seconds, and beats a minute beside short ones
    TIME_DISPLAY_BPM = 1,
    TIME_DISPLAY_SECONDS = 2,
    TIME_DISPLAY_24_FRAMES = 3,
    TIME_DISPLAY_30_FRAMES = 4,
};
constexpr uint32_t TIME_TEXT_PREFER_BPM = 0x1; // for long times in the mixed form

// 0 without a buffer.
int time_bpm_text(uint32_t ms, char *buffer, size_t size, uint32_t flags);
int units_time_bpm_text(uint32_t units, uint32_t sub_count, char *buffer, size_t size, uint32_t flags);

// In ms. In the first two forms a bare number above 10 and up to 1000 is beats a minute.
uint32_t time_from_text(const char *text);
