#pragma once
// Undo, as those see it who edit. There are two kinds: a ring of snapshots for the programmer and the
// selection (undo/ring.h), and a journal of changed show objects (undo/journal.h, undo/actions.h).

#include <cstdint>
#include <cstdio>

class QByteArray;
struct Wave;

// The bits of the option "Undo mode".
enum UndoMode : uint16_t {
    UNDO_MODE_PROGRAMMER = 0x1, // any other bit means this too
    UNDO_MODE_ACTIONS = 0x2,
    UNDO_MODE_ACTIONS_NEED_CTRL = 0x4,
};

// The keys. The ring is used up before the journal. 1 when something was done, or passed on to the master.
enum UndoRequest { UNDO_REQUEST_UNDO, UNDO_REQUEST_REDO, UNDO_REQUEST_HISTORY };
int undo_all(int request);

// ---- The ring ----

// Call one of them before the programmer changes. 0 when nothing was kept.
int undo_push_programmer();
int undo_push_programmer_if_changed();

int undo_restore_last_selection(); // 0 = there is none

void undo_reset();                                          // forgets all snapshots
void undo_forget_wave(const Wave *wave);                    // before it is freed
void undo_follow_move(int first, int new_first, int count); // of channels
void undo_forget_channels(int first, int count);            // their heads go

// ---- The journal. The senders of engine/show/edits/sync.h write it. ----

extern FILE *undo_journal;         // null while none is kept
extern uint32_t undo_step_counter; // number of the last closed step, from 1
extern uint32_t undo_position;     // the step to which the show was undone; 0 = it wasn't

// With last_action_text they describe the step that is being made.
extern uint16_t undo_step_flags; // UndoStepFlag
extern uint32_t undo_step_kind;
extern uint32_t undo_step_number;

void undo_write_backups();   // starts it anew. None is kept before the first call.
void undo_restart_journal(); // for another show, when this host keeps one

int undo_journal_prepare(); // before every write; 1 when that dropped steps that were undone
void undo_write_value_record(FILE *file, int kind, uint32_t id, uint32_t change_count); // a removal

int undo_close_step();
void undo_close_step_deferred(); // after a second without changes, so that a burst of them is one step
void undo_service();             // for a host that keeps a journal: on each tick
// A slave's step. 0 when it wasn't written.
int undo_close_step_with(int flags, uint32_t kind, uint32_t number, const char *text, uint32_t address);

void undo_note_lamp(uint32_t channel); // before its record is written into the journal

// The journal's files, and the show as it was before the first undo.
constexpr char SHOW_BEFORE_UNDO[] = "preundo.shw";
QByteArray undo_file_path(const char *name);
