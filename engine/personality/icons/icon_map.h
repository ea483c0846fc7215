// Icons for what has a name but no picture: ranges and palettes of fixture types, and palettes of the show.
// The show's "autoiconmap.csv" gives words that stand for icons of another name.
#pragma once

#include <cstdint>

struct Personality;
struct PersonRange;

// These functions need the word list: without it they give 0 and change nothing. Ranges and palettes that
// have an icon keep it. With the key for replacing icons held, a single fixture type and the show's palettes
// get new ones.
int icons_auto_for_personality(Personality *personality);
int icons_auto_for_all();
// Gives 1 when the range has an icon.
int icon_auto_for_range(Personality *personality, PersonRange *range, bool load_map_first);

// An icon of at least that id, 0 when none has such a name.
uint32_t icon_find_by_name(const char *name, uint32_t lowest, bool use_map, bool exact_only);

int icons_auto_map(); // prepares the search and reads the word list
int icon_map_load(const char *path);
void icon_map_clear();
