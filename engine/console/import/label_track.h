#pragma once
// Timed labels of an audio or video timeline, from the text file of an editing program.

#include <cstdint>
#include <vector>

struct LabelEntry {
    int32_t start; // hundredths of a second
    char label[16];
    char text[160];
    int32_t number;
    int32_t end;
    uint32_t colour;
};

extern std::vector<LabelEntry> label_table;

// Reads a label track with tabs, a marker list whose header starts with "#", or a plain list.
int label_track_import(const char *path);
int label_track_free();
