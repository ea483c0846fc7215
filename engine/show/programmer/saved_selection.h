#pragma once
// What sel_save keeps and sel_restore brings back.

#include <cstdint>

#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/selection.h"

struct SaveSelect {
    uint32_t *heads; // head_table indexes in selection order
    uint32_t head_count;
    uint32_t selection_order[SELECTION_ELEMENTS];
    uint16_t selection_order_on;
    uint16_t element_subselect_on;
    SubSelection sub_selection;
    uint16_t highlight_state;
    uint16_t fan[6];                     // the fan settings in the order of selection.h
    uint16_t group_order[GROUP_MAX + 1]; // 0 = not selected
    uint16_t first_selected_group;
};

SaveSelect *alloc_save_select(); // with room for every channel slot of the engine's size
