// References to palettes come with the value that the palette had. When a palette changes or goes, whatever
// holds such a reference follows.

#include <algorithm>

#include "engine/show/edits/sync.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/foundation/host/host.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/settings.h"

namespace
{

// Carries a palette's change into whatever holds references to it: cues, cue stacks, other
// palettes and the programmer. A change is described once, as the full reference with its flags,
// and the helpers compare stored references with it. Channel entries get the new value copied in,
// while groups and FX are only searched to learn whether their owner counts as changed.
// pal_propagate_change runs the round: cues and stacks first, then referring palettes with their
// own cues, then the programmer. The later parts swap one palette id for another in the same kinds
// of places and keep the lists of cues that shorten a round.
struct PaletteChange {
    uint16_t reference;
    uint32_t flags = CHANGE_MADE; // for the cues and palettes that are changed
    bool announced = true;        // false: linked consoles make the same change themselves

    bool concerns(const ChannelEntry &entry) const { return entry.palette == reference; }
};

// Gives referring entries the palette's present values. References to a deleted palette become plain values.
bool follow_all(ChannelEntry *entries, uint32_t count, const PaletteChange &change)
{
    // Both lists are in the order of their channels, so the palette's next entry is mostly the one wanted.
    const Palette *palette = pal_by_id(change.reference);
    // A deleted palette gives an empty span, so no value is copied and each concerned entry loses
    // its reference below.
    const auto held = palette ? pal_entries(palette) : std::span<ChannelEntry>();
    size_t next = 0;
    bool changed = false;
    for (ChannelEntry &entry : std::span(entries, count)) {
        if (!change.concerns(entry))
            continue;
        changed = true;
        // The position is only a guess and is checked against the channel. With palette channels
        // 3, 5, 9 and cue channels 5, 9, the guess 0 fails for 5, a search gives 1, and the
        // following guess 2 fits 9 without a search.
        if (next >= held.size() || held[next].channel != entry.channel)
            next = pal_find_head_entry(int(entry.channel), palette);
        // When the palette exists but has nothing for the channel, the entry keeps its value and
        // its reference. pal_cues_follow_entry relies on that reference when the channel comes
        // back.
        if (next < held.size())
            entry.value = held[next++].value;
        else if (!palette)
            entry.palette = 0;
    }
    return changed;
}

// Values of groups are worked out when they are used, so they only count as changed.
bool groups_refer(const Scene &cue, const PaletteChange &change)
{
    // A second palette counts only together with GENTRY_FAN. A matching palette2 in an entry
    // without the fan doesn't mark the cue.
    for (const GroupScene *element = cue.groups; element; element = element->next)
        for (const GroupEntry &entry : element->entries)
            if ((entry.flags & GENTRY_SET) &&
                (uint16_t(entry.palette) == change.reference ||
                 ((entry.flags & GENTRY_FAN) && uint16_t(entry.palette2) == change.reference)))
                return true;
    return false;
}

constexpr uint16_t fx_lists_palettes = 0x2; // in the wave's second flags
constexpr int fx_palettes = 10;

bool runs_on_palettes_like(const WaveInst &instance, int id)
{
    const auto flags = uint16_t(instance.type);
    // Turns the class bits of the wave into a palette type: class bits of 0 give 0x10 << 8 =
    // 0x1000, intensity, and each further 0x10 is the next type.
    const int type = ((flags & WAVE_PALETTE_CLASS) + 0x10) << 8;
    return (flags & WAVE_PALETTE_FX) && type == pal_type(id);
}

bool fx_refers(const WaveInst &instance, const PaletteChange &change)
{
    if (!runs_on_palettes_like(instance, change.reference))
        return false;

    // The instance stores bare indices, which is why the type had to match first. 0x3005 and
    // 0x4005 both have index 5 and would otherwise be taken for each other.
    const uint32_t index = change.reference & PALETTE_INDEX_MASK;
    const uint32_t *palettes = instance.palettes;
    if (instance.type >> 16 & fx_lists_palettes) {
        const int count = std::min(wave_palette_ref_count(&instance), fx_palettes);
        return std::find(palettes, palettes + count, index) != palettes + count;
    }
    const Wave &wave = *instance.wave;
    const size_t cells = size_t(wave.head_count) * wave.attribute_count * wave.step_count;
    return std::any_of(wave.cells, wave.cells + cells, [&](uint16_t cell) {
        // The low byte of a cell is a place in the instance's own palettes, not a palette index. A
        // cell of 0x0103 means place 3, and places from 10 up name no palette.
        const int slot = cell & 0xFF;
        return slot < fx_palettes && palettes[slot] == index;
    });
}

bool fx_refer(const Scene &cue, const PaletteChange &change)
{
    for (const WaveInst *instance = cue.fx; instance; instance = instance->next)
        if (fx_refers(*instance, change))
            return true;
    return false;
}

void update_cue(Scene &cue, const PaletteChange &change, bool look_at_channels)
{
    // The lists of soft palettes are built from channels alone, so look_at_channels may only skip
    // the channels. Groups and FX have to be checked for each cue.
    const bool followed = look_at_channels && follow_all(cue.channels, cue.channel_count, change);
    const bool changed = followed || groups_refer(cue, change);
    // FX are asked last and kept out of `changed`: a reference in FX alone flags and announces the
    // cue but doesn't update the pixel map below.
    if (changed || fx_refer(cue, change)) {
        cue.flags |= change.flags;
        if (change.announced)
            cue_announce(&cue);
    }
    if (changed && std::ranges::find(pixel_map_cues, cue.id) != std::end(pixel_map_cues)) {
        head_update_megapixel(0);
        if (pixel_map_cues[0])
            head_notify_changes();
    }
}

PaletteChange change_of(int id, int remote, int remote_sync)
{
    // The two arguments are independent: `remote` only adds a flag to what is changed, and
    // `remote_sync` only stops announcements. The id is stored with PALETTE_REF, so 0x3005 becomes
    // 0xB005, the form that entries hold.
    const uint32_t origin = remote ? uint32_t(CHANGE_FROM_PEER) : 0;
    return {uint16_t(PALETTE_REF | id), CHANGE_MADE | origin, !remote_sync};
}

void update_cues(const PaletteChange &change)
{
    // Soft palettes list the cues that use them, so only those are checked.
    const Palette *palette = pal_by_id(change.reference);
    // A deleted palette, or one that isn't soft, has no list to go by. Then `users` starts as true
    // for each cue and all their channels are looked at.
    const bool known = palette && (palette->flags & PALETTE_SOFT);
    std::vector<bool> users(CUE_MAX + 1, !known);
    // The list is indexed by cue id without a check, since pal_add_cue_refs takes only ids from 1
    // to CUE_MAX.
    if (known)
        for (uint32_t cue : pal_cue_refs(change.reference))
            users[cue] = true;
    for (int id = 1; id <= CUE_MAX; ++id)
        if (cue_table[id])
            update_cue(*cue_table[id], change, users[id]);

    // The lists name cues only, so the overrides of each stack are searched whether the palette is
    // soft or not.
    for (CueStack *stack : stack_table)
        if (stack && follow_all(stack->overrides, stack->override_count, change)) {
            stack->flags |= change.flags;
            sync_cue_stack_changed(stack);
        }
}

} // namespace

void pal_cues_follow_entry(const Palette &palette, int channel)
{
    const ChannelEntry *entry = pal_own_entry(&palette, uint32_t(channel));
    for (Scene *cue : cue_table) {
        if (!cue || !entry)
            continue;
        const std::span held(cue->channels, cue->channel_count);
        // The binary search needs the cue's channels in ascending order. Only an entry that refers
        // to this palette and has another value is written, so other cues aren't announced.
        const auto own = std::ranges::lower_bound(held, entry->channel, {}, &ChannelEntry::channel);
        if (own == held.end() || own->channel != entry->channel || own->palette != palette.id ||
            own->value == entry->value)
            continue;
        own->value = entry->value;
        cue_announce(cue);
    }
}

namespace
{

// Updates a palette that refers to the changed one. References to channels that are gone there end.
bool update_referrer(Palette &palette, const PaletteChange &change)
{
    const Palette *changed = pal_by_id(change.reference);
    bool refers = false;
    for (ChannelEntry &entry : pal_entries(&palette)) {
        if (!change.concerns(entry))
            continue;
        refers = true;
        const uint32_t position = pal_find_head_entry(int(entry.channel), changed);
        // The entry keeps its last value as its own. follow_all differs here: in cues the
        // reference stays as long as the palette exists.
        if (position == PALETTE_NO_ENTRY)
            entry.palette = 0;
        else
            entry.value = changed->entries[position].value;
    }
    if (refers)
        pal_update_attr_mask(&palette); // the palette may have lost its last reference
    if (refers && change.announced)     // otherwise undo would restore a reference to a deleted palette
        sync_palette_changed(&palette);
    return refers;
}

} // namespace

void pal_update_cues(int id, int remote, int remote_sync)
{
    update_cues(change_of(id, remote, remote_sync));
}

void pal_update_referrer(Palette *palette, int id, int remote, int remote_sync)
{
    const PaletteChange change = change_of(id, remote, remote_sync);
    // A palette never follows itself, and one without a reference to the changed palette ends
    // here, so its cues aren't walked for nothing.
    if (!palette || palette->id == change.reference || !update_referrer(*palette, change))
        return;
    // The referrer's values may have changed, so its own users follow. This goes one step only and
    // doesn't visit palettes that refer to the referrer, so two palettes that refer to each other
    // can't cause an endless round.
    pal_update_cues(palette->id, remote, remote_sync);
    pal_refresh_programmer_refs(palette->id);
}

void pal_propagate_change(int id, int remote, int remote_sync)
{
    // With is_slave set, each change counts as one from another console: cues and stacks get the
    // peer flag, and cues and referring palettes aren't announced.
    remote |= is_slave;
    remote_sync |= is_slave;
    pal_update_cues(id, remote, remote_sync);
    for (Palette *palette : pal_all())
        pal_update_referrer(palette, id, remote, remote_sync);
    pal_refresh_programmer_refs(id);
}

void pal_announce_change(int id)
{
    // After a deletion there is no record left to sync, but the round below is still needed so
    // that references to the palette end.
    if (Palette *palette = pal_by_id(id))
        sync_palette_changed(palette);
    pal_propagate_change(id, 0, 0);
    host_palettes_changed();
    host_show_changed();
}

void pal_refresh_programmer_refs(int id)
{
    const PaletteChange change = change_of(id, 0, 0);
    bool changed = false;
    for (HeadRecord *record = prog_channels; record; record = record->next_prog) {
        if (record->prog_palette != change.reference)
            continue;
        // The old level is kept for comparison, so that a change of the palette elsewhere doesn't
        // count for a channel whose level stays the same.
        const uint8_t before = record->prog_level;
        if (!pal_value_for_channel(&record->prog_level, int(record->index), id))
            record->prog_palette = 0;
        // Only records that referred to the palette get here, so a reference of 0 means that it
        // ended just now. That counts as a change even though the level stays.
        changed |= !record->prog_palette || record->prog_level != before;
    }
    const bool by_group = groups_refer(*prog_scene, change);
    if (changed || by_group || fx_refer(*prog_scene, change))
        prog_scene->flags |= change.flags;
    // Changed channel records call for prog_changed. A reference by groups alone only has their
    // levels worked out again, and one by FX alone does no more than set the flags.
    if (changed)
        prog_changed();
    else if (by_group)
        gcue_programmer_levels();
}

// ---- A palette gets another id ----

namespace
{

// Both ids carry PALETTE_REF, because apply compares and writes whole references. Without it
// nothing stored would match.
struct PaletteMove {
    uint16_t from;
    uint16_t to;

    template <typename Reference> bool apply(Reference &reference) const
    {
        if (uint16_t(reference) != from)
            return false;
        reference = Reference(to);
        return true;
    }

    bool apply_to_all(ChannelEntry *entries, uint32_t count) const
    {
        bool changed = false;
        // The |= makes apply run for each entry. A short-circuit || would stop replacing after the
        // first match.
        for (ChannelEntry &entry : std::span(entries, count))
            changed |= apply(entry.palette);
        return changed;
    }
};

bool repoint_fx(WaveInst &instance, PaletteMove move)
{
    // This also makes sure that the wave runs on palettes of the right type. The replacement below
    // sees bare indices and would otherwise change those of another type.
    if (!fx_refers(instance, {move.from}))
        return false;
    // Zeros fill the array behind a list of palettes. They don't stand for the first palette.
    const bool listed = instance.type >> 16 & fx_lists_palettes;
    // Only the index of `to` is written and its type is lost, so both ids must be of the same type
    // for the FX to find the new palette.
    std::replace(instance.palettes,
                 instance.palettes + (listed ? wave_palette_ref_count(&instance) : fx_palettes),
                 uint32_t(move.from & PALETTE_INDEX_MASK), uint32_t(move.to & PALETTE_INDEX_MASK));
    return true;
}

// Unlike channels, groups and FX keep no value of their own that could stand in for the palette.
bool repoint_groups_and_fx(Scene &scene, PaletteMove move)
{
    bool changed = false;
    for (GroupScene *element = scene.groups; element; element = element->next)
        for (GroupEntry &entry : element->entries)
            if (entry.flags & GENTRY_SET) {
                // Both references are moved by statements of their own, and palette2 even without
                // GENTRY_FAN, where groups_refer would ignore it.
                changed |= move.apply(entry.palette);
                changed |= move.apply(entry.palette2);
            }
    for (WaveInst *instance = scene.fx; instance; instance = instance->next)
        changed |= repoint_fx(*instance, move);
    return changed;
}

// The kinds of the items of execute grids, by the palettes' type.
constexpr uint16_t palette_item_kinds[PALETTE_TYPES] = {15, 8, 6, 7};

} // namespace

// Setting flags and announcing the scene are left to the caller, who learns from the result
// whether anything was replaced. Channel entries aren't looked at.
int pal_replace_refs_in(Scene *scene, int from, int to)
{
    return repoint_groups_and_fx(*scene, {uint16_t(PALETTE_REF | from), uint16_t(PALETTE_REF | to)});
}

void pal_replace_refs(int from, int to)
{
    // Both ids only need a place in the tables. Neither place has to hold a palette at this
    // moment.
    if (!pal_slot_by_id(from) || !pal_slot_by_id(to))
        return;
    const PaletteMove move = {uint16_t(PALETTE_REF | from), uint16_t(PALETTE_REF | to)};
    for (Scene *cue : cue_table) {
        const bool in_channels = cue && move.apply_to_all(cue->channels, cue->channel_count);
        // The channels are already done at this point. With in_channels in front, || would skip
        // the groups and FX of a cue whose channels had matched.
        if ((cue && repoint_groups_and_fx(*cue, move)) || in_channels)
            cue_announce(cue);
    }
    if (repoint_groups_and_fx(*prog_scene, move)) {
        prog_scene->flags |= CHANGE_MADE;
        gcue_programmer_levels();
    }
    for (CueStack *stack : stack_table)
        if (stack && move.apply_to_all(stack->overrides, stack->override_count))
            sync_cue_stack_changed(stack);
    host_item_moved(palette_item_kinds[pal_type_row(from)], from & PALETTE_INDEX_MASK,
                    to & PALETTE_INDEX_MASK);
}

// ---- Soft palettes: the cues that use them are listed ----

std::vector<uint32_t> &pal_cue_refs(int id)
{
    // One empty list serves each id outside the tables. Nothing may be added to it, or it would
    // show up for all those ids.
    static std::vector<uint32_t> none;
    if (!pal_slot_by_id(id))
        return none;
    return palette_cue_refs[pal_type_row(id)][id & PALETTE_INDEX_MASK];
}

void pal_add_cue_refs(int cue_id)
{
    const Scene *cue = cue_id >= 1 && cue_id <= CUE_MAX ? cue_table[cue_id] : nullptr;
    if (!cue)
        return;
    for (uint32_t i = 0; i < cue->channel_count; ++i) {
        const uint16_t reference = cue->channels[i].palette;
        const Palette *palette = reference & PALETTE_REF ? pal_by_id(reference) : nullptr;
        if (!palette || !(palette->flags & PALETTE_SOFT))
            continue;
        std::vector<uint32_t> &cues = pal_cue_refs(reference);
        // Many entries of a cue can refer to one palette, and the cue then stands last in the list
        // after the first of them. The full search is left for cues that were added earlier.
        const bool just_added = !cues.empty() && cues.back() == uint32_t(cue_id);
        if (!just_added && std::find(cues.begin(), cues.end(), uint32_t(cue_id)) == cues.end())
            cues.push_back(uint32_t(cue_id));
    }
}

void pal_cue_refs_rebuild()
{
    // pal_add_cue_refs only adds, so a cue that no longer uses a palette leaves the list here.
    // PALETTE_SOFT must be set beforehand, as palettes without it are passed over.
    for (auto &table : palette_cue_refs)
        for (std::vector<uint32_t> &cues : table)
            cues.clear();
    for (int id = 1; id <= CUE_MAX; ++id)
        pal_add_cue_refs(id);
}

void pal_mark_exec_item_use(const ExecGridItem *item)
{
    constexpr uint32_t names_object = 0x1000;
    // The place of the kind in the list is the row of the palette's table: kind 8 gives row 1,
    // position. A kind that isn't listed gives PALETTE_TYPES and is refused below.
    const auto row = std::ranges::find(palette_item_kinds, item->kind) - palette_item_kinds;
    if (!(item->type & names_object) || row == PALETTE_TYPES || item->index >= PALETTE_SLOTS)
        return;
    // The flag doesn't fill the list of cues. pal_add_cue_refs or a rebuild has to follow, or
    // update_cues would trust an empty list and pass over the cues' channels.
    if (Palette *palette = palette_tables[row][item->index])
        palette->flags |= PALETTE_SOFT;
}

void pal_mark_exec_grid_use()
{
    for (const ExecGrid *grid : exec_grid_table) {
        if (!grid || !grid->items)
            continue;
        for (int i = 0; i < grid->columns * grid->rows; ++i)
            if (grid->items[i])
                pal_mark_exec_item_use(grid->items[i]);
    }
}
