// References to palettes come with the value that the palette had. When a palette changes or goes, whatever
// holds such a reference follows.

#include <algorithm>

#include "engine/comms/sync.h"
#include "engine/cues/fx.h"
#include "engine/cues/stacks.h"
#include "engine/palettes/groups/group_programming.h"
#include "engine/palettes/palettes.h"
#include "engine/programmer/macros.h"

namespace
{

// The reference includes the PALETTE_REF bit and is compared whole, so an entry with 0, a plain
// value, does not match.
struct PaletteChange {
    uint16_t reference;
    uint32_t flags; // ChangeFlag, for what follows

    bool concerns(const ChannelEntry &entry) const { return entry.palette == reference; }
};

// A reference to a palette that is gone becomes a plain value.
void follow(ChannelEntry &entry, const PaletteChange &change)
{
    // On success the call has already written the new value into the entry, and the reference
    // stays.
    if (!pal_value_for_channel(&entry.value, int(entry.channel), change.reference))
        entry.palette = 0;
}

// True as soon as an entry refers to the palette, even if its value came out the same. All entries
// are followed, without stopping at the first.
bool follow_all(ChannelEntry *entries, uint32_t count, const PaletteChange &change)
{
    bool changed = false;
    for (uint32_t i = 0; i < count; ++i)
        if (change.concerns(entries[i])) {
            follow(entries[i], change);
            changed = true;
        }
    return changed;
}

// Values of groups are worked out when they are used, so they only count as changed.
bool groups_refer(const Scene &cue, const PaletteChange &change)
{
    // The second palette counts only for an entry that fans. Otherwise palette2 is ignored,
    // whatever it holds.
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

// A wave draws on palettes of one type, so the type is compared first. After that only the index
// matters, because the instance stores indices without type bits.
bool fx_refers(const WaveInst &instance, const PaletteChange &change)
{
    const auto flags = uint16_t(instance.type);
    // Moves the class bits to where a reference has its type: class bits 0x10 give (0x10 + 0x10)
    // << 8 = 0x2000.
    const int type = ((flags & WAVE_PALETTE_CLASS) + 0x10) << 8;
    if (!(flags & WAVE_PALETTE_FX) || type != (change.reference & PALETTE_TYPE_MASK))
        return false;

    const uint32_t index = change.reference & PALETTE_INDEX_MASK;
    const uint32_t *palettes = instance.palettes;
    // With an explicit list its entries are searched directly, at most ten. Otherwise the cells of
    // the wave decide, and a palette in a slot that no cell names does not count.
    if (instance.type >> 16 & fx_lists_palettes) {
        const int count = std::min(wave_palette_ref_count(&instance), fx_palettes);
        return std::find(palettes, palettes + count, index) != palettes + count;
    }
    const Wave &wave = *instance.wave;
    const size_t cells = size_t(wave.head_count) * wave.attribute_count * wave.step_count;
    // The low byte of a cell is a slot in the instance's palettes. Values from 10 up name no slot,
    // and the test also keeps the read within those ten.
    return std::any_of(wave.cells, wave.cells + cells, [&](uint16_t cell) {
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

// The channels are followed first, because that also updates their values. Groups and effects only
// add the flags, so they are not searched once a channel has matched.
void update_cue(Scene &cue, const PaletteChange &change, bool look_at_channels)
{
    const bool followed = look_at_channels && follow_all(cue.channels, cue.channel_count, change);
    if (followed || groups_refer(cue, change) || fx_refer(cue, change))
        cue.flags |= change.flags;
}

void update_cues(const PaletteChange &change)
{
    // Of a soft palette it is known which cues use it.
    const Palette *palette = pal_by_id(change.reference);
    // For a palette that is not soft, or is gone, there is no list to rely on, so every cue counts
    // as a possible user. The list only saves the walk through the channels: groups and effects
    // are looked at in any case.
    const bool known = palette && (palette->flags & PALETTE_SOFT);
    std::vector<bool> users(CUE_MAX + 1, !known);
    if (known)
        for (uint32_t cue : pal_cue_refs(change.reference))
            users[cue] = true;
    for (int id = 1; id <= CUE_MAX; ++id)
        if (cue_table[id])
            update_cue(*cue_table[id], change, users[id]);

    // The lists hold cues only, so the overrides of each stack are always searched.
    for (CueStack *stack : stack_table)
        if (stack && follow_all(stack->overrides, stack->override_count, change)) {
            stack->flags |= change.flags;
            sync_cue_stack_changed(stack);
        }
}

// A palette that lost the channel no longer lends it a value.
bool update_referrer(Palette &palette, const PaletteChange &change)
{
    const Palette *changed = pal_by_id(change.reference);
    bool refers = false;
    for (ChannelEntry &entry : pal_entries(&palette)) {
        if (!change.concerns(entry))
            continue;
        refers = true;
        // Only an entry that the changed palette has for this very channel is taken over. The
        // value is copied along, since entries keep it beside the reference.
        const uint32_t position = pal_find_head_entry(int(entry.channel), changed);
        if (position == PALETTE_NO_ENTRY)
            entry.palette = 0;
        else
            entry.value = changed->entries[position].value;
    }
    return refers;
}

} // namespace

// First come the cues that refer to the palette itself. Then each palette that refers to it takes
// the new values, and the cues of that palette are updated under its own id.
void pal_propagate_change(int id, int remote, int remote_sync)
{
    PaletteChange change = {uint16_t(PALETTE_REF | id), CHANGE_MADE};
    // On a slave the change counts as coming from a peer and is not marked for sending, whatever
    // the arguments say.
    if (remote || is_slave)
        change.flags |= CHANGE_FROM_PEER;
    if (!remote_sync && !is_slave)
        change.flags |= CHANGE_TO_SEND;

    update_cues(change);
    for (auto &table : palette_tables)
        for (Palette *palette : table)
            if (palette && palette->id != change.reference && update_referrer(*palette, change))
                update_cues({palette->id, change.flags});
}

// ---- Soft palettes: the cues that use them are listed
// -------------------------------------------------------

std::vector<uint32_t> &pal_cue_refs(int id)
{
    // One empty list shared by all ids without a slot. It is handed out as a changeable reference,
    // so nothing may be added to it.
    static std::vector<uint32_t> none;
    if (!pal_slot_by_id(id))
        return none;
    // The type bits select the row: 0x2000 >> 12 is 2, which is row 1.
    return palette_cue_refs[((id & PALETTE_TYPE_MASK) >> 12) - 1][id & PALETTE_INDEX_MASK];
}

// Only adds. A cue that no longer uses a palette stays in its list until the next rebuild, which
// costs no more than a needless walk through its channels.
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
        // A cue often has many channels on one palette, and its number is then at the end of the
        // list. The full search is for cues that were added earlier, out of order.
        const bool just_added = !cues.empty() && cues.back() == uint32_t(cue_id);
        if (!just_added && std::find(cues.begin(), cues.end(), uint32_t(cue_id)) == cues.end())
            cues.push_back(uint32_t(cue_id));
    }
}

// Needed whenever a palette stops being soft, as pal_add_cue_refs passes over palettes without
// that flag.
void pal_cue_refs_rebuild()
{
    for (auto &table : palette_cue_refs)
        for (std::vector<uint32_t> &cues : table)
            cues.clear();
    for (int id = 1; id <= CUE_MAX; ++id)
        pal_add_cue_refs(id);
}

// Returns 0 for an item that stands for no palette, which the caller tests.
static int palette_type_of_item(uint16_t kind)
{
    switch (kind) {
    case 6:
        return PALETTE_COLOUR;
    case 7:
        return PALETTE_BEAM;
    case 8:
        return PALETTE_POSITION;
    case 15:
        return PALETTE_INTENSITY;
    }
    return 0;
}

// Sets the flag but lists no cues. The lists are filled by pal_add_cue_refs, which sees only
// palettes that are soft by then, so marking has to come before a rebuild.
void pal_mark_exec_item_use(const ExecGridItem *item)
{
    constexpr uint32_t names_object = 0x1000;
    const int type = palette_type_of_item(item->kind);
    // The index is limited so that it cannot run into the type bits when the two are joined below.
    if (!(item->type & names_object) || !type || item->index >= PALETTE_SLOTS)
        return;
    if (Palette *palette = pal_by_id(type | int(item->index)))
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
