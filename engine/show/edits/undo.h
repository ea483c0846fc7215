#pragma once
// What edits need of undo. There are two kinds: a ring of snapshots for the programmer and the selection
// (undo/ring.h), and a journal of changed show objects (undo/journal.h, undo/actions.h).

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

// The undo and redo keys. The ring is used up before the journal. 1 when something was done, or passed on to
// the master.
enum UndoRequest { UNDO_REQUEST_UNDO, UNDO_REQUEST_REDO, UNDO_REQUEST_HISTORY };
int undo_all(int request);

// ---- The ring ----

// Call one of these functions before the programmer changes. 0 when nothing was kept.
int undo_push_programmer();
int undo_push_programmer_if_changed();

int undo_restore_last_selection(); // 0 = no selection was kept

void undo_reset();                                          // forgets all snapshots
void undo_forget_wave(const Wave *wave);                    // call it before the wave is freed
void undo_follow_move(int first, int new_first, int count); // channels have moved
void undo_forget_channels(int first, int count);            // the channels' heads are removed

// ---- The journal. The senders of engine/show/edits/sync.h write it. ----

extern FILE *undo_journal;         // null while none is kept
extern uint32_t undo_step_counter; // number of the last closed step, from 1
extern uint32_t undo_position;     // the step to which the show was undone; 0 = it wasn't

// These variables and last_action_text describe the step that is being made.
extern uint16_t undo_step_flags; // UndoStepFlag
extern uint32_t undo_step_kind;
extern uint32_t undo_step_number;

void undo_write_backups();   // starts a new journal; none is kept before the first call
void undo_restart_journal(); // starts a journal for another show, if this host keeps one

int undo_journal_prepare(); // call it before every write; 1 when it dropped undone steps
// Writes the record that says that an object was removed.
void undo_write_value_record(FILE *file, int kind, uint32_t id, uint32_t change_count);

int undo_close_step();
void undo_close_step_deferred(); // after a second without changes, so that a burst of them is one step
void undo_service();             // for a host that keeps a journal: on each tick
// Closes a step that a slave has made. 0 when it wasn't written.
int undo_close_step_with(int flags, uint32_t kind, uint32_t number, const char *text, uint32_t address);

void undo_note_lamp(uint32_t channel); // call it before the lamp's record is written into the journal

// The journal's files, and the show as it was before the first undo.
constexpr char SHOW_BEFORE_UNDO[] = "preundo.shw";
QByteArray undo_file_path(const char *name);
