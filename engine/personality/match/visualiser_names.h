// Fixtures by the names that two outside visualisers give them: WYG by a short type name, Capture by its own
// manufacturer and fixture names. The matchers return 1 with a file stem in `out` (HEADMAP_STEM_SIZE), or 0.
// `channels` of 0 allows any count.
#pragma once

#include "engine/personality/match/fixture_match.h"

#include <vector>

int headmap_match_wyg(char *out, const char *name, int channels);
int headmap_match_or_generic(char *out, const char *manufacturer, const char *name, int channels);
int headmap_match_capture(char *out, const char *manufacturer, const char *name, const char *mode,
                          int channels);
int headidx_find_by_label(char *out, const char *label, int channels); // Capture's "name manufacturer"

// A row of "wygheads.csv".
struct WygHead {
    char manufacturer[50];
    char name[50];
    char wyg_name[16];
};
extern std::vector<WygHead> wygheads; // read when a match first needs it
int wygheads_load();                  // the number of rows
void wygheads_free();
int headidx_make_wygheads(); // from WYG's own list, "FixtureTypeNamesFull.txt"

// Match every line of "wygheads.csv" or "captureheads.csv", and write "wygreport.csv" or "capturereport.csv".
// 1 also without such a file.
int headidx_check_wyg();
int headidx_check_capture();
