// A stage item that is made, edited or deleted here goes to the console that is followed, as its record.
#include "engine/comms/comms.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/tables/attrib_mask.h"
#include "engine/show/items/items.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/messages.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/remote_items.h"

int sync_item_changed(StageItem *item)
{
    if (!item || sync_applying)
        return item != nullptr;
    // The console raises the item's change count, too, so that the next edit fits even before its answer has
    // come.
    if (vis_console_synced() && sync_send_item_record(item, SYNC_TO_MASTER))
        change_raise(*item);
    sync_mark(SYNC_KIND_ITEM, item->id);
    return 1;
}

int sync_item_removed(StageItem *item)
{
    if (!item || sync_applying)
        return item != nullptr;
    if (vis_console_synced())
        comms_sync_send_remove_msg(SYNC_TO_MASTER, SYNC_KIND_ITEM, item->id, item->change_count, 0);
    sync_mark(SYNC_KIND_ITEM, item->id);
    return 1;
}

int item_move_from_remote(StageItem *item, int flags, float x, float y, float z)
{
    const int with_children = (flags & ITEM_MOVE_CHILDREN) != 0,
              second_flag = (flags & ITEM_MOVE_SECOND) != 0;
    return flags & ITEM_MOVE_TURN ? item_send_rotate(item, with_children, second_flag, x, y, z)
                                  : item_send_move(item, with_children, second_flag, x, y, z);
}
