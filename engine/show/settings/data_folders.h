// Whether the data directory can be written.
#pragma once

// Makes the folders of the data directory and writes to each. 0 at the first that can't be used.
int make_data_folders();
int dir_probe_writable(const char *folder);
int file_probe_writable(const char *path);
