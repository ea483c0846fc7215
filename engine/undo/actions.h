#pragma once
// Going back and forth in the undo journal. The first undo keeps the show as "preundo.shw"; the next edit
// drops the steps that are undone then. All give 0 without a journal, and leave the show alone when they
// fail.

#include <QByteArray>
#include <cstdint>

// Both pass over steps that changed nothing.
int undo_action();
int undo_redo_action();

int undo_show_history();         // fills the host's list
int undo_to_step(uint32_t step); // what the user chose from it

// For a step without a description: "Rec PB3".
QByteArray undo_default_step_text(int flags, int kind, uint32_t number);
