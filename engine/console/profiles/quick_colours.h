#pragma once
// The colour and palette keys of the simplified consoles. All work on the selected heads.

#include <vector>

struct Palette;

void quick_default_colour();
void quick_colour_complement();     // or, where colours are picked, the first head's colour for all
Palette *quick_colour_to_palette(); // puts the emitters into colour palette 0, and returns that if it exists
void quick_palette_apply(int id);   // palette 0 of a type locates its attributes

// A control of the front end, with those that are linked to it.
struct ColourParameter {
    int kind; // ColourSetupKind
    int attribute;
    std::vector<const ColourParameter *> linked;
};
// 1 when the parameter's emitter is on by default.
int selection_has_colour_default(const ColourParameter &parameter);
