// Reading a personality file record by record, for the sources of this folder.
#pragma once

#include <cstdio>

// Opens a file, wherever it is, and begins to read it. `expanded`: it is in the packed library.
FILE *open_personality_file(const char *path, bool *expanded);
void close_personality_file(FILE *file);

// Goes to the next 'P' record. False at the end of the file, or of the personality inside the packed library.
bool next_personality_record(FILE *file);
