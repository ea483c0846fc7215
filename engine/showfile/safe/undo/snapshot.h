#pragma once
// Between the programmer and a snapshot of it. The patch may have changed since one was taken.

struct UndoRecord;

// What it holds of channels that stand elsewhere now, or have lost their head.
void undo_move_channels(UndoRecord &snapshot, int first, int new_first, int count);
void undo_drop_channels(UndoRecord &snapshot, int first, int count);

void undo_capture(UndoRecord &snapshot);
void undo_restore_snapshot(UndoRecord &snapshot); // into an empty programmer
// The selection alone. False, and no change, when one of its channels is no longer patched.
bool undo_restore_selection(const UndoRecord &snapshot);
