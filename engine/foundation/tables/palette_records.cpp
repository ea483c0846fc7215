// Palettes, groups and grids.
#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/show_tables.h"
#include "engine/palettes/grids/grids.h"
#include "engine/palettes/groups/groups.h"
#include "engine/palettes/palettes.h"

Palette *alloc_palette(uint32_t count)
{
    auto *palette = new_record<Palette>("pf", array_bytes<ChannelEntry>(count));
    if (!palette)
        return nullptr;
    palette->count = count;
    // The block has no spare entries, so capacity equals count. More entries need a new block.
    palette->capacity = count;
    palette->entries = BlockArrays(palette).take<ChannelEntry>(count);
    palette->change_count = 1;
    return palette;
}

void free_palette(Palette *palette)
{
    if (!palette)
        return;
    // The current order must not go on naming a palette that is gone. The match is by id alone and
    // has to be made while the record can still be read.
    if (palette->id == pal_order_current)
        pal_order_current = PALETTE_NO_ORDER;
    // The extra part is a block of its own and stays null until somebody attaches one.
    free_palette_extra(palette->extra);
    free(palette);
}

PaletteExtra *alloc_palette_extra()
{
    return new_record<PaletteExtra>("pf");
}

void free_palette_extra(PaletteExtra *extra)
{
    free(extra);
}

Group *alloc_group(int id, uint32_t head_count)
{
    auto *group = new_record<Group>("group", array_bytes<uint32_t>(head_count));
    if (!group)
        return nullptr;
    group->id = uint16_t(id);
    group->head_count = head_count;
    group->heads = BlockArrays(group).take<uint32_t>(head_count);
    group->change_count = 1;
    return group;
}

void free_group(Group *group)
{
    if (!group)
        return;
    // These three lists are separate blocks owned by the group. The heads are not freed here: they
    // lie inside the group's block, and a pointer into the middle of a block must not reach free.
    free(group->element_selection);
    free(group->elements);
    free(group->sub_groups);
    free(group);
}

uint32_t *alloc_sub_group(uint32_t count)
{
    // A bare array without a record: whoever asks for it has to keep the count.
    return new_array<uint32_t>(count, "sub group");
}

uint32_t *alloc_head_elements(uint32_t count)
{
    return new_array<uint32_t>(count, "head element");
}

Grid *alloc_grid(int id, uint32_t width, uint32_t height, uint32_t rows)
{
    // Checked before the 32-bit product below: with both factors at most 65535, width x rows
    // cannot wrap.
    if (width > UINT16_MAX || height > UINT16_MAX || rows > UINT16_MAX)
        return nullptr;
    auto *grid = new_record<Grid>("grid");
    if (!grid)
        return nullptr;
    // Room is made for rows, not for height: width 10, height 4 and rows 6 give 60 cells and a
    // capacity of 6. The cells are a separate block, so they can be exchanged while the record
    // stays where it is.
    grid->cells = alloc_grid_cells(width * rows);
    if (!grid->cells) {
        free(grid);
        return nullptr;
    }
    grid->flags = GRID_NEW;
    grid->id = uint16_t(id);
    grid->width = uint16_t(width);
    grid->height = uint16_t(height);
    grid->capacity = uint16_t(rows);
    grid->change_count = 1;
    return grid;
}

void free_grid(Grid *grid)
{
    if (!grid)
        return;
    free_grid_cells(grid->cells);
    // A new grid has no positions; the pointer is null until they are attached, and freeing null
    // does nothing.
    free_grid_positions(grid->positions);
    free(grid);
}

GridCell *alloc_grid_cells(uint32_t count)
{
    return new_array<GridCell>(count, "grid");
}

void free_grid_cells(GridCell *cells)
{
    free(cells);
}

GridPos *alloc_grid_positions(uint32_t count)
{
    return new_array<GridPos>(count, "grid pos");
}

void free_grid_positions(GridPos *positions)
{
    free(positions);
}
