#pragma once
// Palettes from the programmer, and cues from palettes.

#include "engine/show/palettes/palettes.h"

struct HeadRecord;

// Records, merges, updates or removes as record_mode says. With `all`, heads that aren't selected count too.
// What was done is left in load_progress_text.
int pal_record_entry(int id, const AttribMask &attributes, int all);

int prog_chan_recordable(const HeadRecord *record, int all);
int gcue_recordable(const GroupScene *element, int position, int all);

// The icons of new palettes, 0 = none.
uint32_t pal_colour_icon_of_programmer(const AttribMask &attributes);
uint32_t pal_gobo_image_of_programmer(const AttribMask &attributes);

// A cue in which the selected heads, or groups, refer to the palette. The cue's id has to be free.
int pal_make_cue(int id, int cue_id);

// ---- Back into the file of the first selected head's type, as a preset ----

int pal_save_to_head_file(int id);
int pal_save_picker_to_head_file(int gel_code); // the head's colour in the programmer
