#pragma once
// Patching by command, and at the request of other programs.

// Loads the fixture type of that file and patches `count` heads of it.
int patch_from_file(const char *stem, int count, int start, int step, int head_number, int find_space,
                    const char *extras);

// Heads of an outside visualiser, by its own names for the fixture types.
int patch_wyg_head(int head_number, int channel, int personality_id, const char *name, int unit);
void patch_citp_head(int head_number, int channel, int personality_id, const char *manufacturer,
                     const char *name);
void patch_mark_universe_unpatched(int universe); // from 0
