// The tables of key macros and execute grids, and how their records are made and freed.
#include "engine/show/programmer/macros.h"

#include "engine/foundation/tables/block.h"

// Each table has one entry more than its maximum, so the maximum itself is a valid index. The
// functions below neither enter records here nor take them out.
KeyMacro *key_macro_table[KEY_MACRO_MAX + 1];
ExecGrid *exec_grid_table[EXEC_GRID_MAX + 1];
uint16_t macro_recording;

// The steps lie in the same block as the macro, behind it. The caller owns the result, which is
// null if the count doesn't fit into 16 bits or there is no memory.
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

// Frees the steps too, as they are part of the block.
void free_key_macro(KeyMacro *macro)
{
    free(macro);
}

ExecGrid *alloc_exec_grid(int id, uint32_t columns, uint32_t rows)
{
    if (columns > UINT16_MAX || rows > UINT16_MAX)
        return nullptr;
    // Multiplied in 64 bits, because two 16-bit sizes can exceed 32 bits with the room for
    // pointers added.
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
    grid->items = BlockArrays(grid).take<ExecGridItem *>(items);
    grid->change_count = 1;
    return grid;
}

void free_exec_grid(ExecGrid *grid)
{
    if (!grid)
        return;
    // The items are blocks of their own, and the array that points to them goes with the grid, so
    // they are freed first.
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
    // The item owns its data, which must come from malloc or its kin.
    free(item->data);
    free(item);
}
