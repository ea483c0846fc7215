// The least of the show tables that isn't built yet.

#include "engine/foundation/tables/show_tables.h"
#include "engine/patch/items/items.h"

#include <cstdlib>
#include <cstring>

StageItem *alloc_item()
{
    auto *item = static_cast<StageItem *>(calloc(1, sizeof(StageItem)));
    if (item)
        item->change_count = 1;
    return item;
}

void free_item(StageItem *item)
{
    free(item->text);
    free(item);
}

char *alloc_text(const char *text)
{
    return strdup(text);
}

void free_text(char *text)
{
    free(text);
}
