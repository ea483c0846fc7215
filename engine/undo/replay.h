#pragma once
// Puts objects back as the undo files have them.

#include <cstdio>
#include <span>

#include "engine/undo/positions.h"

// Every object that one of the entries names becomes what the tables say. Followers are told; the journal
// isn't.
void undo_restore_objects(std::span<const UndoIndexEntry> entries, const UndoPositionTables &positions,
                          FILE *base_copy);
