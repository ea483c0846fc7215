// What outlives a restart beside the show: which show to load and the console's set-up.
//
// Sceniva keeps a file of its own and falls back on the console's last one; Vendrel's own settings are in
// program_status.h.
#pragma once

#include <QByteArray>
#include <cstdint>
#include <cstdio>

// The status file of the program, in the data directory. The program may set another name.
extern const char *status_file_name;

// The network port that the user chose, by its name; empty = none. The port's address may have changed since.
struct ChosenPort {
    char name[16];
    uint32_t ip;
};
extern ChosenPort chosen_port;
// The port's record in the status files of all programs.
constexpr char CHOSEN_PORT_RECORD[] = "ep";
void chosen_port_write(FILE *file);
void chosen_port_read(FILE *file);

// Writes a status file: the program's own when `target` is null.
int status_write_file(const char *show_name, const char *target);
// The text that status_write_file writes, for a thread that may wait for the disk.
QByteArray status_text(const char *show_name);

// Reads the status file at the start. `show_name` (160 bytes) gets the show to load. When the file is
// damaged, the last good one is read, and without that the console's core parameters.
int status_read_file(char *show_name, const char *profile_path);
int status_read_setup(const char *path, char *show_name);
int status_read_light();

// The files of a console's own hardware. A PC has none, so failures are quiet.
extern const char *console_files_folder;
int calibration_write();
int calibration_read();
int coreparams_write();
int coreparams_read();
