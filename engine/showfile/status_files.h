// What outlives a restart beside the show: which show to load, the console's set-up, and what each of the
// programs keeps for itself.
#pragma once

#include <cstdint>

// The console's status file. Without a target it is status_file_name; the program can set another.
extern const char *status_file_name;
int status_write_file(const char *show_name, const char *target);

// For the start. `show_name` (160 bytes) gets the show to load. Falls back on the last status file that could
// be read, then on the console's core parameters.
int status_read_file(char *show_name, const char *profile_path);
int status_read_setup(const char *path, char *show_name);
void status_read_light();

// The console's own hardware files.
extern const char *console_files_folder; // "/etc/init.d"
int calibration_write();
int calibration_read();
int coreparams_write();
int coreparams_read();

// The media server's and the screen capture's files, by their names in the data directory.
int status_write_server_file(const char *file_name);
int status_write_capture_file(const char *file_name);
int status_read_capture_file(const char *file_name);
