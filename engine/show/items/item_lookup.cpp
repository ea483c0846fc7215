/*
 * Finds the items of a head by walking the stage list or, while a HeadItemLookup exists, from a
 * table. Each question first files the items appended since the last one, then returns a copy of
 * the head's entry. The end of the outermost HeadItemLookup empties the table, which holds plain
 * pointers and owns nothing.
 */
#include "engine/show/items/item_lookup.h"

#include <unordered_map>

#include "engine/show/items/items.h"

static int lookup_depth;
static std::unordered_map<uint32_t, std::vector<StageItem *>> items_by_head;
static const StageItem *last_looked_at;

HeadItemLookup::HeadItemLookup()
{
    ++lookup_depth;
}

HeadItemLookup::~HeadItemLookup()
{
    if (--lookup_depth == 0)
        item_lookup_forget();
}

std::vector<StageItem *> items_of_head(uint32_t head_index)
{
    if (!lookup_depth) {
        std::vector<StageItem *> items;
        for (StageItem *item = stage_items; item; item = item->next)
            if (item->kind == ITEM_HEAD && item->head_index == head_index)
                items.push_back(item);
        return items;
    }
    for (StageItem *item = last_looked_at ? last_looked_at->next : stage_items; item; item = item->next) {
        if (item->kind == ITEM_HEAD)
            items_by_head[item->head_index].push_back(item);
        last_looked_at = item;
    }
    const auto found = items_by_head.find(head_index);
    return found == items_by_head.end() ? std::vector<StageItem *>() : found->second;
}

StageItem *item_of_head(uint32_t head_index)
{
    const auto items = items_of_head(head_index);
    return items.empty() ? nullptr : items[0];
}

void item_lookup_moved(uint32_t old_index, uint32_t new_index)
{
    // Items under the old channel join those already under the new one. Without a HeadItemLookup
    // the table is empty and nothing happens.
    if (const auto moved = items_by_head.extract(old_index)) {
        auto &items = items_by_head[new_index];
        items.insert(items.end(), moved.mapped().begin(), moved.mapped().end());
    }
}

void item_lookup_forget()
{
    items_by_head.clear();
    last_looked_at = nullptr;
}
