// A console owns its stage items: it moves them itself and tells the others. Sceniva asks the console
// instead.
#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync.h"
#include "engine/comms/sync/sending.h"
#include "engine/patch/items/placement.h"
#include "engine/showfile/records/item_record.h"

int sync_item_changed(StageItem *item)
{
    if (!item || sync_applying)
        return item != nullptr;
    const SyncCounter counter(&item->change_count, reinterpret_cast<uint32_t *>(&item->sync_state));
    sync_announce_change(
        counter, [item](FILE *file) { show_write_item(file, item); }, SYNC_KIND_ITEM, item->id);
    sync_journal_item(item);
    return 1;
}

int sync_item_removed(StageItem *item)
{
    return item ? sync_announce_removal(SYNC_KIND_ITEM, item->id, item->change_count) : 0;
}

int item_move_from_remote(StageItem *item, int flags, float x, float y, float z)
{
    const int with_children = (flags & ITEM_MOVE_CHILDREN) != 0;
    return flags & ITEM_MOVE_TURN ? item_rotate_group(item, with_children, x, y, z)
                                  : item_move_group(item, with_children, x, y, z);
}
