// Tells whether a personality of the show has drifted from its file. Each call lists the differences in
// "compare_person.txt" in the working folder, and returns 1 when there are none; 0 also without a file.
#pragma once

struct Personality;

int pers_compare(const Personality *personality, const char *path);
int pers_compare_file(const Personality *personality, const char *path); // takes null too
int pers_compare_library(const Personality *personality);                // with the library's file for it
