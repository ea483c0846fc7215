// A fixture with repeated cells can be described in two ways: as a multi-element personality (BEFORE, AFTER
// or REPEAT), or with every channel listed and carrying the number of its element (DUP). These turn one form
// into the other, in place. Each returns 1, or 0 with a reason, and then has changed nothing.
#pragma once

struct Personality;

// Patched heads are converted too, and keep their output and their programming.
int pers_multi_to_dup(Personality *personality, const char **reason = nullptr);

// Not while heads are patched. Beside channels of its own the fixture needs an element personality, which is
// made and saved with "-ex" behind the mode.
int pers_dup_to_multi(Personality *personality, const char **reason = nullptr);

// Rewrites every multi-element file of the heads folder in the DUP form, tries the way back in memory, and
// tells of both in "multiconv.csv" there.
void pers_convert_all_multi();
