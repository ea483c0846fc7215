#pragma once

// Whether a file is of a kind: "aud", "vid", "media", "tex", "csvtxt", "imp", "mod", "gdtf", or any part of
// its extension. An empty kind takes every file.
int file_type_matches(const char *path, const char *kind);
int is_image_file(const char *path);
