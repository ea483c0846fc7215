/*
 * Lists what lies above a stage item by climbing its parent links. Both lists share one climb and
 * differ in the step: to the parent, or to the parent if it carries its children, where the list
 * ends at the first that doesn't.
 */
#include "sceniva/scene/engine/carriers.h"

#include <algorithm>

#include "engine/show/items/items.h"

static const StageItem *parent_of(const StageItem &item)
{
    return item_find(uint32_t(item.parent_id));
}

const StageItem *vis_carrier_of(const StageItem &item)
{
    const StageItem *parent = parent_of(item);
    return parent && item_carries_children(parent) ? parent : nullptr;
}

static std::vector<uint32_t> climb(uint32_t id, const StageItem *(*above)(const StageItem &))
{
    std::vector<uint32_t> ids;
    const StageItem *item = item_find(id);
    // The count stops a ring further up that doesn't include the start.
    while (item && (item = above(*item)) && item->id != id && !std::ranges::count(ids, item->id))
        ids.push_back(item->id);
    // Back at the start, so id is in the ring. With 5 on 3, 3 on 8 and 8 on 5, item 5 keeps 3 and
    // drops 8, and item 3 gets an empty list.
    if (item && item->id == id)
        std::erase_if(ids, [id](uint32_t other) { return other > id; });
    return ids;
}

std::vector<uint32_t> vis_carriers_of(uint32_t id)
{
    return climb(id, vis_carrier_of);
}

std::vector<uint32_t> vis_parents_of(uint32_t id)
{
    return climb(id, parent_of);
}
