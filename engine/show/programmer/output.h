#pragma once
// channel_output: what every channel gives now, for all who read it. Nothing plays cues here, so values come
// from the programmer and from parked channels.

#include <cstdint>
#include <vector>

struct HeadRecord;

void output_refresh(const HeadRecord &record);
void output_forget(uint32_t channel); // the channel leaves the patch
void output_reset();                  // nothing drives any channel

// Sets the words that the programmer's groups give, by channel index; 0 = none. A channel's own value wins
// over its word.
void output_set_group_words(std::vector<uint32_t> words);
uint32_t output_word(uint32_t source, uint8_t level, uint16_t palette = 0);
