#pragma once
// What the console has set heads to, for the plot and for aiming. `head` is a head's first channel. For a
// head or attribute that isn't there these functions give the value after the semicolon.

#include <cstdint>
#include <vector>

struct ChannelEntry;

uint32_t vis_head_flags(uint32_t head);     // HEAD_STATE; 0
uint32_t vis_head_flag_bit1(uint32_t head); // whether the head is in the programmer; 0

float vis_attr_value(uint32_t head, int attribute);          // the programmer's output, 0 to 1; 0
float vis_attr_value_or_half(uint32_t head, int attribute);  // the patch's level; 0.5
float vis_attr_received_value(uint32_t head, int attribute); // the DMX that the views show; 0.5
// The value that a position palette has for the attribute, `otherwise` when it has none. `palette` counts
// from 0.
float vis_attr_palette_value(uint32_t palette, uint32_t head, int attribute, float otherwise);

// Adds the levels, 0 to 1, of an attribute's channels: the coarse one, then the fine one if there is one.
void vis_append_attribute_value(uint32_t head, int attribute, std::vector<ChannelEntry> &list, float level);
