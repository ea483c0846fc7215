#pragma once
// The programmer's FX and the channels that they drive.

// Take a channel, or a whole head, out of the FX. An FX that has no channels left is freed.
int prog_fx_remove_channel(int channel);
void prog_fx_remove_head(int channel);
int prog_fx_remove_channel_group(int group); // takes a group out of the FX that run on groups

// With `group_mode`, `from` and `to` are groups. Not 0 when something was copied.
int prog_fx_copy_channel(int from, int to, int group_mode);
int prog_fx_move_channel(int from, int to);

// Copies FX for the attributes that the keys of the command line let through.
int prog_fx_copy_head(int source, int destination);
int prog_fx_move_head(int source, int destination);
bool cmd_filter_passes(int attribute);
