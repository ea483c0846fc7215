// Fades and delays in seconds: "delay/fade", and "first>last" where they are spread over the heads.
#pragma once

#include "engine/foundation/text/value_text.h"

#include <cstdint>

struct CueTimes;

int cue_time_pair_text(char *buffer, float delay, float fade);
void unit_time_range_text(char *buffer, bool enabled, uint32_t from_units, uint32_t to_units);

// Null gives an empty text.
void cue_times_text(char *buffer, const CueTimes *times);
void cue_times_in_text(char *buffer, const CueTimes *times); // the delay
void cue_times_fade_text(char *buffer, const CueTimes *times);

// What a cue's time words (TimeWord) give the class of an attribute.
int class_time_text(char *buffer, const uint16_t *time_words, int attribute);
