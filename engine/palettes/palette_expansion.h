#pragma once
// A palette is recorded on a few heads and has to serve the whole rig.

#include "engine/colour/colour.h"
#include "engine/show/palettes/palettes.h"

// ---- Values that belong to no head: one for each attribute, and a colour as CIE x and y ----

int pal_build_extra(Palette *palette); // from its entries; 1 when it found any value
void pal_build_extra_all();
int pal_derive_xy(Palette *palette);  // needs the head controllers
int pal_drop_extra(Palette *palette); // 1 when it had such values
void pal_drop_extra_all();
XyYColour pal_colour(const Palette *palette); // given, or that of its heads. x and y are 0 without one
// Those of some attributes, after their entries changed.
void pal_forget_generic_values(Palette *palette, const AttribMask &attributes);

// ---- What heads get that aren't in the palette. Entries for them and single look-ups agree. ----

constexpr float PALETTE_BRIGHTEST_MIX = 0.5f;
// Whether it has a value for the channel: of its own, of the same type, as a colour or by attribute.
bool pal_serves(const Palette *palette, const HeadRecord &channel);
// What a palette gives heads of any type that is patched; and of that, what it lost since it was `before`.
AttribMask pal_served_attributes(const Palette *palette);
AttribMask pal_attributes_lost(const Palette *before, const Palette *now);
int pal_stand_in_level(const Palette *palette, const HeadRecord &channel); // without the first; -1 = none
int pal_colour_element(const HeadRecord &channel); // whose colour the channel makes, -1 = none
// The place of a colour on one wheel says nothing about another, and beside a mix it would filter twice.
bool pal_wheel_stays(const HeadRecord &channel, bool has_colour);
// So would a mix beside a wheel that the palette sets.
bool pal_colours_by_wheel(const Palette *palette, const HeadRecord &channel); // the head of the channel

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
