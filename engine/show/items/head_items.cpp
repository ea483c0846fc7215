// Keeping the items of heads in step with the patch.

#include "engine/foundation/host/variants.h"
#include "engine/show/items/item_lookup.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/item_list.h"
#include "engine/show/heads/personality.h"

#include <algorithm>
#include <strings.h>
#include <utility>

// items_of_head returns a vector of its own, so `change` may give an item another head_index
// without upsetting the loop.
template <typename Change> static void change_items_of_head(uint32_t head_index, Change change)
{
    for (StageItem *item : items_of_head(head_index))
        change(item);
}

// Returns 1 even when the head had no item. While a morph is in progress it removes nothing and
// returns 0.
int items_remove_for_head(uint32_t head_index)
{
    if (morph_in_progress)
        return 0;
    items_remove_if(
        [=](const StageItem *item) { return item->kind == ITEM_HEAD && item->head_index == head_index; },
        [](StageItem *item) { sync_item_removed(item); });
    // The lookup table may still point to the items just freed, so it has to be emptied before the
    // next question.
    item_lookup_forget();
    items_note_change();
    return 1;
}

int items_set_head_index(uint32_t old_index, uint32_t new_index)
{
    change_items_of_head(old_index, [=](StageItem *item) {
        item->head_index = new_index;
        sync_item_changed(item);
    });
    // With a lookup in use, items_of_head has filed the whole list under the old channels by now,
    // so the complete entry can move. Without this call the table would go on listing the items
    // under old_index.
    item_lookup_moved(old_index, new_index);
    return 1;
}

int item_duplicate_for_head(uint32_t head_index, uint32_t new_head_index)
{
    StageItem *copy = item_duplicate(item_find_for_head(head_index));
    if (!copy)
        return 0;
    // item_duplicate has already listed and reported the copy, but with the old head's channel and
    // number; hence the second report below.
    copy->head_index = new_head_index;
    copy->x += 0.5f;
    if (head_table && chan_valid(new_head_index))
        copy->head_number = head_table[new_head_index].head_number;
    sync_item_changed(copy);
    return 1;
}

int items_refresh_personality(uint32_t head_index)
{
    const HeadRecord *head = head_patched_record(head_index);
    if (!head)
        return 0;
    change_items_of_head(head_index, [=](StageItem *item) {
        // The exchange stores the new id and hands back the old one, so only items whose
        // personality really differs are reported.
        if (std::exchange(item->personality_id, head->personality->id) != head->personality->id)
            sync_item_changed(item);
    });
    return 1;
}

int items_refresh_head_number(uint32_t head_index)
{
    const HeadRecord *head = head_patched_record(head_index);
    if (!head)
        return 0;
    change_items_of_head(head_index, [=](StageItem *item) {
        if (std::exchange(item->head_number, head->head_number) != head->head_number)
            sync_item_changed(item);
    });
    return 1;
}

// ---- Items for heads that have none ----

static void mark_heads_with_items()
{
    // All marks are cleared first: one left from an earlier pass would hide a head that has lost
    // its item since.
    for (int index = 1; index < channel_count; ++index)
        head_table[index].state &= ~uint32_t(STATE_MARK);
    for (const StageItem *item = stage_items; item; item = item->next)
        if (HeadRecord *head = item->kind == ITEM_HEAD ? head_patched_record(item->head_index) : nullptr) {
            head->state |= STATE_MARK;
            // The item of a head with elements may stand at its main part, behind its first one.
            if (HeadRecord *first = item_head_first_record(item))
                first->state |= STATE_MARK;
        }
}

// Valid only right after mark_heads_with_items. Records with another head_offset and the later
// parts of a multi-head are passed over, so that one head doesn't get several items.
static bool needs_item(const HeadRecord &head)
{
    const bool later_part = (head.chan_type & CHAN_MULTI_HEAD) && !(head.chan_type & CHAN_MULTI_FIRST);
    return head.personality && head.head_offset == 0 && !later_part && !(head.state & STATE_MARK);
}

int items_rebuild_for_heads()
{
    if (!head_table)
        return 0;
    if (items_remove_if([](const StageItem *item) {
            return item->kind == ITEM_HEAD && !head_patched_record(item->head_index);
        }))
        items_note_change();
    mark_heads_with_items();
    for (int index = 1; index < channel_count; ++index)
        if (needs_item(head_table[index]))
            item_add_for_head(uint32_t(index));
    return 1;
}

int items_add_for_selected_heads()
{
    if (!head_table)
        return 0;
    mark_heads_with_items();
    for (const HeadRecord *head = selected_heads; head; head = head->next_selected)
        if (needs_item(*head))
            item_add_for_head(head->index);
    return 1;
}

int item_of_selected_head(int n, StageItem **out)
{
    *out = nullptr;
    for (const HeadRecord *head = selected_heads; head; head = head->next_selected) {
        // `n` counts down only for heads that pass the first two tests. With n = 1 the first such
        // head turns it to 0 and is skipped; the second finds 0 and is taken.
        if (head->head_offset != 0 || (head->state & STATE_SUBSELECT_OUT) || n-- > 0)
            continue;
        *out = item_find_for_head(head->index);
        return 1;
    }
    return 0;
}

// ---- Sorting ----

// What an item is sorted by, read once, so that every comparison sees the same values.
struct ItemSortKey {
    StageItem *item;
    // Set only in the name order. In the others all keys share one text, so the numbers decide.
    const char *name;
    uint64_t first;
    uint64_t second;
    uint64_t third;
};

static ItemSortKey sort_key(StageItem *item)
{
    const HeadRecord *head =
        head_table && chan_valid(item->head_index) ? &head_table[item->head_index] : nullptr;
    ItemSortKey key = {item, "", 0, 0, 0};
    switch (head_sort_order) {
    case HEAD_SORT_NAME:
        if (head)
            key.name = head->name;
        break;
    case HEAD_SORT_DMX:
        key.first = item->head_index;
        break;
    case HEAD_SORT_GEL:
        key.first = item->head_word;
        break;
    case HEAD_SORT_PERSONALITY:
        key.first = head && head->personality ? head->personality->id : 0;
        break;
    case HEAD_SORT_UNPATCHED_FIRST:
        // An item without a head record sorts with the patched heads, by the number stored in the
        // item itself.
        key.first = head && (head->chan_type & CHAN_UNPATCHED) ? 0 : 1;
        key.second = head ? head->head_number : item->head_number;
        key.third = item->head_index;
        break;
    case HEAD_SORT_COLOUR: // the highest first, as in the order of the heads
        // Subtracting turns the order round: colour 5 gives 4294967290 and colour 9 gives
        // 4294967286, so 9 comes first. Without a record the colour counts as 0, which puts the
        // item among the last.
        key.first = UINT32_MAX - uint64_t(head ? head->colour : 0);
        break;
    default:
        key.first = item->head_number;
        key.second = item->head_index;
        break;
    }
    return key;
}

static bool sorts_before(const ItemSortKey &a, const ItemSortKey &b)
{
    if (const int names = strcasecmp(a.name, b.name))
        return names < 0;
    if (a.first != b.first)
        return a.first < b.first;
    return a.second != b.second ? a.second < b.second : a.third < b.third;
}

int items_sort_heads()
{
    std::vector<ItemSortKey> heads;
    std::vector<StageItem *> others;
    for (StageItem *item = stage_items; item; item = item->next) {
        if (item->kind == ITEM_HEAD)
            heads.push_back(sort_key(item));
        else
            others.push_back(item);
    }
    if (heads.empty())
        return 0;
    // Stable, so heads with equal keys keep their order in the list. For an order past
    // HEAD_SORT_COLOUR nothing is compared, but the heads still move in front of the other items.
    if (head_sort_order <= HEAD_SORT_COLOUR)
        std::stable_sort(heads.begin(), heads.end(), sorts_before);

    std::vector<StageItem *> items;
    for (const ItemSortKey &key : heads)
        items.push_back(key.item);
    // The rest follows in its old order. items_set_order needs the whole list, so items of unknown
    // kinds must be passed on too.
    items.insert(items.end(), others.begin(), others.end());
    items_set_order(items);
    return 1;
}
