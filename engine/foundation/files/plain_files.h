// The engine's plain file operations, on 8-bit paths.
#pragma once

#include <cstdint>
#include <cstdio>
#include <ctime>

int file_remove(const char *path);   // 0 when it is gone, as remove() has it
time_t file_mtime(const char *path); // 0 when there is no such file
int file_recreate_empty(const char *path);
void dir_remove_files(const char *folder);

int file_copy_stream(FILE *destination, FILE *source);
int file_append(const char *destination, const char *source);
int file_copy_progress(const char *destination, const char *source);

struct FileEntry {
    char path[160];
    uint32_t time;
};
// The oldest first, for qsort.
int compare_file_entries(const void *a, const void *b);
