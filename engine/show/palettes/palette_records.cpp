// The tables of palettes, and how their records are made and freed.
#include "engine/foundation/tables/block.h"
#include "engine/show/palettes/palettes.h"

// Holds the tables of palettes and makes and frees their records. A record and its entries share
// one block and are freed together, while the extra is a block of its own. Freeing doesn't touch
// the table, so the caller has to replace or clear the slot.
Palette *palette_tables[PALETTE_TYPES][PALETTE_SLOTS];
std::vector<uint32_t> palette_cue_refs[PALETTE_TYPES][PALETTE_SLOTS];

Palette *alloc_palette(uint32_t count)
{
    auto *palette = new_record<Palette>("pf", array_bytes<ChannelEntry>(count));
    if (!palette)
        return nullptr;
    palette->count = count;
    palette->capacity = count;
    palette->entries = BlockArrays(palette).take<ChannelEntry>(count);
    palette->change_count = 1;
    return palette;
}

void free_palette(Palette *palette)
{
    if (!palette)
        return;
    // Otherwise a later palette with the same id would be taken for the one whose positions the
    // heads still hold.
    if (palette->id == pal_order_current)
        pal_order_current = PALETTE_NO_ORDER;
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
