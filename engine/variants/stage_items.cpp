// A console owns its stage items: it moves them itself and tells the others. Sceniva asks the console
// instead.
#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/messages.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/show/items/placement.h"

int sync_item_changed(StageItem *item)
{
    if (item)
        sync_mark(SYNC_KIND_ITEM, item->id);
    return item != nullptr;
}

int sync_item_removed(StageItem *item)
{
    return sync_item_changed(item);
}

int item_move_from_remote(StageItem *item, int flags, float x, float y, float z)
{
    const int with_children = (flags & ITEM_MOVE_CHILDREN) != 0;
    return flags & ITEM_MOVE_TURN ? item_rotate_group(item, with_children, x, y, z)
                                  : item_move_group(item, with_children, x, y, z);
}
