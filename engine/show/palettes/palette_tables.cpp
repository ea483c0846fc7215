// Finding palettes, and their names.

#include "engine/show/palettes/palettes.h"

#include <cstdio>
#include <cstring>
#include <strings.h>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"

namespace
{

// The row of palette_tables, -1 for an id of no known type.
int table_row(int id)
{
    // An id without a type gives -1 by itself, as (0 >> 12) - 1. Type 0x5000 would give row 4,
    // which is behind the table and becomes -1 here.
    return pal_type_row(id) < PALETTE_TYPES ? pal_type_row(id) : -1;
}

int highest_index(Palette *const *table)
{
    // An empty table gives -1, so the caller's next index is 0.
    int index = PALETTE_SLOTS - 1;
    while (index >= 0 && !table[index])
        --index;
    return index;
}

int free_index(Palette *const *table)
{
    if (option_use_first_free) {
        for (int index = 0; index < PALETTE_SLOTS; ++index)
            if (!table[index])
                return index;
        return -1;
    }
    // Without the option, a new palette goes behind the highest one: with 0, 1 and 5 in use it
    // gets 6, not 2.
    int index = highest_index(table) + 1;
    if (index < PALETTE_SLOTS)
        return index;
    // Reached only when the last slot is taken. The index is then 1024, so it is lowered before
    // the first look. The highest gap is found, or -1 when the table is full.
    do
        --index;
    while (index >= 0 && table[index]);
    return index;
}

} // namespace

const AttribMask &pal_class_mask(int id)
{
    static constexpr AttribMask none = {};
    static constexpr AttribMask intensity = {{1u << ATTRIB_INTENSITY | 1u << ATTRIB_INTENSITY2, 0}};
    switch (id & PALETTE_TYPE_MASK) {
    case PALETTE_INTENSITY:
        return intensity;
    case PALETTE_POSITION:
        return attrib_mask_position;
    case PALETTE_COLOUR:
        return attrib_mask_colour;
    case PALETTE_BEAM:
        return attrib_mask_beam;
    }
    return none;
}

int pal_type_of_attribute(int attribute)
{
    // Beam is what remains: an attribute in none of these three masks gets that type without a
    // look at the beam mask.
    for (int type : {PALETTE_INTENSITY, PALETTE_POSITION, PALETTE_COLOUR})
        if (bit_test(uint16_t(attribute), pal_class_mask(type)))
            return type;
    return PALETTE_BEAM;
}

std::vector<Palette *> pal_all()
{
    // The pointers are copied, so the tables may change while a caller walks the list. A palette
    // that is freed meanwhile leaves a dangling pointer in it.
    std::vector<Palette *> all;
    for (auto &table : palette_tables)
        for (Palette *palette : table)
            if (palette)
                all.push_back(palette);
    return all;
}

Palette **pal_slot_by_id(int id)
{
    const int row = table_row(id);
    const int index = id & PALETTE_INDEX_MASK;
    // The index mask reaches up to 4095, but a table has 1024 slots. 0x3400 has index 1024 and so
    // gives null.
    return row >= 0 && index < PALETTE_SLOTS ? &palette_tables[row][index] : nullptr;
}

Palette *pal_by_id(int id)
{
    Palette **slot = pal_slot_by_id(id);
    return slot ? *slot : nullptr;
}

Palette **pal_free_slot(uint16_t *id)
{
    // Only the index bits of the id are replaced: 0xB000 with 11 as the free index becomes 0xB00B.
    // The slot isn't reserved, so the caller has to fill it before asking again.
    const int row = table_row(*id);
    const int index = row >= 0 ? free_index(palette_tables[row]) : -1;
    if (index < 0)
        return nullptr;
    *id = uint16_t((*id & ~PALETTE_INDEX_MASK) | index);
    return &palette_tables[row][index];
}

Palette **pal_find_by_name(const char *name, uint32_t icon, int type)
{
    const int row = table_row(type);
    if (row < 0 || !*name) // an empty name matches no palette
        return nullptr;
    // The loop variable refers to the table's own pointer, so the address that is returned is the
    // slot, which callers can give a new record.
    for (Palette *&palette : palette_tables[row])
        if (palette && !strcasecmp(palette->name, name) && (!icon || palette->icon == icon))
            return &palette;
    return nullptr;
}

// ---- Texts ----

const char *pal_name_ptr(int id)
{
    const Palette *palette = pal_by_id(id);
    return palette ? palette->name : nullptr;
}

void pal_name(char *buffer, int id)
{
    if (!buffer)
        return;
    const int row = table_row(id);
    const char *name = pal_name_ptr(id);
    // Palettes without a name are shown counted from 1, so 0x300B with index 11 becomes C12. An
    // unknown type has no letter and gives an empty text.
    if (row < 0)
        *buffer = 0;
    else if (name && *name)
        snprintf(buffer, PALETTE_NAME_SIZE, "%s", name);
    else
        snprintf(buffer, PALETTE_NAME_SIZE, "%c%i", PALETTE_LETTERS[row], (id & PALETTE_INDEX_MASK) + 1);
}

int pal_flags_text(char *buffer, const Palette *palette)
{
    *buffer = 0;
    if (!palette)
        return 0;
    char *end = buffer;
    // The row is turned back into a type for the mask: row 2 gives 3 << 12 = 0x3000, colour.
    for (int row = 0; row < PALETTE_TYPES; ++row)
        if (mask64_intersects(palette->attributes, pal_class_mask((row + 1) << 12)))
            *end++ = PALETTE_LETTERS[row];
    if (palette->flags & PALETTE_LINKED)
        *end++ = 'L';
    // Only the first form that applies is shown. The longest text is four letters, L, XY and S,
    // which makes 8 characters and fits the buffer.
    const char *form = palette->flags & PALETTE_XYZ             ? "X"
                       : palette->flags & PALETTE_VISUAL        ? "V"
                       : palette->flags & PALETTE_WAS_CONVERTED ? "T"
                       : palette->flags & PALETTE_XY            ? "XY"
                                                                : "";
    snprintf(end, PALETTE_NAME_SIZE - size_t(end - buffer), "%s%s", form,
             palette->flags & PALETTE_SOFT ? "S" : "");
    return 1;
}

void pal_format_xyz_metres(char *buffer, int value)
{
    // 32768 stands for zero and 256 steps make a metre: 33408 gives 640 / 256 = 2.50m, and 0 gives
    // -128.00m.
    snprintf(buffer, PALETTE_NAME_SIZE, "%.2fm", (value - 32768) / 256.0);
}

int pal_test_t_flag(int id)
{
    const Palette *palette = pal_by_id(id);
    return palette && (palette->flags & PALETTE_WAS_CONVERTED) && !(palette->flags & PALETTE_NOT_CONVERTED);
}

int pal_set_name_from_cmdline(int id)
{
    Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    // This shortens the command line itself to 15 characters, the most that a name holds beside
    // its final zero.
    cmd_line[PALETTE_NAME_SIZE - 1] = 0;
    snprintf(palette->name, sizeof palette->name, "%.15s", cmd_line);
    sync_palette_changed(palette);
    return 1;
}

int pal_set_icon_if_unset(Palette **slot, uint32_t icon, int force)
{
    if (!slot || !*slot)
        return 0;
    if (force || !(*slot)->icon)
        (*slot)->icon = icon;
    // The 1 says that the slot holds a palette, not that its icon was changed.
    return 1;
}

// ---- The attributes of a palette ----

void pal_update_attr_mask(Palette *palette)
{
    // Mask and flag are built anew, so that attributes and references of entries that are gone
    // don't linger.
    palette->attributes = {};
    palette->flags &= ~PALETTE_LINKED;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        // Entries whose channel has no patched record count for nothing, so a reference in one of
        // them doesn't make the palette linked.
        const HeadRecord *record = head_patched_record(entry.channel);
        if (!record)
            continue;
        bit_set(uint16_t(record->attribute), palette->attributes);
        if (entry.palette)
            palette->flags |= PALETTE_LINKED;
    }
}

int pal_update_attr_mask_checked(Palette *palette)
{
    if (!palette)
        return 0;
    pal_update_attr_mask(palette);
    return 1;
}

void pal_update_all_attr_masks()
{
    for (Palette *palette : pal_all())
        pal_update_attr_mask(palette);
}

int pal_widen_record_filter(int id)
{
    // An id of no known type has nothing to widen and counts as done, while a missing palette of a
    // known type gives 0.
    if (table_row(id) < 0)
        return 1;
    Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    // The stored mask may be older than the entries, so it is renewed before the filter is taken
    // from it.
    pal_update_attr_mask(palette);
    const AttribMask &own_class = pal_class_mask(id);
    if (mask64_differs(own_class, palette->attributes)) {
        // The earlier filter is replaced, not extended: the result is what the palette holds
        // together with the attributes of its class.
        record_filter.mask = palette->attributes;
        mask64_or(record_filter.mask, own_class);
        record_filter.active = 1;
    }
    return 1;
}
