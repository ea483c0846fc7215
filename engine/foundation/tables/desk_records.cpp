// What the console's desk keeps with a show: views, macros, execute grids, automations, texts and pictures.
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/bitmap.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/show_tables.h"
#include "engine/programmer/macros.h"
#include "engine/showfile/views.h"

char *alloc_text(const char *text)
{
    // A null text gives null, but an empty one gives a real block that holds its terminator.
    if (!text)
        return nullptr;
    const size_t size = strlen(text) + 1;
    auto *copy = new_array<char>(size, "text");
    if (copy)
        memcpy(copy, text, size);
    return copy;
}

void free_text(char *text)
{
    free(text);
}

Bitmap *alloc_bitmap(int id, uint32_t width, uint32_t height, uint32_t depth)
{
    // These bounds keep the size fields from being cut to 16 bits, and the product of the three
    // from overflowing 64 bits.
    if (width > UINT16_MAX || height > UINT16_MAX || depth > UINT16_MAX)
        return nullptr;
    auto *bitmap = new_record<Bitmap>("bitmap");
    if (!bitmap)
        return nullptr;
    // Depth 0 takes the room of one layer, though the record keeps the 0: 64 x 32 at depth 0 gives
    // 2048 pixels.
    const uint64_t pixels = uint64_t(width) * height * (depth ? depth : 1);
    // The pixels are a block of their own, unlike the arrays of a view, so free_bitmap has two
    // blocks to free.
    bitmap->pixels = new_array<uint32_t>(pixels, "bitmap");
    if (!bitmap->pixels) {
        host_error_message("Out of memory for bitmap data size %i", int(pixels * sizeof(uint32_t)));
        free(bitmap);
        return nullptr;
    }
    bitmap->id = uint16_t(id);
    bitmap->width = uint16_t(width);
    bitmap->height = uint16_t(height);
    bitmap->depth = uint16_t(depth);
    return bitmap;
}

void free_bitmap(Bitmap *bitmap)
{
    if (!bitmap)
        return;
    free(bitmap->pixels);
    free(bitmap);
}

View *alloc_view(int id, uint32_t window_count, uint32_t item_count)
{
    // A larger count would be cut in its 16-bit field and no longer agree with the array behind
    // the record.
    if (window_count > UINT16_MAX || item_count > UINT16_MAX)
        return nullptr;
    // Each array is rounded up to 8 bytes by itself, as take does when it moves on. A new array
    // needs its share in this sum as well as a take below.
    auto *view =
        new_record<View>("view", array_bytes<ViewWindow>(window_count) + array_bytes<ViewItem>(item_count));
    if (!view)
        return nullptr;
    BlockArrays arrays(view);
    view->id = uint16_t(id);
    view->window_count = uint16_t(window_count);
    view->windows = arrays.take<ViewWindow>(window_count);
    view->item_count = uint16_t(item_count);
    view->items = arrays.take<ViewItem>(item_count);
    view->change_count = 1;
    return view;
}

void free_view(View *view)
{
    free(view);
}

KeyMacro *alloc_key_macro(uint32_t step_count)
{
    if (step_count > UINT16_MAX)
        return nullptr;
    auto *macro = new_record<KeyMacro>("key macro", array_bytes<KeyMacroStep>(step_count));
    if (!macro)
        return nullptr;
    macro->step_count = uint16_t(step_count);
    macro->steps = BlockArrays(macro).take<KeyMacroStep>(step_count);
    macro->change_count = 1;
    return macro;
}

void free_key_macro(KeyMacro *macro)
{
    free(macro);
}

ExecGrid *alloc_exec_grid(int id, uint32_t columns, uint32_t rows)
{
    if (columns > UINT16_MAX || rows > UINT16_MAX)
        return nullptr;
    const uint64_t items = uint64_t(columns) * rows;
    auto *grid = new_record<ExecGrid>("exec grid", array_bytes<ExecGridItem *>(items));
    if (!grid)
        return nullptr;
    grid->id = uint16_t(id);
    grid->value = 1;
    grid->size[0] = 1024;
    grid->size[1] = 768;
    grid->columns = uint16_t(columns);
    grid->rows = uint16_t(rows);
    // The slots start as null pointers. A grid that is only partly filled can therefore be freed,
    // because free_exec_grid_item accepts null.
    grid->items = BlockArrays(grid).take<ExecGridItem *>(items);
    grid->change_count = 1;
    return grid;
}

void free_exec_grid(ExecGrid *grid)
{
    if (!grid)
        return;
    // The grid owns its items, and the pointers to them lie in the grid's own block, so the items
    // must go first. An item that is also kept elsewhere must be taken out of its slot before
    // this.
    for (int i = 0; i < grid->columns * grid->rows; ++i)
        free_exec_grid_item(grid->items[i]);
    free(grid);
}

ExecGridItem *alloc_exec_grid_item(uint32_t type)
{
    auto *item = new_record<ExecGridItem>("exec grid");
    if (item)
        item->type = type;
    return item;
}

void free_exec_grid_item(ExecGridItem *item)
{
    if (!item)
        return;
    // The data is a separate block that belongs to the item; its only pointer here is lost once
    // the item is freed.
    free(item->data);
    free(item);
}

Automation *alloc_automation()
{
    // No kind is passed, since the failure is reported below with a message of its own.
    auto *automation = new_record<Automation>(nullptr);
    if (!automation) {
        host_error_message("Out of memory for automation");
        return nullptr;
    }
    automation->change_count = 1;
    return automation;
}

void free_automation(Automation *automation)
{
    if (!automation)
        return;
    // The text is a separate block that the automation owns. It must come from alloc_text or
    // another allocation that free can release; null is fine.
    free_text(automation->text);
    free(automation);
}
