#pragma once
// The keypad's copy commands. Sources and destinations are paired in turn, and the selected heads repeat.

#include <cstdint>

struct HeadRecord;

// ---- In the show ----

// The heads whose programming patch_copy_head_programming gives to the selected ones: "1>4,7".
extern char patch_copy_source_text[160];
extern bool patch_copy_by_channel; // the text lists channel indices, not head numbers
int patch_copy_head_programming();

// ---- In the programmer, for the attributes that the keys of the command line let through ----

int copy_head_data_command(); // from the selection to the heads or groups of the command line
int copy_head_data_to_group(int group);
int copy_group_to_group(int from, int to);
int copy_head_data_numbers(uint32_t from, uint32_t to);

int prog_copy_channel(const HeadRecord *source, HeadRecord *destination);
int prog_copy_head_values(int source, int destination);
void prog_reset_head_values(int channel); // values in the programmer become their defaults
