/*
 * Edits whole palettes in their slots: copies, moves, deletes and thins them out, fills one from
 * another and shifts their channels. Whole-palette edits end by announcing, synchronising or
 * propagating the change, so that cues and other palettes follow. The channel functions at the end
 * change only the entries and leave the announcing to the caller. Code that rearranges entries in
 * place must call pal_entries_moved afterwards. Where attributes disappear, the old palette is
 * kept until pal_leave_lost_values has dealt with them and freed it.
 */
#include "engine/palettes/palette_editing.h"

#include <QByteArray>
#include <algorithm>
#include <functional>
#include <strings.h>
#include <utility>

#include "engine/foundation/host/host.h"
#include "engine/palettes/palette_expansion.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

// ---- Copying, moving, deleting ----

int pal_copy(int source_id, int target_id)
{
    // A copy stays within its type and does not overwrite. The clone still has the id of the
    // source, so it is given that of its new slot before it is synchronised.
    Palette **target = pal_slot_by_id(target_id);
    if (!target || pal_type(source_id) != pal_type(target_id))
        return 0;
    const Palette *source = pal_by_id(source_id);
    if (!source || *target) {
        cmd_report(source ? "Destination is not empty" : "Source is empty", 1);
        return 0;
    }
    *target = pal_clone_with_room(source, 0);
    if (!*target)
        return 0;
    (*target)->id = uint16_t(PALETTE_REF | target_id);
    sync_palette_changed(*target);
    host_palettes_changed();
    return 1;
}

// The palette must exist, as the slot is used unchecked. The name and the sync are handled while
// it is still there. The slot is emptied before the change is announced, so that a lookup of the
// id finds nothing by then.
static void delete_palette(int id)
{
    Palette **slot = pal_slot_by_id(id);
    name_going(SYNC_KIND_PALETTE, id);
    sync_palette_removed(*slot);
    free_palette(std::exchange(*slot, nullptr));
    pal_cue_refs(id).clear();
    pal_announce_change(id);
    name_gone(SYNC_KIND_PALETTE, id);
}

int pal_move(int from, int to)
{
    if (!pal_copy(from, to))
        return 0;
    name_moved(SYNC_KIND_PALETTE, from, to);
    // Copied before delete_palette clears the list of the old slot.
    pal_cue_refs(to) = pal_cue_refs(from);
    delete_palette(from);
    return 1;
}

// Expects the new palette in the slot and takes over the old one, which it frees. While the lost
// attributes are handled the old palette is back in its slot, so their values can still be looked
// up. The second swap restores the new one, and each swap needs pal_entries_moved.
void pal_leave_lost_values(Palette **slot, Palette *before)
{
    const AttribMask lost = pal_attributes_lost(before, *slot);
    const auto swap = [&] {
        std::swap(*slot, before);
        pal_entries_moved(*slot);
    };
    if (mask64_differs(lost, {})) {
        swap();
        palette_attributes_going((*slot)->id & ~PALETTE_REF, lost);
        swap();
    }
    free_palette(before);
}

int pal_remove_attrs(int id, const AttribMask &attributes)
{
    Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    const auto entries = pal_entries(palette);
    const auto goes = [&](const ChannelEntry &entry) {
        const HeadRecord *channel = head_patched_record(entry.channel);
        // Entries of channels that are no longer patched go as well, whatever attributes were
        // asked for.
        return !channel || bit_test(uint16_t(channel->attribute), attributes);
    };
    // Also true for a palette without entries, which is then deleted too.
    if (std::ranges::all_of(entries, goes)) {
        delete_palette(id); // still whole: groups keep what it gives their lamps
        return 1;
    }
    // The old state is needed for the attributes that get lost. If it cannot be cloned, the
    // palette is left untouched.
    Palette *before = pal_clone_with_room(palette, 0);
    if (!before)
        return 0;
    palette->count = uint32_t(std::remove_if(entries.begin(), entries.end(), goes) - entries.begin());
    pal_entries_moved(palette);
    pal_forget_generic_values(palette, attributes);
    pal_update_attr_mask(palette);
    pal_leave_lost_values(pal_slot_by_id(id), before);
    pal_announce_change(id);
    return 1;
}

// The values stay as they are; only their links to other palettes are cut.
int pal_clear_refs(int id)
{
    Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    for (ChannelEntry &entry : pal_entries(palette))
        entry.palette = 0;
    palette->flags &= ~PALETTE_LINKED;
    sync_palette_changed(palette);
    undo_close_step_deferred();
    show_mark_changed();
    return 1;
}

void pal_clear_refs_all_of_type(int type)
{
    for (int index = 0; index < PALETTE_SLOTS; ++index)
        pal_clear_refs(pal_type(type) | index);
}

// The rebuild must follow the cleared flag: it then leaves this palette without a list, and later
// changes search all cues.
int pal_unsoft(int id)
{
    Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    palette->flags &= ~PALETTE_SOFT;
    sync_palette_changed(palette);
    pal_cue_refs_rebuild();
    return 1;
}

// ---- Filling one palette from another ----

int pal_replace_content(Palette **slot, const Palette *source)
{
    // Takes the content of the source but keeps the slot's identity: id, name, icon, change count
    // and sync state.
    constexpr int palette_window = 23;
    Palette *copy = slot && *slot && source ? pal_clone_with_room(source, 0) : nullptr;
    if (!copy)
        return 0;
    const Palette &old = **slot;
    copy->id = uint16_t(PALETTE_REF | old.id);
    std::ranges::copy(old.name, copy->name);
    copy->icon = old.icon;
    copy->change_count = old.change_count;
    copy->sync_state = old.sync_state;
    // PALETTE_SOFT tells whether the slot's cues are listed, so the slot keeps it: its cues would stop
    // following the palette otherwise.
    copy->flags = uint16_t((copy->flags & ~PALETTE_SOFT) | (old.flags & PALETTE_SOFT));
    // If the source referred to this slot, the copy would refer to itself. Such entries become
    // plain values.
    for (ChannelEntry &entry : pal_entries(copy))
        if (entry.palette == copy->id)
            entry.palette = 0;
    pal_update_attr_mask(copy);
    // Frees the old palette, so the reference to it above may not be used from here on.
    pal_leave_lost_values(slot, std::exchange(*slot, copy));
    pal_announce_change(copy->id);
    host_refresh_window(palette_window);
    return 1;
}

int pal_fill_from_like(int id)
{
    constexpr int shortest_part = 4; // "Red" would match too many names
    const Palette *own = pal_by_id(id);
    if (!own)
        return 0;
    const QByteArray name = QByteArray(own->name).toLower();
    const std::function<bool(const Palette &)> likenesses[] = {
        [&](const Palette &other) { return !name.isEmpty() && !strcasecmp(other.name, own->name); },
        [&](const Palette &other) { return own->icon && other.icon == own->icon; },
        [&](const Palette &other) {
            const QByteArray part = QByteArray(other.name).toLower();
            return part.size() >= shortest_part && name.contains(part);
        },
    };
    // Each likeness is tried on the whole table before the next: same name, same icon, then a name
    // contained in the own one. "Dark Blue" is thus filled from "Blue" only if no palette matches
    // by name or icon. The first match that has entries wins.
    for (const auto &is_like : likenesses)
        for (const Palette *other : palette_tables[pal_type_row(id)])
            if (other && other != own && other->count && is_like(*other))
                return pal_replace_content(pal_slot_by_id(id), other);
    return 0;
}

// Changes only entries that the target already has, for selected channels that the source serves.
// No channel is added.
int pal_update_from_palette(int target_id, int source_id)
{
    Palette *target = pal_by_id(target_id);
    const Palette *source = pal_by_id(source_id);
    if (!target || !source)
        return 0;
    AttribMask changed = {};
    for (ChannelEntry &entry : pal_entries(target)) {
        const HeadRecord *channel = head_patched_record(entry.channel);
        const bool wanted = channel && (channel->state & STATE_SELECTED) && sel_takes_part(channel);
        const ChannelEntry *taken = wanted ? pal_serving_entry(source, int(entry.channel)) : nullptr;
        if (!taken)
            continue;
        entry.value = taken->value;
        // A reference to the target itself would form a loop, so it becomes a plain value.
        entry.palette = taken->palette == target->id ? 0 : taken->palette;
        bit_set(uint16_t(channel->attribute), changed);
    }
    pal_forget_generic_values(target, changed);
    if (target->extra)
        pal_build_extra(target);
    pal_update_attr_mask(target);
    sync_palette_changed(target);
    // Comes after the values, the extra data and the attribute mask are up to date, since the
    // followers read them from the target.
    pal_propagate_change(target_id, 1, 1);
    load_progress_text[0] = 0;
    return 1;
}

// ---- Channels ----

int pal_remove_first_entry_of(int channel, Palette **slot)
{
    ChannelEntry *entry = slot ? pal_own_entry(*slot, uint32_t(channel)) : nullptr;
    if (!entry)
        return 0;
    Palette &palette = **slot;
    // The later entries move down by one, so the order by channel is kept.
    std::copy(entry + 1, palette.entries + palette.count, entry);
    --palette.count;
    pal_entries_moved(&palette);
    return 1;
}

// Without an entry for the source channel there is nothing to copy, which counts as success. Only
// a missing palette or a failure in pal_set_entry gives another result.
int pal_copy_head_entry(int source_channel, int target_channel, Palette **slot)
{
    if (!slot || !*slot)
        return 0;
    const ChannelEntry *source = pal_own_entry(*slot, uint32_t(source_channel));
    if (!source || source_channel == target_channel)
        return 1;
    return pal_set_entry(target_channel, source->value, source->palette, slot, 0);
}

int pal_move_channels(int first, int target_first, int count, Palette **slot)
{
    // The last target channel is worked out in 64 bits, so a large count cannot overflow before it
    // is checked.
    if (!slot || !*slot || count < 1 || !chan_valid(first) || !chan_valid(target_first) ||
        !chan_valid(int64_t(target_first) + count - 1))
        return 0;
    const auto entries = pal_entries(*slot);
    const auto stays = [&](const ChannelEntry &entry) {
        // One unsigned comparison covers both ends. With first 5 and count 4, channels 5 to 8
        // move: channel 9 gives 4, and channel 3 wraps to a huge number, so both stay.
        return entry.channel - uint32_t(first) >= uint32_t(count);
    };
    if (first == target_first || std::ranges::all_of(entries, stays))
        return 1;
    // Moved entries go behind the others, so that a moved entry wins over one that was left at its new
    // channel.
    for (ChannelEntry &moved :
         std::span(std::stable_partition(entries.begin(), entries.end(), stays), entries.end()))
        moved.channel += uint32_t(target_first - first);
    // Must be stable: where a moved entry meets one that was left at that channel, the moved one
    // stays behind it, and pal_keep_last_entries then keeps it.
    std::ranges::stable_sort(entries, pal_cmp_entry);
    pal_keep_last_entries(*slot);
    pal_entries_moved(*slot);
    return 1;
}

int pal_rename_channel(int old_channel, int new_channel, Palette **slot)
{
    return pal_move_channels(old_channel, new_channel, 1, slot);
}

void pal_move_channels_all(int first, int target_first, int count)
{
    // The address is that of the loop's own pointer. That is enough, because pal_move_channels
    // changes the entries in place and does not replace the palette.
    for (Palette *palette : pal_all())
        pal_move_channels(first, target_first, count, &palette);
}
