#pragma once
// Copies the programmer into a snapshot and back. The patch may have changed in between.

struct UndoRecord;
class LampsBack;

// Correct a snapshot after channels were moved or lost their head.
void undo_move_channels(UndoRecord &snapshot, int first, int new_first, int count);
void undo_drop_channels(UndoRecord &snapshot, int first, int count);
void undo_follow_lamps(UndoRecord &snapshot, const LampsBack &lamps);
// A group or palette has got the id `to`; 0 = it was deleted.
void undo_set_group(UndoRecord &snapshot, int from, int to);
void undo_give_to_lamps(UndoRecord &snapshot, int group); // lamps keep the values of a deleted group
void undo_set_palette(UndoRecord &snapshot, int from, int to);
// Lamps keep what groups took from the palette.
void undo_keep_values_of(UndoRecord &snapshot, int palette, const AttribMask &attributes);

void undo_capture(UndoRecord &snapshot);
void undo_restore_snapshot(UndoRecord &snapshot); // into an empty programmer
void undo_restore_lamps(UndoRecord &snapshot);    // like undo_restore_snapshot, without groups and settings
// Restores only the selection. False, and no change, when one of its channels is no longer patched.
bool undo_restore_selection(const UndoRecord &snapshot);
