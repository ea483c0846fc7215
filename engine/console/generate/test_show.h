#pragma once
// Shows that the console makes by itself, to try fixture types out. Playbacks are those of page 1.

// A new show in place of the present one, with one head of the type in this file and cues for all its ranges.
// It is saved as "test_<manufacturer>_<name>_<mode>.shw".
bool test_show_generate(const char *path);

void dim_chase_generate(); // three FX over the automatic groups of all types, as named items of the host
