/*
 * Keeps the linked list of stage items and a table that finds them by id. New records enter
 * through append; item_delete and items_remove_if unlink an item, take it out of the table and
 * free it. The chain from stage_items, last_item and items_by_id must agree after every change,
 * and highest_id must not be lower than any listed id. Some calls report to the room and the
 * autosave through items_note_change, others leave that to their caller.
 */
#include "engine/show/items/items.h"

#include "engine/foundation/host/variants.h"
#include "engine/foundation/tables/block.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/item_list.h"

#include <algorithm>
#include <strings.h>
#include <unordered_map>
#include <utility>
#include <vector>

StageItem *stage_items;
uint32_t placement_anchor;

static StageItem *last_item;
static uint32_t highest_id;    // the highest id since the list was last empty
static uint32_t last_given_id; // the search for a free id goes on here
static uint32_t chosen_id;

// Every listed item: an edit of many items looks each of them up. A damaged show may hold an id twice.
static std::unordered_multimap<uint32_t, StageItem *> items_by_id;

void items_note_change()
{
    engine_refresh_flags |= REFRESH_ITEMS;
    show_mark_changed();
}

// ---- Ids ----

static uint32_t free_id_from(uint32_t first, const std::vector<bool> &taken)
{
    for (uint32_t id = first; id <= ITEM_MAX_ID; ++id)
        if (!taken[id])
            return id;
    return 0;
}

void item_choose_next_id(uint32_t id)
{
    chosen_id = id;
}

uint32_t item_next_free_id()
{
    // One less than the chosen id, because the search begins one past last_given_id. A chosen id
    // also counts for an empty list, where numbering otherwise starts again at 1.
    if (chosen_id)
        last_given_id = std::exchange(chosen_id, 0) - 1;
    else if (!stage_items)
        return last_given_id = 1;

    uint32_t id = last_given_id + 1;
    // An id above highest_id can't be in the list and needs no scan. With last_given_id 7 and
    // highest_id 12, 8 may be taken; if 8 and 9 are, 10 is given. Past the top the search goes
    // round to 1, and 0 means that no id is left.
    if (id > ITEM_MAX_ID || id <= highest_id) {
        std::vector<bool> taken(ITEM_MAX_ID + 1);
        for (const StageItem *item = stage_items; item; item = item->next)
            if (item->id <= ITEM_MAX_ID)
                taken[item->id] = true;
        id = free_id_from(id, taken);
        if (!id)
            id = free_id_from(1, taken);
    }
    if (id)
        last_given_id = id;
    return id;
}

// ---- The list ----

static void append(StageItem *item)
{
    item->next = nullptr;
    // Filed under its present id, so the id must be set before this and stay the same while the
    // item is listed; forget_and_free looks for the entry under it.
    items_by_id.emplace(item->id, item);
    highest_id = std::max(highest_id, item->id);
    if (last_item) {
        last_item->next = item;
    } else {
        stage_items = item;
        // A new list can give old ids again, so an anchor kept from before might name a different
        // object.
        placement_anchor = 0;
    }
    last_item = item;
}

// The link that leads to an item: of the one before it, or the list's own. Null when the item isn't listed.
static StageItem **link_to(const StageItem *item, StageItem **before)
{
    *before = nullptr;
    for (StageItem **link = &stage_items; *link; link = &(*link)->next) {
        if (*link == item)
            return link;
        *before = *link;
    }
    return nullptr;
}

static void forget_and_free(StageItem *item)
{
    // Matched by pointer, because erasing by id would also drop another item with the same id. The
    // item must be unlinked already, since it is freed here.
    const auto [first, last] = items_by_id.equal_range(item->id);
    const auto own = std::find_if(first, last, [item](const auto &entry) { return entry.second == item; });
    if (own != last)
        items_by_id.erase(own);
    free_item(item);
}

static void set_last(StageItem *item)
{
    last_item = item;
    // Other removals leave highest_id too high, which costs item_next_free_id a scan but can't
    // make it give a taken id.
    if (!item)
        highest_id = 0;
}

StageItem *item_append(uint32_t id)
{
    StageItem *item = alloc_item();
    if (!item)
        return nullptr;
    item->id = id;
    item->style = 1;
    append(item);
    return item;
}

int item_relink(StageItem *item)
{
    if (!item)
        return 0;
    append(item);
    items_note_change();
    return 1;
}

StageItem *item_last()
{
    return last_item;
}

void item_delete(StageItem *item)
{
    if (!item)
        return;
    StageItem *before;
    StageItem **link = link_to(item, &before);
    if (link) {
        *link = item->next;
        if (last_item == item)
            set_last(before);
        forget_and_free(item);
        // A caller that empties the whole list refreshes the room once, at the end.
        if (!before)
            return;
    }
    items_note_change();
}

int items_remove_if(const std::function<bool(const StageItem *)> &unwanted,
                    void (*before_removal)(StageItem *))
{
    int removed = 0;
    StageItem *last = nullptr;
    // After a removal `link` stays where it is, as it already leads to the next item. `last`
    // follows the items that stay.
    for (StageItem **link = &stage_items; *link;) {
        StageItem *item = *link;
        if (!unwanted(item)) {
            last = item;
            link = &item->next;
            continue;
        }
        // Called while the item is still linked and whole. It must not change the list, because
        // `link` points into it.
        if (before_removal)
            before_removal(item);
        *link = item->next;
        forget_and_free(item);
        ++removed;
    }
    set_last(last);
    return removed;
}

void items_set_order(const std::vector<StageItem *> &items)
{
    // items_by_id isn't touched. An item missing from `items` would leave the chain, yet the table
    // would still hold it.
    StageItem **link = &stage_items;
    for (StageItem *item : items) {
        *link = item;
        link = &item->next;
    }
    *link = nullptr;
    set_last(items.empty() ? nullptr : items.back());
}

StageItem *item_duplicate(const StageItem *item)
{
    if (!item)
        return nullptr;
    const uint32_t id = item_next_free_id();
    StageItem *copy = id ? alloc_item() : nullptr;
    if (!copy)
        return nullptr;
    *copy = *item;
    // The plain copy shares the original's text, and free_item frees an item's text with it, so
    // the copy needs its own. The copied `next` is replaced when item_relink appends the record.
    copy->text = item->text ? alloc_text(item->text) : nullptr;
    copy->id = id;
    item_relink(copy);
    sync_item_changed(copy);
    return copy;
}

int item_move_before(StageItem *item, StageItem *other)
{
    StageItem *before;
    // `other` is checked before anything is unlinked, so that a failure leaves the list as it was.
    if (!item || !other || item == other || !link_to(other, &before))
        return 0;
    StageItem **link = link_to(item, &before);
    if (!link)
        return 0;
    *link = item->next;
    if (last_item == item)
        last_item = before;

    // Looked up only after the unlinking: if `item` stood right before `other`, the link to
    // `other` has just changed.
    link = link_to(other, &before);
    item->next = other;
    *link = item;
    items_note_change();
    return 1;
}

// ---- Questions ----

template <typename Test> static StageItem *first_item(Test test)
{
    StageItem *item = stage_items;
    while (item && !test(item))
        item = item->next;
    return item;
}

StageItem *item_find(uint32_t id)
{
    const auto [first, last] = items_by_id.equal_range(id);
    if (first == last)
        return nullptr;
    if (std::next(first) == last)
        return first->second;
    // For an id held twice the first item in the list wins; the table doesn't know the list's
    // order.
    return first_item([=](const StageItem *item) { return item->id == id; });
}

StageItem *item_find_for_head(uint32_t head_index)
{
    return first_item(
        [=](const StageItem *item) { return item->kind == ITEM_HEAD && item->head_index == head_index; });
}

StageItem *item_find_for_head_number(uint32_t head_number)
{
    return first_item(
        [=](const StageItem *item) { return item->kind == ITEM_HEAD && item->head_number == head_number; });
}

StageItem *item_find_by_name(const char *name)
{
    if (!name || !*name)
        return nullptr;
    return first_item(
        [=](const StageItem *item) { return item->kind == ITEM_OBJECT && !strcasecmp(item->name, name); });
}

StageItem *item_find_by_type(int category, int code)
{
    return first_item([=](const StageItem *item) {
        return item->category == category && (code == -1 || item->code == uint32_t(code));
    });
}

StageItem *item_top_parent(StageItem *item)
{
    // Parents come from files and other consoles, so they may form a ring.
    for (int step = 0; item && item->parent_id && step < 10; ++step) {
        StageItem *parent = item_find(item->parent_id);
        // A parent that isn't listed ends the climb, and the item reached so far counts as the
        // top.
        if (!parent)
            break;
        item = parent;
    }
    return item;
}

const char *item_label(uint32_t id)
{
    if (!id)
        return "";
    for (const StageItem *item = stage_items; item; item = item->next) {
        if (item->id != id)
            continue;
        if (item->kind == ITEM_OBJECT)
            return item->name;
        if (item->kind != ITEM_HEAD)
            return "Non Obj";
        if (head_table && chan_valid(item->head_index))
            return head_table[item->head_index].name;
    }
    return "Invalid";
}

int item_next_number(int kind, int category)
{
    int number = 1;
    for (const StageItem *item = stage_items; item; item = item->next)
        number += item->kind == kind && item->category == category;
    return number;
}

ItemSize item_room_size()
{
    const StageItem *room = item_find_by_type(ITEM_ROOM, 0);
    return room ? ItemSize{room->width, room->height, room->length} : item_type_default_size(ITEM_ROOM, 0);
}

HeadRecord *item_head_first_record(const StageItem *item)
{
    if (!item || item->kind != ITEM_HEAD || !head_patched_record(item->head_index))
        return nullptr;
    // The item may stand at a later part of its head, so the first part is looked up separately
    // and can still give null.
    return head_patched_record(head_start_index(int(item->head_index)));
}

int item_flag0(const StageItem *item)
{
    return item && (item->flags & ITEM_FLAG_HIGHLIGHT) ? 1 : 0;
}

int item_flag0_by_id(uint32_t id)
{
    return item_flag0(item_find(id));
}

int item_set_mark(StageItem *item, int on)
{
    if (!item)
        return 0;
    const uint32_t flags = on ? item->flags | ITEM_FLAG_MARK : item->flags & ~uint32_t(ITEM_FLAG_MARK);
    // Marks aren't saved, so the room is refreshed but the show doesn't count as changed.
    if (flags != item->flags)
        engine_refresh_flags |= REFRESH_ITEMS;
    item->flags = flags;
    return 1;
}
