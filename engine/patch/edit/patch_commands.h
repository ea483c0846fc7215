#pragma once
// Patching by command, and at the request of other programs. The commands that change heads which are patched
// already are in engine/console/commands.

extern char chosen_personality_file[160];
extern char last_unmatched_personality[160];

// These give the first channel of the last head, 0 when that wasn't placed. A head number of 0 is the next
// free one, and a step of 0 packs the heads. Start 0 with `find_space` leaves them without output. `extras`
// lists further addresses of a dimmer, as for patch_multi_address.

// From the command line: "12@2-1/20", "1>4@101", "6@+3-1*201". `universe` (from 1, 0 = none) is that of
// addresses that name none.
int patch_command(int default_start, int universe);
int autoPatchHeads(int count, int start, int step, int head_number, int find_space, const char *extras);
// These load the fixture type of a file first.
int patch_from_file(const char *stem, int count, int start, int step, int head_number, int find_space,
                    const char *extras);
int patch_by_name(const char *stem, int count, int universe, int channel, int head_number);

// Heads of an outside visualiser, by its own names for the fixture types.
int patch_wyg_head(int head_number, int channel, int personality_id, const char *name, int unit);
void patch_citp_head(int head_number, int channel, int personality_id, const char *manufacturer,
                     const char *name);
