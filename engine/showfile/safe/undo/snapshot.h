#pragma once
// Between the programmer and a snapshot of it. The patch may have changed since one was taken.

struct UndoRecord;

void undo_capture(UndoRecord &snapshot);
void undo_restore_snapshot(UndoRecord &snapshot); // into an empty programmer
// The selection alone. False, and no change, when one of its channels is no longer patched.
bool undo_restore_selection(const UndoRecord &snapshot);
