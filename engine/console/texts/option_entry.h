// Sets an option of an FX or a cue from the first character of the command line. With an empty line the
// option steps to its next value. option_texts.h shows them.
#pragma once

#include <cstdint>

struct WaveInst;

void flags_from_command_line(uint32_t &settings); // how an FX spreads over groups
void elements_mode_from_command_line(uint32_t &settings, uint32_t &second_word);
void track_out_from_command_line(uint32_t &settings);
void fx_mode_from_command_line(uint16_t &flags); // see fx_flag_mode
void fx_shots_from_command_line(WaveInst *instance);

void option_pma_from_command_line(uint16_t &flags); // "P", "M" or "A": 0x80, 0x100 or both
void option_flag4_from_command_line(uint16_t &flags);
void option_flag8_from_command_line(uint16_t &flags);
void option_flag4_from_number(uint32_t &flags);

// From a text instead: "3" is blocks of three heads, ".3" is three chunks.
uint16_t parts_from_text(const char *text, uint16_t &parts);
