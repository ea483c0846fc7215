#pragma once
// The last four states of the programmer. Undo and redo swap one of them with the present state.

#include <cstdint>

#include "engine/foundation/tables/attrib_mask.h"

struct UndoRecord;
class LampsBack;

constexpr int UNDO_RING_SIZE = 4;

extern UndoRecord *undo_ring[UNDO_RING_SIZE]; // made on first use
extern int undo_ring_write;                   // the slot that the next push fills, and the next to redo
extern int undo_ring_oldest;
extern int undo_ring_at_oldest;        // nothing is left to undo
extern uint8_t undo_master_holds_undo; // a slave passed an undo on, so the redo goes there too

constexpr int undo_slot_before(int slot)
{
    return (slot + UNDO_RING_SIZE - 1) % UNDO_RING_SIZE;
}

int undoProgrammer(int redo, int slot); // the slot must hold a snapshot; 0 without memory
void undo_ring_clear();

// Correct the snapshots after changes of lamps, groups and palettes; undo.h has the moves of channels. Groups
// and palettes are also corrected in the programmer's copy that waits while undo or a master brings records.
void undo_lamps_came_back(const LampsBack &lamps);
void undo_renumber_group(int from, int to);
void undo_keep_lamps(int group); // the group is deleted: its lamps keep its values
void undo_forget_group(int group);
void undo_renumber_palette(int from, int to);
// The palette loses these attributes: lamps keep the values.
void undo_leave_palette(int palette, const AttribMask &attributes);
void undo_forget_palette(int palette);
