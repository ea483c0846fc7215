// The 'S' record: one cue. The same body, without the letter, holds the contents of an FX and of the
// programmer.
//
// Heads and waves have to be there before a cue is read.
#pragma once

#include <cstdint>
#include <cstdio>

struct Scene;

// `waves` (WAVE_MAX + 1 entries) translates the wave ids of the file into those of the show; without it they
// are the same. With `replace` a cue of the same id makes room.
Scene *show_read_cue(FILE *file, int embedded, const uint16_t *waves, int replace);

// Writes a scene, in the reduced form when the show is saved in that form.
int show_write_scene(FILE *file, Scene *scene, int embedded);
constexpr int SCENE_INSIDE = 2; // as `embedded`: more fields of the same record follow
// Writes a cue, unless it is one that is never saved.
int show_write_cue(FILE *file, Scene *scene, int embedded);

// For saving in steps. Writes at most `count` cues from `first_id` on, and fewer when the clock moves on
// meanwhile, unless `count` is above CUE_MAX. Returns the id to go on with; CUE_MAX + 1 at the end.
int show_write_cues_from(FILE *file, int first_id, int count);
