/*
 * Records the programmer into a palette, or takes its channels out of one. pal_record_entry runs
 * the steps: the values of groups are laid over their heads for a while, the recordable channels
 * are gathered, and their entries are merged or removed. Only then do the aiming target, the
 * entries of other heads and the attribute mask follow, and at last the groups in the programmer,
 * which need that mask. What counts as recordable depends on the globals record_mode,
 * record_channel_mode and the recording option, so these must not change during a recording.
 */
#include "engine/palettes/palette_recording.h"

#include <algorithm>
#include <cstdio>
#include <initializer_list>
#include <utility>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/palettes/focus_target.h"
#include "engine/palettes/palette_editing.h"
#include "engine/palettes/palette_expansion.h"
#include "engine/palettes/palette_xyz.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"

// ---- What is recorded ----

namespace
{

// "Recording to Palettes"
enum PaletteRecordOption { RECORD_SELECTED_HEADS, RECORD_ALL_HEADS, RECORD_SUB_SELECTED_HEADS };

constexpr int merge_same_type = 16; // a record_channel_mode

bool option_decides()
{
    // In these modes the recording option decides. In any other mode only selected channels are
    // recorded, whether they are in the programmer or not.
    return record_channel_mode == 0 || record_channel_mode == 1 || record_channel_mode == merge_same_type;
}

bool option_asks_selection()
{
    return option_record_to_palettes == RECORD_SELECTED_HEADS ||
           option_record_to_palettes == RECORD_SUB_SELECTED_HEADS;
}

} // namespace

int prog_chan_recordable(const HeadRecord *record, int all)
{
    if (option_decides() && !(record->state & STATE_IN_PROGRAMMER))
        return 0;
    // Comes before the test of the selection, so `all` overrides the option but never brings in a
    // channel from outside the programmer.
    if (option_decides() && (all || !option_asks_selection()))
        return 1;
    // Subselection narrows the selection down in every mode while the option asks for it, not only
    // in the modes where the option decides.
    const bool left_out =
        option_record_to_palettes == RECORD_SUB_SELECTED_HEADS && (record->state & STATE_SUBSELECT_OUT);
    return (record->state & STATE_SELECTED) && !left_out;
}

int gcue_recordable(const GroupScene *element, int, int all)
{
    // A group that no longer exists is never recorded. For the others this mirrors
    // prog_chan_recordable, except that a subselection makes no difference to groups.
    if (!group_by_id(int(element->group)))
        return 0;
    if (option_decides() && (all || option_record_to_palettes == RECORD_ALL_HEADS))
        return 1;
    return (!option_decides() || option_asks_selection()) && group_is_selected(int(element->group));
}

namespace
{

using RecordedChannels = std::vector<HeadRecord *>;

RecordedChannels recordable_channels(const AttribMask &attributes, int all)
{
    // Keeps the order of patched_channels, which remove_channels and drop_partial_references rely
    // on.
    RecordedChannels channels;
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (bit_test(uint16_t(record->attribute), attributes) && prog_chan_recordable(record, all))
            channels.push_back(record);
    return channels;
}

// While a GroupValuesOnHeads lives, the values of the programmer's groups look like values of their heads.
class GroupValuesOnHeads
{
public:
    GroupValuesOnHeads()
    {
        Scene *values = prog_scene->groups ? gcue_expand_groups(prog_scene) : nullptr;
        for (uint32_t i = 0; values && i < values->channel_count; ++i) {
            const ChannelEntry &entry = values->channels[i];
            HeadRecord &record = head_table[entry.channel];
            // A head's own value wins over that of its group. As such a channel isn't saved in
            // `before`, the destructor leaves it in the programmer.
            if (record.state & STATE_IN_PROGRAMMER)
                continue;
            // Has to be saved before `set` overwrites level and link.
            before.push_back({entry.channel, record.prog_level, 0, record.prog_palette});
            set(entry);
            record.state |= STATE_IN_PROGRAMMER;
        }
        free_scene(values);
    }

    // Also takes back the link to the new palette that record_channels puts on these channels. The
    // groups get theirs from let_groups_refer instead.
    ~GroupValuesOnHeads()
    {
        for (const ChannelEntry &entry : before) {
            set(entry);
            head_table[entry.channel].state &= ~STATE_IN_PROGRAMMER;
        }
    }

    // A copy would restore the channels a second time when it is destroyed.
    GroupValuesOnHeads(const GroupValuesOnHeads &) = delete;

private:
    static void set(const ChannelEntry &entry)
    {
        head_table[entry.channel].prog_level = entry.value;
        head_table[entry.channel].prog_palette = entry.palette;
    }

    std::vector<ChannelEntry> before;
};

// ---- The new record ----

// Half a position or half a colour mix must not follow another palette while the other half stays.
void refer_wholly_or_not(int head, std::initializer_list<int> together, const AttribMask &mask)
{
    bool all_refer = true;
    for (int attribute : together) {
        // A head that lacks one of the channels has nothing to keep together, so its links stay.
        const int channel = head_attribute_channel(head, attribute);
        if (!channel)
            return;
        // Asks only whether each channel refers to some palette, not whether it is the same one.
        all_refer &= head_table[channel].prog_palette != 0;
    }
    if (all_refer)
        return;
    pal_xyz_leave(head);
    // Clears the links of all recorded channels of the same class, not just the ones tested. If
    // cyan refers to a palette and magenta doesn't, yellow loses its link too, while all levels
    // stay.
    const AttribMask &own_class = pal_class_mask(pal_type_of_attribute(*together.begin()));
    for (HeadRecord &channel : head_records(head))
        if (bit_test(uint16_t(channel.attribute), mask) && bit_test(uint16_t(channel.attribute), own_class))
            channel.prog_palette = 0;
}

void drop_partial_references(const RecordedChannels &channels, const AttribMask &mask)
{
    // Position and colour need separate marks because a head can have both. Each mark moves on
    // only at a channel of its own kind, so a head is still looked at for colour after it was
    // looked at for its aim.
    uint32_t last_aimed = 0; // each head is looked at once
    uint32_t last_coloured = 0;
    for (const HeadRecord *channel : channels) {
        const uint32_t head = channel->head_start;
        const bool mixes = channel->attribute >= ATTRIB_CYAN && channel->attribute <= ATTRIB_YELLOW;
        if (is_pan_or_tilt(*channel) && std::exchange(last_aimed, head) != head)
            refer_wholly_or_not(int(head), {ATTRIB_PAN, ATTRIB_TILT}, mask);
        if (mixes && std::exchange(last_coloured, head) != head)
            refer_wholly_or_not(int(head), {ATTRIB_CYAN, ATTRIB_MAGENTA, ATTRIB_YELLOW}, mask);
    }
}

Palette *new_named_palette(int id, const AttribMask &mask)
{
    Palette *palette = alloc_palette(0);
    if (!palette)
        return nullptr;
    palette->id = uint16_t(PALETTE_REF | id);
    // Ends the command line at the length of a palette name, as that text becomes the name.
    cmd_line[PALETTE_NAME_SIZE - 1] = 0;
    snprintf(palette->name, sizeof palette->name, "%.15s", cmd_line);
    // The icons read the levels in the programmer, so this has to run while GroupValuesOnHeads
    // lives; otherwise colours and gobos set through groups would be missed.
    if (pal_type(id) == PALETTE_COLOUR)
        palette->icon = pal_colour_icon_of_programmer(mask);
    else if (pal_type(id) == PALETTE_BEAM)
        palette->icon = pal_gobo_image_of_programmer(mask);
    return palette;
}

bool remove_channels(Palette **slot, const RecordedChannels &channels)
{
    // The binary search compares addresses, so `channels` must be in ascending order, which holds
    // while patched_channels runs through head_table by channel number. Entries of channels that
    // are no longer patched are dropped along the way.
    std::vector<ChannelEntry> kept;
    for (const ChannelEntry &entry : pal_entries(*slot))
        if (HeadRecord *record = head_patched_record(entry.channel);
            record && !std::binary_search(channels.begin(), channels.end(), record))
            kept.push_back(entry);
    return pal_store_entries(slot, kept);
}

// Outside the programmer a channel refers to nothing: no change of a palette would reach it there.
uint16_t link_of(const HeadRecord &channel, int recorded_id)
{
    // A link to the palette being recorded is left out, as its entry would follow itself.
    const bool refers = (channel.state & STATE_IN_PROGRAMMER) && channel.prog_palette != recorded_id;
    return refers ? channel.prog_palette : 0;
}

bool record_channels(Palette **slot, const RecordedChannels &channels,
                     const std::optional<FocusTarget> &target)
{
    const uint16_t id = (*slot)->id;
    const bool holds_points = (*slot)->flags & PALETTE_XYZ;
    // Made from the palette as it is before the merge below changes its entries.
    AimPoints points(**slot, channels, target);
    std::vector<ChannelEntry> entries;
    for (const HeadRecord *channel : channels) {
        // A palette that holds points needs pan and tilt values that fit them, so these don't come
        // straight from the programmer.
        const uint8_t value =
            holds_points && is_pan_or_tilt(*channel) ? points.value_for(*channel) : channel->prog_level;
        // An update changes only channels that the palette holds: with entries for channels 1 to
        // 10, recording 5 to 15 changes 5 to 10 and adds nothing.
        if (record_mode != RECORD_UPDATE || pal_ordered_entry(*slot, channel->index))
            entries.push_back({channel->index, value, 0, link_of(*channel, id)});
    }
    if (!pal_merge_entries(slot, entries))
        return false;
    if (points.came_from_host())
        (*slot)->flags &= ~PALETTE_TARGETS;
    // Must follow the gathering of the entries: link_of reads prog_palette, and if it were this
    // palette already, links to other palettes would be lost from the entries.
    if (record_mode == RECORD_NEW)
        for (HeadRecord *channel : channels)
            if (channel->state & STATE_IN_PROGRAMMER)
                channel->prog_palette = id;
    return true;
}

bool take_programmer_values(int id, const AttribMask &mask, int all, const std::optional<FocusTarget> &target)
{
    Palette **slot = pal_slot_by_id(id);
    // Has to live from before the channels are gathered until the values are stored; its
    // destructor then puts the heads back on every way out.
    const GroupValuesOnHeads group_values;
    // A removal ignores `all`, so it keeps to the heads that the option and the selection allow.
    const RecordedChannels channels = recordable_channels(mask, record_mode != RECORD_REMOVE && all);
    if (record_mode == RECORD_REMOVE) {
        if (!remove_channels(slot, channels))
            return false;
    } else {
        const bool is_new = !*slot;
        if (is_new && !(*slot = new_named_palette(id, mask)))
            return false;
        // Comes before the recording, which copies the links that are left into the entries.
        drop_partial_references(channels, mask);
        if (!record_channels(slot, channels, target)) {
            // A new palette that couldn't be filled is taken out of its slot again; one that
            // existed stays.
            if (is_new)
                free_palette(std::exchange(*slot, nullptr));
            return false;
        }
    }
    AttribMask changed = {};
    for (const HeadRecord *channel : channels)
        bit_set(uint16_t(channel->attribute), changed);
    // The generic values of these attributes came from the old entries. pal_build_extra keeps what
    // it finds, so without this they would never be renewed.
    pal_forget_generic_values(*slot, changed);
    return true;
}

// ---- What follows ----

// An update takes no new attributes, and a value that referred to the palette for one of them would be lost.
void let_groups_refer(const Palette &palette, const AttribMask &mask, int all)
{
    int position = 0;
    for (GroupScene *element = prog_scene->groups; element; element = element->next) {
        if (!gcue_recordable(element, position++, all))
            continue;
        for (GroupEntry &entry : element->entries) {
            // Tests the palette's attribute mask, so pal_update_attr_mask has to run first. Fanned
            // values are left alone, since a single link can't stand for a spread.
            if (!bit_test(entry.attribute, mask) || !bit_test(entry.attribute, palette.attributes) ||
                (entry.flags & (GENTRY_SET | GENTRY_FAN)) != GENTRY_SET)
                continue;
            entry.palette = int16_t(palette.id);
            // The value now comes from the palette, so the entry's own value and the flags that
            // described it are cleared.
            entry.value = 0;
            entry.flags &= ~(GENTRY_NO_VALUE | GENTRY_RANGE_TYPE);
            element->flags |= GELEMENT_CHANGED;
        }
    }
}

void note_target(Palette &palette, const std::optional<FocusTarget> &target)
{
    // A palette with points has its aim in these, and other types use the coordinates differently.
    if (pal_type(palette.id) != PALETTE_POSITION || (palette.flags & PALETTE_XYZ))
        return;
    // Also done without a new target, so that an old one doesn't stay on beside new pan and tilt
    // values.
    palette.flags &= ~PALETTE_TARGETS;
    if (!target)
        return;
    palette.flags |= target->is_point ? PALETTE_TARGET_POINT : PALETTE_TARGET_LINE;
    std::ranges::copy(target->ends, palette.coordinates);
}

void reach_other_heads(int id, const AttribMask &mask)
{
    // After a removal, filling the palette would bring back at once what was just removed.
    if (record_mode != RECORD_REMOVE) {
        // Filling comes first and keeps existing entries. The merge comes second and overwrites
        // them, so in that mode the programmer's values win for heads of the same type.
        if (pal_expands_to_other_heads(id))
            pal_fill_same_type(id, mask, 0);
        if (record_channel_mode == merge_same_type)
            pal_merge_programmer(id, mask);
    }
    // Looked up only now, after the steps above may have stored new entries.
    Palette *palette = pal_by_id(id);
    pal_update_attr_mask(palette);
    // The option has one bit for each type row: row 2 is tested by the bit of value 4. A palette
    // that already has generic values gets them renewed even if its bit is off.
    const bool is_default_palette = option_default_palettes >> pal_type_row(id) & 1;
    if (is_default_palette || palette->extra)
        pal_build_extra(palette);
}

void write_record_message(int id, bool existed)
{
    char name[PALETTE_NAME_SIZE];
    pal_name(name, id);
    const size_t size = sizeof load_progress_text;
    if (record_mode == RECORD_REMOVE)
        load_progress_text[0] = 0;
    else if (!existed)
        snprintf(load_progress_text, size, "Recorded Palette entry %s", name);
    else if (record_mode == RECORD_UPDATE)
        snprintf(load_progress_text, size, "Updated Palette entry %s", name);
    else
        snprintf(load_progress_text, size, "Merged into Palette entry %s", name);
}

} // namespace

int pal_record_entry(int id, const AttribMask &attributes, int all)
{
    Palette **slot = pal_slot_by_id(id);
    if (!slot || (!*slot && record_mode == RECORD_REMOVE))
        return 0;
    // Read before the recording puts a new palette into an empty slot, because the message depends
    // on it.
    const bool existed = *slot;
    pal_ensure_focus_line_data(slot);
    const std::optional<FocusTarget> target = pal_focus_target();
    // An active record filter replaces the attributes of the caller; the two are not combined.
    const AttribMask mask = record_filter.active ? record_filter.mask : attributes;

    ProgrammerEdit edit;
    // Only a removal can take values from groups that refer to the palette, so only then is a copy
    // of the old state kept. pal_leave_lost_values frees it, or the failure branch does.
    Palette *before = record_mode == RECORD_REMOVE ? pal_clone_with_room(*slot, 0) : nullptr;
    if (!take_programmer_values(id, mask, all, target)) {
        free_palette(before);
        return 0;
    }
    note_target(**slot, target);
    // Updates the attribute mask that let_groups_refer reads, so the two can't change places.
    reach_other_heads(id, mask);
    if (before)
        pal_leave_lost_values(slot, before);
    else
        let_groups_refer(**slot, mask, all);

    // Announced only when entries, target and mask are complete, so that others are told of the
    // finished palette.
    pal_announce_change(id);
    prog_changed();
    write_record_message(id, existed);
    return 1;
}
