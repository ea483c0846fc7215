// The numbers of user snapshots that the show uses.

#include "engine/personality/icons/icons.h"

#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"

#include <QFile>
#include <algorithm>

// True marks a slot whose id is taken: icon_alloc_user_id sets it for one slot,
// icon_user_ids_rebuild works out the whole array anew.
static bool user_icon_slots[ICON_USER_SLOTS];

void icon_user_ids_clear()
{
    std::fill(std::begin(user_icon_slots), std::end(user_icon_slots), false);
}

// Gives 0 when every slot is taken. The slot is marked at once, so a second call gives another id
// even before a record stores the first.
uint32_t icon_alloc_user_id()
{
    // The shows of a folder share their pictures. Another show's picture is replaced only when each slot has
    // one.
    const auto is_free = [](const bool &taken) {
        // The flag must come in by reference: its address minus the start of the array is the slot
        // number, which a copy would lose.
        const auto slot = uint32_t(&taken - user_icon_slots);
        return !taken && !QFile::exists(icon_file_name(icon_id_of(ICON_USER_SNAPSHOTS, slot)));
    };
    bool *free_slot = std::find_if(std::begin(user_icon_slots), std::end(user_icon_slots), is_free);
    if (free_slot == std::end(user_icon_slots))
        free_slot = std::find(std::begin(user_icon_slots), std::end(user_icon_slots), false);
    if (free_slot == std::end(user_icon_slots))
        return 0;
    *free_slot = true;
    return icon_id_of(ICON_USER_SNAPSHOTS, uint32_t(free_slot - user_icon_slots));
}

bool icon_user_id_in_use(uint32_t id)
{
    // Unsigned subtraction turns an id below the first user id into a huge number, so the one
    // comparison with ICON_USER_SLOTS rejects ids on both sides.
    const uint32_t slot = id - icon_id_of(ICON_USER_SNAPSHOTS, 0);
    return slot < ICON_USER_SLOTS && user_icon_slots[slot];
}

static void mark_used(uint32_t icon)
{
    // Icons of another kind can share the same low 24 bits, so the kind is tested before the slot
    // is marked.
    const uint32_t slot = icon & 0xffffff;
    if (icon_kind(icon) == ICON_USER_SNAPSHOTS && slot < ICON_USER_SLOTS)
        user_icon_slots[slot] = true;
}

template <typename Table> static void mark_table(const Table &table)
{
    for (const auto *record : table)
        if (record)
            mark_used(record->icon);
}

// An id that was allocated but is not yet stored in one of these tables becomes free again here.
void icon_user_ids_rebuild()
{
    icon_user_ids_clear();
    mark_table(stack_table);
    mark_table(cue_table);
    mark_table(fx_table);
    for (const auto &palettes : palette_tables)
        mark_table(palettes);
    mark_table(group_table);
    for (const Wave *wave = wave_list; wave; wave = wave->next)
        mark_used(wave->icon);
    for (const Grid *grid : grid_table)
        if (grid)
            mark_used(grid->stored_value);
    mark_table(key_macro_table);
}
