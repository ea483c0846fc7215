#pragma once
// The undo journal's two files, in the folder "backuparchive".
//
// "undoshow.shw", the base copy, is the show as it was when the journal began. "undo.sbk" holds the record of
// every object that changed since, an 'x' record for every one that went, and a 'v' record behind each step.
// Writing is in show/edits/undo.h.

#include <QByteArray>
#include <cstdint>
#include <cstdio>

#include "engine/show/edits/undo.h"
#include "engine/undo/record_index.h"

enum UndoStepFlag : uint16_t {
    UNDO_STEP_RECORD = 0x1,
    UNDO_STEP_COPY = 0x2,
    UNDO_STEP_MOVE = 0x4,
    UNDO_STEP_SET = 0x20,
    UNDO_STEP_REMOVE = 0x40,
    UNDO_STEP_INCLUDE = 0x80,
    UNDO_STEP_NAMES_OBJECT = 0x8FF, // mask of the flags with which a step names an object
};

extern uint32_t undo_max_step;       // the highest step number that was written
extern uint64_t undo_close_deadline; // tick; 0 = none

extern UndoIndex undo_journal_index;
extern UndoIndex undo_base_index;

void undo_write_step_record(FILE *file, int flags, uint32_t kind, uint32_t number, const char *text,
                            uint32_t address);

// The lamp of a head's record in the journal: the record itself doesn't tell. See undo_note_lamp.
uint32_t undo_lamp_of_record(uint32_t position, uint32_t channel); // a place as in UndoPositionTables

void undo_finish_open_step(); // closes the open step, with objects that edits have only marked so far
bool undo_index_refresh();    // false when one of the files has no records, or isn't whole
bool undo_journal_is_whole(); // no write has failed, and nothing was cut off
FILE *undo_open_base_copy();  // null unless it is whole; the caller closes it
