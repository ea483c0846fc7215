// Decides when a visualiser has to rebuild its room. Moved items need no rebuild.

#include "engine/show/edits/show_state.h"
#include "engine/show/items/items.h"

#include <cstring>

// Position and angles are left out on purpose of the rule above. A new field that shapes an object
// has to be added here, or changing it will not raise REFRESH_ITEMS.
static bool object_fields_differ(const StageItem &a, const StageItem &b)
{
    return a.code != b.code || a.length != b.length || a.width != b.width || a.height != b.height ||
           strcmp(a.name, b.name) || a.object_word != b.object_word || strcmp(a.file_name, b.file_name) ||
           a.param_1 != b.param_1 || a.param_2 != b.param_2 || a.param_3 != b.param_3;
}

static bool head_fields_differ(const StageItem &a, const StageItem &b)
{
    return a.head_index != b.head_index || a.head_number != b.head_number ||
           a.personality_id != b.personality_id || a.head_word != b.head_word || a.head_long != b.head_long;
}

void item_refresh_room(const StageItem &before, const StageItem &now)
{
    if (before.kind != now.kind || before.category != now.category || before.parent_id != now.parent_id ||
        before.head_flags != now.head_flags || before.word_3 != now.word_3 ||
        object_fields_differ(before, now) || head_fields_differ(before, now))
        engine_refresh_flags |= REFRESH_ITEMS;
}

void item_set_parent(StageItem *item, uint32_t parent_id)
{
    // The copy must be taken before the change, as item_refresh_room compares the two states. The
    // item must not be null; its place on the stage stays the same, and sync_item_changed is not
    // called here.
    const StageItem before = *item;
    item->parent_id = int32_t(parent_id);
    item_refresh_room(before, *item);
}
