// The 'J' record: which cue stacks play, and files that hold nothing else.
#pragma once

#include <cstdint>
#include <cstdio>

int playback_status_write(FILE *file, const char *text, uint32_t word);
int playback_status_write_file(const char *path);

// Hands the playbacks of the file's records to the host, but for records older than `oldest` (seconds since
// 1970) and, when `wanted_word` isn't 0, those with another word.
int playback_status_read_file(const char *path, uint32_t oldest, uint32_t wanted_word, int host_argument);
