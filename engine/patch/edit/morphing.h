#pragma once
// Gives a head another fixture type, chosen_personality. Its number, its own name, its stage item and its
// programming stay. When the new type doesn't fit at the address, the head stays elsewhere without output.

// Any channel stands for its head. `mode` is a MoveMode: MOVE_REFUSE refuses what wouldn't fit.
int patch_morph_heads(int channel, int mode);

// The same for a type that is a main part and elements. patch_morph_heads hands such types over.
int patch_morph_head(int channel);
