#pragma once
// The programmer's FX and the channels that they drive.

// Take a channel, or a whole head, out of the FX. An FX that has no channels left is freed.
int prog_fx_remove_channel(int channel);
void prog_fx_remove_head(int channel);
