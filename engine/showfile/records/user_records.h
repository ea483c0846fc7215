// The 'u' record, the users, and the 'y' records, the settings that each of them stored.
#pragma once

#include <cstdio>

int show_read_users(FILE *file, int mode);
int show_write_users(FILE *file);

int show_read_user_settings(FILE *file, int replace);
int show_write_user_settings(FILE *file, int user);
int show_write_all_user_settings(FILE *file);

int user_capture_settings(int user);
int user_apply_settings(int user, int keep, int value);
