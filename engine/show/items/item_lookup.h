#pragma once
// The items of a head, for edits that ask for many heads in a row.

#include <cstdint>
#include <vector>

struct StageItem;

// While a HeadItemLookup exists, items_of_head uses a table instead of walking the list. Items may then only
// be appended, or changed by the calls under "Upkeep when the patch changes" and by items_remove_for_head.
class HeadItemLookup
{
public:
    HeadItemLookup();
    ~HeadItemLookup();
    HeadItemLookup(const HeadItemLookup &) = delete;
};

std::vector<StageItem *> items_of_head(uint32_t head_index);
StageItem *item_of_head(uint32_t head_index); // the head's first item, null = none

void item_lookup_moved(uint32_t old_index, uint32_t new_index);
void item_lookup_forget(); // call it after items were removed
