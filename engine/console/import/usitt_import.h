#pragma once
// A show of another console in USITT ASCII. Its dimmers become heads, its cues one cue stack on the first
// playback, its groups groups, and its submasters stacks of one cue. "usitt.csv" in the working folder tells
// how each line was understood.

enum UsittFlag {
    USITT_PATCH_FIRST = 1, // a cue before the patch fails the import
    USITT_CUE_DATA = 2,    // without it only the patch is read
};

int usitt_import(const char *path, int flags);
// Reads the cues a second time when the import fails. They then find the heads that the first attempt has
// patched.
int usitt_import_file(const char *path, int flags);
