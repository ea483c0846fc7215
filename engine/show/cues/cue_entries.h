#pragma once
// Moves, copies and removes the entries of a channel in all cues. A cue's entries are one sorted array, so
// each single change shifts most of it. Changes can therefore wait, and be made together in one pass over the
// cues.

#include <cstdint>

struct Scene;

// While a CueEntryBatch exists, changes wait and the cues still name the old channels. Code that reads or
// writes entries of cues meanwhile calls cue_entries_apply first.
class CueEntryBatch
{
public:
    CueEntryBatch();
    ~CueEntryBatch();
    CueEntryBatch(const CueEntryBatch &) = delete;
};

// These functions return 1 when a cue has changed, so 0 while the changes wait.
int cue_entries_move(int first, int new_first, int count);  // the runs may overlap
int cue_entries_copy(int from, int to, const uint8_t *map); // through a table of 256, null = as they are
int cue_entries_remove(int first, int count);
int cue_entries_apply();

// Replaces a scene by a new record with room for more entries, which begins with the old ones. False without
// memory, and then nothing has changed.
bool scene_grow(Scene **slot, uint32_t channel_count,
                bool timed = false); // true: with room for times, even if the old record has none
