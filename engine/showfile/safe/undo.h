#pragma once
// The programmer's undo: snapshots of its values and the selection.

#include <cstdint>

extern uint32_t undo_step_counter; // number of the last step of the undo journal, from 1

// Call one of them before the programmer changes. 0 when nothing was kept.
int undo_push_programmer();
int undo_push_programmer_if_changed();

int undo_restore_last_selection(); // 0 = there is none

void undo_reset(); // forgets all snapshots
