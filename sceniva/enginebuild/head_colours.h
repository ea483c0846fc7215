#pragma once
// The colour in which to show a head or a cue, and a gel's colour for the selected heads.

#include <cstdint>
#include <functional>

// A channel's level in the low byte, with CHANNEL_HAS_VALUE unless it is `otherwise`.
using ChannelSource = std::function<uint16_t(int head, int offset, uint8_t otherwise)>;
constexpr uint16_t CHANNEL_HAS_VALUE = 0x100;

// Colours are 0xRRGGBB, with this bit when a value of the source made them.
constexpr uint64_t COLOUR_FROM_VALUE = uint64_t(1) << 32;

uint64_t head_display_colour(int head, const ChannelSource &source); // 0 for a free slot
uint64_t head_colour_output(int head);
uint64_t head_colour_buffer(int head, int first_buffer); // of output_levels, else of second_output_levels
uint64_t cue_colour(int cue_id);                         // the first that it sets; 0 = none

// Levels of 0 to 1 for the colour, from the first selected element to the last.
struct GelSpread {
    bool spread = false; // false: all elements get the gel's own level
    bool include_end = true;
    float start = 1, end = 1;
};
// `second_colour`: the gel as lit by the second light source. Gives the number of elements that took it.
int prog_apply_gel(uint16_t gel, const GelSpread &levels, int second_colour);

// The channel's level on the first selected head of that personality; 0 when there is none.
int sel_head_channel_level(int personality_id, int offset);
