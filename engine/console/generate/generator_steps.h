#pragma once
// The steps that the generators are made of.

struct CueStack;
struct Personality;

// ---- FX of the show's wave files for the selected heads. A size of 0 keeps the wave's size and period. ----

int wave_file_load_a(const char *name, int size, int period);
// Runs the FX on `attribute` instead of the wave's first attribute.
int wave_file_load_b(const char *name, int attribute, int size, int period);
int wave_file_load_c(const char *name, int size, int period, int proportion, int parts, int segments,
                     int spread);

// ---- Cues of head 1, added to a playback. With `clear` each starts from an empty programmer. ----

int pers_range_cues(const Personality *personality, int attribute, int page, int playback,
                    int clear); // count
int pers_range_cues_checked(const Personality *personality, int attribute, int page, int playback, int clear);
int colour_palette_cues(int page, int playback, int clear);
int record_cue_on_playback(int id, const char *name, int page, int playback);

void test_select_head1();
void test_locate_head1(); // in an empty programmer, and without white and amber
int pers_has_macro(const Personality *personality, const char *name);
void store_named_item(int page, int slot, const char *name);
CueStack *playback_stack_on_page(int page, int playback); // null = none
void playback_last_step_wait(int page, int playback, float seconds);
void prog_set_fade_times(float seconds);
int group_all_patched();
