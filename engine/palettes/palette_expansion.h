#pragma once
// A palette is recorded on a few heads and has to serve the whole rig.

#include "engine/palettes/palettes.h"

// ---- Values that belong to no head: one for each attribute, and a colour as CIE x and y ----

int pal_build_extra(Palette *palette); // from its entries; 1 when it found any value
void pal_build_extra_all();
int pal_derive_xy(Palette *palette);  // needs the head controllers
int pal_drop_extra(Palette *palette); // 1 when it had such values
void pal_drop_extra_all();
// Those of some attributes, after their entries changed.
void pal_forget_generic_values(Palette *palette, const AttribMask &attributes);

// ---- Entries for further heads. Those that the palette holds stay as they are. ----

int pal_expands_to_other_heads(int id); // as "Expand Heads in Palettes" says for its type
// Heads of the types that it holds; with `all_heads`, or when the option says so, all others too.
int pal_fill_same_type(int id, const AttribMask &attributes, int all_heads);
void pal_fill_same_type_all(const AttribMask &attributes); // after heads were patched
int pal_expand_by_extra(Palette **slot);
int pal_expand_by_colour(Palette **slot);
int pal_spread_to_elements(int channel, Palette **slot); // from element 1 of the channel's head

// The heads in the programmer give their entries to all others of their type, also over what those hold.
int pal_merge_programmer(int id, const AttribMask &attributes);
