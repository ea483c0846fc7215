#pragma once
// What the files of this folder share.

#include "engine/show/items/items.h"

#include <functional>
#include <vector>

// Tells the room and the autosave that items came, went or changed.
void items_note_change();

// Removes items in one pass over the list and returns how many. Tells nobody.
int items_remove_if(const std::function<bool(const StageItem *)> &unwanted,
                    void (*before_removal)(StageItem *) = nullptr);

// Links the list anew; `items` holds every item once.
void items_set_order(const std::vector<StageItem *> &items);
