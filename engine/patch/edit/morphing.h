#pragma once

// Gives the head that holds the channel chosen_personality, and keeps its programming. `mode` is a MoveMode.
int patch_morph_heads(int channel, int mode);
