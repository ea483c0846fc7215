#pragma once
// Many edits of the patch in a row, with one rebuild.

#include "engine/show/cues/cue_entries.h"
#include "engine/show/items/item_lookup.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

// While a PatchBatch lives, patch_rebuild_soon waits for the end of the outermost one. Edits keep
// head_number_index and the links to virtual dimmers true meanwhile; the orders of channels and the entries
// of cues are out of date.
class PatchBatch
{
public:
    PatchBatch();
    ~PatchBatch();
    PatchBatch(const PatchBatch &) = delete;

private:
    ProgrammerEdit programmer;
    SelectionEdit selection;
    HeadItemLookup items;
    CueEntryBatch cue_entries;
};

bool patch_batch_open();
void patch_rebuild_soon(); // at once outside a batch

// Lets a head that was just placed be found by its number, with its virtual dimmers, before the rebuild.
// Further dimmers are searched behind these when patch_end_hint is set.
void patch_note_new_head(int start);

// The show's setting for what new heads get by themselves.
void patch_auto_palettes(int start);
bool patch_makes_groups();
