#pragma once
// Copying, moving and thinning out palettes, and keeping them true when channels change.

#include "engine/show/palettes/palettes.h"

// ---- Whole palettes. Other consoles are told, and what refers to the palette follows. ----

int pal_copy(int source, int target); // into an empty slot of the same type
int pal_move(int from, int to);
int pal_remove_attrs(int id, const AttribMask &attributes); // deletes a palette that is left empty
int pal_clear_refs(int id);                                 // its entries no longer follow other palettes
void pal_clear_refs_all_of_type(int type);
int pal_unsoft(int id);

// Call this after an edit that took values out of a palette, with a copy of the palette from `before`, which
// is freed. Groups that refer to the palette hold no values of their own: they get those that the palette no
// longer gives their lamps.
void pal_leave_lost_values(Palette **slot, Palette *before);

int pal_replace_content(Palette **slot, const Palette *source); // its name and icon stay
int pal_fill_from_like(int id); // from a palette with the same name or icon, or with a part of its name
int pal_update_from_palette(int target, int source); // the entries of the selected heads

// ---- Channels, for the commands of the patch. The entries stay sorted, one for each channel. ----

int pal_remove_first_entry_of(int channel, Palette **slot);
int pal_copy_head_entry(int source_channel, int target_channel, Palette **slot);
int pal_rename_channel(int old_channel, int new_channel, Palette **slot);
int pal_move_channels(int first, int target_first, int count, Palette **slot);
void pal_move_channels_all(int first, int target_first, int count);
