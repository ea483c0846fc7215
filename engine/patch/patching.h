#pragma once

#include "engine/show/heads/heads.h"

// Puts heads into the head table and takes them out again. After any change run
// rebuildDmxMap (or leave it to patch_rebuild_if_changed after an unpatch). On a
// console that follows another one's show, edits are sent to that console.

struct Scene;

// The kinds under which a console asks the one it follows to change the patch.
enum PatchCommandKind {
    PATCH_COMMAND_PATCH = 3,
    PATCH_COMMAND_UNPATCH = 6,
    PATCH_COMMAND_ADD_VDIM = 7,
    PATCH_COMMAND_REMOVE_VDIMS = 8,
    PATCH_COMMAND_INDEPENDENT = 10,
};

// ---- Placing ----

// 1 when the head fits at `start`. Heads without output are moved out of its way; anything else in the way
// gives 0 with a message and changes nothing.
int patch_check_fit(int start, Personality *personality);

// The two halves of it, for any run of slots. The first only looks; the second moves heads without output to
// places outside `first` to `last`.
int patch_slots_usable(int start, int count);
// The head that sends its output to a slot, also by a further address; null = none.
const HeadRecord *patch_slot_user(int index);
int patch_clear_slots(int start, int count, int first, int last);

// Both check the fit, then place a head of any kind. The first also tells the host and other programs.
int patch_place_head(int start, Personality *personality, int head_number);
int patch_place_head_checked(int start, int head_number, Personality *personality, int no_item);

// Fills the records of one personality; the caller has checked the place.
int patch_place_records(int start, int head_number, Personality *personality, const char *name);
int patch_place_records_checked(int start, int head_number, Personality *personality, const char *name);

// ---- Searching; 0 = nothing found ----

// Heads of a type may be bound to certain places inside a universe.
bool patch_start_allowed(const Personality &personality, int start);

int patch_find_space(int start, Personality *personality);
int patch_find_space_checked(int start, Personality *personality);
int patch_find_free_channels(int start, int count);
int patch_find_free_run(int count, int start);
int patch_next_head_number(int from);
int patch_find_external_head(const Personality *personality, int head_number, int external_id);

// ---- Removing ----

// Removes the head that holds the channel. Without `force` it refuses a head
// that is used in programming.
int patch_unpatch_head(int index, int force);
int patch_used_in_programming(int index);
int patch_remove_from_cues(int index);
int patch_remove_from_groups(int index);
int patch_remove_from_programming(int index);
int patch_remove_from_cues_and_palettes(int index);
int scene_remove_channel(int channel, Scene *scene);
void scene_compact(Scene *scene);

// Gives the head its DMX output back, or takes it.
int head_mark_moved(int index);
int head_mark_unpatched(int index);
void patch_mark_universe_unpatched(int universe); // from 0

// ---- Orders and maps ----

void patch_rebuild_if_changed(); // rebuildDmxMap, when a head was unpatched since the last one
int patch_flag_multi_heads();    // after a load
int checkPatch();                // 0 when a head is incomplete, with a message for each

// ---- Counts ----

int patch_last_channel(); // 1 when nothing is patched
int patch_count_universe(int universe);
int patch_count_bitmap_heads();
