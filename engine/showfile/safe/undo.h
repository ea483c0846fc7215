#pragma once
// The programmer's undo: snapshots of its values and the selection.

#include <cstdint>
#include <cstdio>

extern uint32_t undo_step_counter; // number of the last step of the undo journal, from 1
void undo_close_step();            // what was journalled so far is undone as one

// Call one of them before the programmer changes. 0 when nothing was kept.
int undo_push_programmer();
int undo_push_programmer_if_changed();

int undo_restore_last_selection(); // 0 = there is none

void undo_reset(); // forgets all snapshots
int undo_all(int redo);

// The journal of changed show objects. The senders of engine/comms/sync.h write it.
extern FILE *undo_journal;  // null while none is kept
int undo_journal_prepare(); // before every write
void undo_write_value_record(FILE *file, int kind, uint32_t id, uint32_t change_count); // a removal
void undo_close_step_deferred();
int undo_close_step_with(int flags, uint32_t kind, uint32_t number, const char *text, uint32_t address);
void undo_write_backups(); // starts it anew
