// Putting channels into palettes and taking them out. Entries stay in ascending channel order.

#include "engine/show/palettes/palettes.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

#include "engine/show/heads/heads.h"

// Edits the entries of palettes, whose ascending channel order the binary searches depend on.
// Entries lie in their record's own block, so a list that needs more room is built in a new record
// that takes the slot, and pointers to the old record become invalid. Storing many entries at once
// sorts them, lets the last of each channel win and frees the old record at the end. Whenever
// indices shift, pal_entries_moved has to follow, because the head order remembers positions.
int pal_copy_values(Palette *target, const Palette *source)
{
    // The extra is copied before the target is touched, so a failed allocation returns 0 and
    // leaves the target as it was.
    PaletteExtra *extra = nullptr;
    if (source->extra) {
        extra = alloc_palette_extra();
        if (!extra)
            return 0;
        *extra = *source->extra;
    }
    free_palette_extra(target->extra);

    // The target keeps the fields that describe its own block of memory.
    const Palette own = *target;
    *target = *source;
    // The count does come from the source. The target needs room for that many entries, and the
    // caller has to fill them in.
    target->extra = extra;
    target->capacity = own.capacity;
    target->cached_position = own.cached_position;
    target->entries = own.entries;
    return 1;
}

Palette *pal_clone_with_room(const Palette *palette, uint32_t extra)
{
    Palette *clone = alloc_palette(palette->count + extra);
    if (!clone)
        return nullptr;
    // alloc_palette counted the spare places as entries. Copying the values sets the count back to
    // that of the palette, and the spare places remain as capacity.
    if (!pal_copy_values(clone, palette)) {
        free_palette(clone);
        return nullptr;
    }
    std::copy_n(palette->entries, palette->count, clone->entries);
    return clone;
}

static void insert_entry(Palette *palette, const ChannelEntry &entry)
{
    // The caller must have made sure that a place is free, since the count grows here without a
    // look at the capacity.
    ChannelEntry *end = palette->entries + palette->count++;
    ChannelEntry *place = std::lower_bound(palette->entries, end, entry, pal_cmp_entry);
    std::move_backward(place, end, end + 1);
    *place = entry;
    pal_entries_moved(palette);
}

int pal_set_entry(int channel, int value, int reference, Palette **slot, int propagate)
{
    if (!chan_valid(channel) || !slot || !*slot)
        return 0;
    const ChannelEntry entry = {uint32_t(channel), uint8_t(value), 0, uint16_t(reference)};
    const auto entries = pal_entries(*slot);
    const auto found = std::lower_bound(entries.begin(), entries.end(), entry, pal_cmp_entry);
    if (found != entries.end() && found->channel == entry.channel) {
        const bool changed = found->value != entry.value;
        // A new reference with the same value is synced but not propagated: users of this palette
        // copy its value, not its reference.
        if (changed || found->palette != entry.palette)
            sync_palette_changed(*slot);
        *found = entry;
        if (changed && propagate)
            pal_propagate_change((*slot)->id, 0, 0);
        return 1;
    }

    // Only an entry behind all others goes into the existing record. One in the middle gets a new
    // record even when there is capacity left.
    const bool fits = found == entries.end() && (*slot)->count < (*slot)->capacity;
    if (!fits) {
        // The spare room grows with the palette: 250 entries get 250 / 100 + 1 = 3 more places,
        // one of which is used right away. If this fails, the old record stays in the slot.
        Palette *larger = pal_clone_with_room(*slot, (*slot)->count / 100 + 1);
        if (!larger)
            return 0;
        free_palette(*slot);
        *slot = larger;
    }
    insert_entry(*slot, entry);
    return 1;
}

int pal_store_entries(Palette **slot, std::span<const ChannelEntry> entries)
{
    Palette *palette = alloc_palette(uint32_t(entries.size()));
    if (!palette || !pal_copy_values(palette, *slot)) {
        free_palette(palette);
        return 0;
    }
    palette->count = uint32_t(entries.size());
    std::ranges::copy(entries, palette->entries);
    // The sort must be stable because order decides between duplicates. Channel 7 with value 10
    // and then 20 stays in that order, and pal_keep_last_entries keeps 20.
    if (!std::ranges::is_sorted(entries, pal_cmp_entry))
        std::ranges::stable_sort(pal_entries(palette), pal_cmp_entry);
    pal_keep_last_entries(palette);
    pal_entries_moved(palette);
    // The old record goes last, after its values and the entries were copied, so a failure above
    // leaves the slot untouched.
    free_palette(std::exchange(*slot, palette));
    return 1;
}

int pal_merge_entries(Palette **slot, std::span<const ChannelEntry> entries)
{
    if (entries.empty())
        return 1;
    std::vector<ChannelEntry> all((*slot)->entries, (*slot)->entries + (*slot)->count);
    const auto added = all.insert(all.end(), entries.begin(), entries.end());
    // The new entries stand behind the old ones, and merging keeps that order for equal channels,
    // so the new ones win. Unsorted ones are left to the stable sort in pal_store_entries.
    if (std::ranges::is_sorted(entries, pal_cmp_entry))
        std::inplace_merge(all.begin(), added, all.end(), pal_cmp_entry);
    return pal_store_entries(slot, all);
}

int pal_create_single(int channel, int value, const char *name, int id, Palette **slot, uint32_t icon)
{
    if (!slot || *slot)
        return 0;
    Palette *palette = alloc_palette(1);
    if (!palette)
        return 0;
    palette->id = uint16_t(PALETTE_REF | id);
    palette->entries[0] = {uint32_t(channel), uint8_t(value), 0, 0};
    palette->icon = icon;
    snprintf(palette->name, sizeof palette->name, "%s", name);
    *slot = palette;
    return 1;
}

int pal_remove_head(int channel, Palette *palette)
{
    const auto entries = pal_entries(palette);
    // The whole range of equal channels goes, so duplicates of the channel are removed along with
    // it.
    const auto gone = std::equal_range(entries.begin(), entries.end(),
                                       ChannelEntry{uint32_t(channel), 0, 0, 0}, pal_cmp_entry);
    if (gone.first == gone.second)
        return 0;
    std::copy(gone.second, entries.end(), gone.first);
    palette->count -= uint32_t(gone.second - gone.first);
    pal_entries_moved(palette);
    return 1;
}

int pal_remove_head_all(int channel)
{
    int removed = 0;
    for (auto &table : palette_tables)
        for (Palette *palette : table)
            if (palette)
                removed |= pal_remove_head(channel, palette);
    return removed;
}

int pal_remove_duplicate_heads(int id)
{
    Palette *palette = pal_by_id(id);
    return palette && pal_keep_last_entries(palette);
}

int pal_keep_last_entries(Palette *palette)
{
    // Works in place on sorted entries, as writing never gets ahead of reading. For channels 4, 4,
    // 6 the second 4 overwrites the first at index 0, 6 goes to index 1, and the count becomes 2.
    uint32_t kept = 0;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        if (kept && palette->entries[kept - 1].channel == entry.channel)
            --kept; // the last one counts
        palette->entries[kept++] = entry;
    }
    if (kept == palette->count)
        return 1;
    palette->count = kept;
    pal_entries_moved(palette);
    return 0;
}

static int pal_remap_entry_value(int channel, const uint8_t *table, Palette *palette)
{
    ChannelEntry *entry = pal_own_entry(palette, uint32_t(channel));
    if (entry)
        entry->value = table[entry->value];
    return entry != nullptr;
}

void pal_remap_channel_values(int channel, const uint8_t *table)
{
    for (Palette *palette : pal_all())
        pal_remap_entry_value(channel, table, palette);
}
