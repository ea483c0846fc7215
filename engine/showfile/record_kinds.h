// Which reader takes which record of a show file.
#pragma once

#include <cstdio>

// Reads the record of this kind, whose token was just read. False when it was bad; records of other kinds are
// passed over. The version record and the console's set-up are the loader's own.
bool show_read_record(FILE *file, const char *kind);
