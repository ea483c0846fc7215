#pragma once
// Between the programmer and a snapshot of it. The patch may have changed since one was taken.

struct UndoRecord;
class LampsBack;

// What it holds of channels that stand elsewhere now, or have lost their head.
void undo_move_channels(UndoRecord &snapshot, int first, int new_first, int count);
void undo_drop_channels(UndoRecord &snapshot, int first, int count);
void undo_follow_lamps(UndoRecord &snapshot, const LampsBack &lamps);
// A group or palette has another id now, 0 = none.
void undo_set_group(UndoRecord &snapshot, int from, int to);
void undo_give_to_lamps(UndoRecord &snapshot, int group); // the group's values
void undo_set_palette(UndoRecord &snapshot, int from, int to);
void undo_keep_values_of(UndoRecord &snapshot, int palette, const AttribMask &attributes); // its groups

void undo_capture(UndoRecord &snapshot);
void undo_restore_snapshot(UndoRecord &snapshot); // into an empty programmer
void undo_restore_lamps(UndoRecord &snapshot);    // the same, without groups and settings
// The selection alone. False, and no change, when one of its channels is no longer patched.
bool undo_restore_selection(const UndoRecord &snapshot);
