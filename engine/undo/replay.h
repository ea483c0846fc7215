#pragma once
// Puts objects back as the undo files have them.

#include <cstdio>
#include <span>

#include "engine/undo/positions.h"

// Restores each object that the entries name to its state in the position tables. Slaves are told, and
// the journal gets no new step.
void undo_restore_objects(std::span<const UndoIndexEntry> entries, const UndoPositionTables &positions,
                          FILE *base_copy);
