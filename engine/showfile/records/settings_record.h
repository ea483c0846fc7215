// The 'Y' record, the show's settings, and the settings files that hold it with views and key macros.
#pragma once

#include <cstdio>

// With `keep` the panel's own levels stay. `value` and `no_images` are 0 but for the settings of a user.
int show_read_settings(FILE *file, int keep, int value, int no_images);
int show_write_settings(FILE *file);

int show_read_settings_file(const char *path);
int show_write_settings_file(const char *path);
