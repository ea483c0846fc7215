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
// The colour that was given to the palette, or else the one of its heads. x and y are 0 without a colour.
XyYColour pal_colour(const Palette *palette);
// Drops the values that belong to no head for some attributes, after the palette's entries changed.
void pal_forget_generic_values(Palette *palette, const AttribMask &attributes);

// ---- What heads get that aren't in the palette. Entries for them and single look-ups agree. ----

constexpr float PALETTE_BRIGHTEST_MIX = 0.5f;
// Whether the palette has a value for the channel: of its own, of the same type, as a colour or by attribute.
bool pal_serves(const Palette *palette, const HeadRecord &channel);
// The attributes for which a palette has values, looking at every fixture type that is patched; and those
// that it has lost since it was `before`.
AttribMask pal_served_attributes(const Palette *palette);
AttribMask pal_attributes_lost(const Palette *before, const Palette *now);
// The value of a channel that isn't in the palette; -1 = none.
int pal_stand_in_level(const Palette *palette, const HeadRecord &channel);
int pal_colour_element(const HeadRecord &channel); // the element that the channel colours, -1 = none
// Whether a colour leaves a colour wheel alone. The place of a colour on one wheel says nothing about another
// wheel, and beside a colour mix the wheel would filter twice.
bool pal_wheel_stays(const HeadRecord &channel, bool has_colour);
// Whether the palette colours a head by its wheel alone. A colour mix beside the wheel would filter twice,
// too.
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
