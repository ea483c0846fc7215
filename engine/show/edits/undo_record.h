#pragma once
// One step of the programmer's undo: its values and the selection as they were.

#include <cstdint>

#include "engine/show/cues/cues.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/selection.h"

struct UndoEntry {
    UndoEntry *next_prog;
    UndoEntry *next_selected;
    uint32_t index; // into head_table
    uint32_t state;
    uint32_t sync_flags;
    uint16_t palette;
    uint16_t level;
    uint16_t fade_time;
    uint16_t delay_time;
};

struct UndoRecord {
    UndoEntry *entries; // by head_table index
    UndoEntry *first_prog;
    UndoEntry *first_selected;
    Scene scene; // only its times, FX and group values count
    uint32_t prog_channel_count;
    uint32_t prog_times_pending;
    uint16_t highlight_state;
    uint16_t first_selected_group;
    SubSelection sub_selection;
    uint16_t group_order[GROUP_MAX + 1]; // 0 = not selected
};

UndoRecord *alloc_undo(); // with an entry for each channel slot of the engine's size
void free_undo(UndoRecord *record);
