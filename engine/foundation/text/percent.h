// Levels and sizes in percent.
#pragma once

#include "engine/foundation/text/value_text.h"

#include <cstdint>

// Every percentage comes back from its DMX value. Only 0 and 255 show as 0 and 100.
extern uint8_t dmx_to_percent[257];
extern uint8_t percent_to_dmx[101];
int percent_tables_init(); // has run when the program starts

int dmx_to_percent_adjusted(int dmx, int step); // the DMX value so many percent away
int percent_to_256ths(int percent);

// These two functions round percentages down, while the tables above round to the nearest.
int dmx_percent_text(char *buffer, int dmx);
int percent_to_dmx_value(uint16_t &dmx, float percent);

// The size or spread of an FX, with words for 0 and 100.
int frac256_percent_text(char *buffer, int whole, int fraction);
int permille_percent_text(char *buffer, int permille);
void percent_to_int_frac256(uint16_t &whole, uint16_t &fraction, float percent);

// The place of an FX in its cycle: a step of the wave and a fine count within it.
float counts_percent_text(char *buffer, uint16_t whole, uint16_t fine, uint16_t steps, uint16_t sub_range);
void percent_to_counts(uint16_t &whole, uint16_t &fine, uint16_t steps, uint16_t sub_range, float percent);
