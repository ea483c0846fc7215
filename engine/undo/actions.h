#pragma once
// Undo and redo of steps in the undo journal. The first undo keeps the show as "preundo.shw"; the next edit
// drops the undone steps. All functions give 0 without a journal, and leave the show alone when they fail.

#include <QByteArray>
#include <cstdint>

// Both functions pass over steps that changed nothing.
int undo_action();
int undo_redo_action();

int undo_show_history();         // fills the host's list
int undo_to_step(uint32_t step); // goes to the step that the user chose from the list

// The text for a step without a description: "Rec PB3".
QByteArray undo_default_step_text(int flags, int kind, uint32_t number);
