// The 'W' record, one wave, and the 'X' record, one stored FX; wave files and the FX library hold them too.
#pragma once

#include <cstdint>
#include <cstdio>

#include "engine/show/cues/fx.h"

struct Wave;

// Gives the wave that the record now stands for, which may have existed before. `stored_id`, which may be
// null, gets the id in the file. With `keep_ids` (shows, other consoles) the wave keeps this id, with
// `replace` it replaces the wave with the same id, or else with the same name. With `notify` other consoles
// are told.
Wave *show_read_wave(FILE *file, int keep_ids, uint16_t *stored_id, int replace, int notify);
// Reads a wave's settings, without its steps, into a wave outside the table.
int show_read_wave_settings(FILE *file, Wave *wave);
int show_write_wave(FILE *file, const Wave *wave);
// The wave's id in records. In the record of a cue, 0 means "no FX", so wave 0 is stored under an id that no
// other wave has.
uint16_t wave_stored_id(const Wave &wave);
int show_write_waves(FILE *file);

// `waves` as in show_read_cue.
int show_read_fx(FILE *file, const uint16_t *waves, int replace);
int show_write_fx(FILE *file, int id, int for_library);
int show_write_all_fx(FILE *file);

int show_write_wave_file(const char *path, const Wave *wave);
// What the wave in a file does, in at most 199 characters. Returns its flags, 0 when there is none.
int fx_file_summary(const char *path, char *summary, uint32_t *options, Wave *wave);
int fx_library_read(const char *path);
int fx_library_write(const char *path);
