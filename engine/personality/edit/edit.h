// Changing a personality in place: channels, ranges, palettes, macros, parts and elements, with every
// reference between them kept right. Each operation returns 1, or 0 (null) when it is refused, and then has
// changed nothing. Pointers into an array that an operation resizes are invalid afterwards.
#pragma once

struct PersonMacro;
struct Personality;
struct Preset;

// ---- Channels ------------------------------------------------------------------------------------------

int pers_set_channel_count(Personality *personality, int count);
int pers_remove_channel(Personality *personality, int channel);
int pers_delete_channel(Personality *personality, int channel); // refused while heads use the personality
int pers_open_channel(Personality *personality, int channel);
int pers_insert_channel(Personality *personality, int channel); // refused while heads use the personality
int pers_copy_channel(Personality *personality, int from, int to);
int pers_move_channel(Personality *personality, int from, int to);

// ---- Ranges --------------------------------------------------------------------------------------------

int pers_index_ranges(Personality *personality); // after any change to the order of channels or ranges
int pers_sort_ranges(Personality *personality);
int pers_delete_range(Personality *personality, int range);
int pers_insert_range(Personality *personality, int range);
int pers_copy_range(Personality *personality, int from, int to);

// ---- Palettes ------------------------------------------------------------------------------------------

Preset *pers_preset_at(const Personality *personality, int n);
Preset *pers_add_preset(Personality *personality, Preset *after, int entry_count);
Preset *pers_append_preset(Personality *personality, const Preset *source); // a copy
Preset *pers_new_preset(Personality *personality, int n);
Preset *pers_preset_resize(Personality *personality, Preset *preset, int entry_count);
Preset *pers_preset_set_size(Personality *personality, Preset *preset, int entry_count);
Preset *pers_replace_preset(Personality *personality, const Preset *source, Preset *listed);
int pers_delete_preset(Personality *personality, Preset *preset);
Preset *pers_gel_preset_find(const Personality *personality, int gel_code);

// ---- Macros --------------------------------------------------------------------------------------------

PersonMacro *pers_macro_at(const Personality *personality, int n);
PersonMacro *pers_add_macro(Personality *personality, PersonMacro *after, int step_count, int channel_count);
int pers_delete_macro(Personality *personality, PersonMacro *macro);
PersonMacro *pers_replace_macro(Personality *personality, const PersonMacro *source, PersonMacro *listed);
PersonMacro *pers_macro_set_channels(Personality *personality, PersonMacro *macro, int channel_count);
PersonMacro *pers_macro_set_steps(Personality *personality, PersonMacro *macro, int step_count);

// ---- Parts of a composite fixture, elements, the whole -------------------------------------------------

int pers_delete_multi_patch(Personality *personality, int part);
int pers_insert_multi_patch(Personality *personality, int part);
int pers_copy_multi_patch(Personality *personality, int from, int to);
int pers_set_element_records(Personality *personality, int count);
int pers_copy_element_record(Personality *personality, int from, int to);
int pers_matrix_from_elements(Personality *personality);
Personality *pers_duplicate(const Personality *personality); // outside the list; free it with free_person
