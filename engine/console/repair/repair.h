// Guesses what the maker of a fixture file left out, and tidies what was written carelessly.
#pragma once

#include <cstdint>
#include <cstdio>

struct Personality;

// Gives ranges without a type the one that their name suggests, with a CSV line in the log for each. 1 when
// any changed.
int pers_fix_range_types(Personality *personality, FILE *log = nullptr);

// "Gobo>" becomes "Gobo CW", "Red/Blue" becomes "Red>Blue". The name has PERSON_NAME_SIZE. 1 when it changed,
// or should have but was too long.
int range_name_normalise(char *name, int attribute);
int range_name_replace(char *name, const char *pattern, const char *replacement); // the first; 0 without one

// The SHAPE that names and layout suggest, also the name of a head if `head` isn't 0. 0 for none.
uint32_t pers_fixture_kind(const Personality *personality, int head);
