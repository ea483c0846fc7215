/*
 * Turns the live programmer into a snapshot and back. A capture copies channel values into entries
 * that two chains run through, programmed and selected, and gives the snapshot a scene of its own
 * with FX and group values. While a snapshot waits, the correcting functions rewrite the channel,
 * group and palette ids in it, so that a full restore can look channels and groups up as they are
 * now and skip what is gone. Restoring sets states and values first, then the selection, and links
 * FX to their channels last.
 */
#include "engine/undo/snapshot.h"

#include <algorithm>
#include <set>
#include <span>
#include <vector>

#include "engine/foundation/vocabulary/product.h"
#include "engine/palettes/palette_editing.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/programming.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo_record.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"

namespace
{

using EntryLink = UndoEntry *UndoEntry::*;

// Copies a list of channels into the snapshot. An entry may be in both chains; entries in neither are left
// from earlier snapshots.
UndoEntry *capture_chain(UndoRecord &snapshot, const HeadRecord *first, HeadRecord *HeadRecord::*next,
                         EntryLink next_entry)
{
    UndoEntry *chain = nullptr;
    // `link` is the pointer to fill next, so the chain keeps the order of the list, and an empty
    // list gives null.
    UndoEntry **link = &chain;
    for (const HeadRecord *record = first; record; record = record->*next) {
        // The entry is found by the channel's index, so a channel in both lists fills one entry
        // twice with equal values; only the next pointers differ.
        UndoEntry &entry = snapshot.entries[record->index];
        entry.index = record->index;
        entry.state = record->state;
        entry.sync_flags = record->sync_flags;
        entry.palette = record->prog_palette;
        entry.level = record->prog_level;
        entry.fade_time = record->prog_fade_time;
        entry.delay_time = record->prog_delay_time;
        *link = &entry;
        link = &(entry.*next_entry);
    }
    *link = nullptr;
    return chain;
}

// The entries of a run of channels, each once, though it may be in both chains.
std::vector<UndoEntry *> entries_of(const UndoRecord &snapshot, int first, int count)
{
    std::vector<UndoEntry *> entries;
    const auto collect = [&](UndoEntry *chain, EntryLink next) {
        // The subtraction is unsigned, so one comparison tests both ends of the run. With first 10
        // and count 5, index 14 gives 4 and is taken, while index 9 wraps to 4294967295 and is
        // not.
        for (UndoEntry *entry = chain; entry; entry = entry->*next)
            if (entry->index - uint32_t(first) < uint32_t(count))
                entries.push_back(entry);
    };
    collect(snapshot.first_prog, &UndoEntry::next_prog);
    collect(snapshot.first_selected, &UndoEntry::next_selected);
    // Sorting the pointers puts the two finds of a shared entry side by side for unique(). Left in
    // twice, a moved channel would be shifted twice.
    std::ranges::sort(entries);
    entries.erase(std::unique(entries.begin(), entries.end()), entries.end());
    return entries;
}

void copy_scene(Scene &from, Scene &to)
{
    std::ranges::copy(from.time_words, to.time_words);
    fxi_free_list(&to);
    fxi_copy_list(&from, &to);
    gcue_clear(&to);
    gcue_copy_list(&from, &to); // group values that are recorded already are copied, too
}

// The bits of a channel's state that undo restores. The others belong to the patch, which may have changed.
constexpr uint32_t STATE_OF_PROGRAMMER = STATE_IN_PROGRAMMER | STATE_TIMED | STATE_SUBSELECT_OUT |
                                         STATE_OWN_TIMES | STATE_PROG_WORK | STATE_FADE_CURVE_MASK |
                                         STATE_COPIED;

// Returns the channels that are still patched. Selecting them and giving them their FX comes later.
std::vector<HeadRecord *> restore_states(const UndoEntry *first, EntryLink next)
{
    std::vector<HeadRecord *> records;
    for (const UndoEntry *entry = first; entry; entry = entry->*next) {
        HeadRecord *record = head_patched_record(entry->index);
        if (!record)
            continue;
        // Bits inside the mask come from the entry, the others stay as the patch has them. If the
        // mask were 0x0F, a record with 0xA3 and an entry with 0x5C would give 0xAC.
        record->state = (record->state & ~STATE_OF_PROGRAMMER) | (entry->state & STATE_OF_PROGRAMMER);
        record->sync_flags = entry->sync_flags;
        records.push_back(record);
    }
    return records;
}

// Rebuilds the list of programmed channels in the snapshot's order. `records` must be what
// restore_states returned for the same chain: the last channel and the count are taken from it,
// and both functions skip the same unpatched channels. Five entries with two unpatched give a list
// and a count of three.
void restore_values(const UndoRecord &snapshot, const std::vector<HeadRecord *> &records)
{
    HeadRecord **link = &prog_channels;
    for (const UndoEntry *entry = snapshot.first_prog; entry; entry = entry->next_prog) {
        HeadRecord *record = head_patched_record(entry->index);
        if (!record)
            continue;
        record->prog_level = uint8_t(entry->level);
        record->prog_palette = entry->palette;
        if (entry->palette) // the palette may have changed since the snapshot
            pal_value_for_channel(&record->prog_level, int(record->index), entry->palette);
        record->prog_fade_time = entry->fade_time;
        record->prog_delay_time = entry->delay_time;
        *link = record;
        link = &record->next_prog;
    }
    *link = nullptr;
    prog_channels_last = records.empty() ? nullptr : records.back();
    prog_channel_count = uint32_t(records.size());
}

void link_fx_channels()
{
    // Removal waits until the walk is over, because it may change the instances and parts that are
    // being walked.
    std::vector<int> unpatched;
    for (WaveInst *instance = prog_scene->fx; instance; instance = instance->next) {
        // The parts of these instances hold group ids in `channel`, and looking those up as
        // channels would mark unrelated lamps.
        if (instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS)
            continue;
        for (const WavePart &part : std::span(instance->parts, instance->part_count)) {
            if (HeadRecord *record = head_patched_record(part.channel)) {
                record->prog_fx = instance;
                record->state |= STATE_PROG_FX;
            } else if (part.channel) {
                unpatched.push_back(int(part.channel));
            }
        }
    }
    for (int channel : unpatched)
        fxi_remove_channel(prog_scene, channel);
}

void drop_fx_of_missing_groups()
{
    // A group can occur in several instances, so the set has it removed once, and only after the
    // walk.
    std::set<int> missing;
    for (const WaveInst *instance = prog_scene->fx; instance; instance = instance->next)
        if (fx_inst_on_groups(instance))
            for (const WavePart &part : std::span(instance->parts, instance->part_count))
                if (!group_by_id(int(part.channel)))
                    missing.insert(int(part.channel));
    for (const int group : missing)
        fxi_remove_group(prog_scene, group);
}

// Groups without a place in the snapshot's selection get order 0, which also deselects those made
// since. The counter is updated after the orders it depends on, and a first group that no longer
// exists becomes 0.
void restore_selected_groups(const UndoRecord &snapshot)
{
    for (int id = 1; id <= GROUP_MAX; ++id)
        if (group_table[id])
            group_table[id]->selection_order = snapshot.group_order[id];
    group_update_selection_counter();
    group_set_first_selected(group_by_id(snapshot.first_selected_group) ? snapshot.first_selected_group : 0);
}

// Subtracting the offset leads from any channel of a head to its first one: channels 10, 11 and 12
// with offsets 0, 1 and 2 all give 10 and are announced once. Only neighbours are compared, so the
// order 10, 20, 11 announces head 10 twice.
void announce_heads(const std::vector<HeadRecord *> &records)
{
    uint32_t last_head = 0;
    for (const HeadRecord *record : records)
        if (const uint32_t head = record->index - record->head_offset; head != last_head)
            sync_head_programmer_changed(int(last_head = head));
}

} // namespace

void undo_move_channels(UndoRecord &snapshot, int first, int new_first, int count)
{
    // Entries keep their place in the array and only their index changes, so afterwards the two
    // can differ. A move downwards works through wrapping: from 20 to 5 adds 4294967281, which
    // takes 15 away.
    for (UndoEntry *entry : entries_of(snapshot, first, count))
        entry->index += uint32_t(new_first - first);
    for (WaveInst *instance = snapshot.scene.fx; instance; instance = instance->next)
        fx_inst_move_channels(first, new_first, count, instance);
}

void undo_drop_channels(UndoRecord &snapshot, int first, int count)
{
    // The entry stays linked in its chains with index 0, so the chains need no repair and its
    // place still counts as used.
    for (UndoEntry *entry : entries_of(snapshot, first, count))
        entry->index = 0;
    for (int channel = first; channel < first + count; ++channel)
        fxi_remove_channel(&snapshot.scene, channel);
}

void undo_follow_lamps(UndoRecord &snapshot, const LampsBack &lamps)
{
    // Starting at 1 leaves out entries that were dropped earlier. Each entry comes once, so now()
    // is not applied to its own result.
    for (UndoEntry *entry : entries_of(snapshot, 1, channel_count))
        entry->index = lamps.now(entry->index);
    for (WaveInst *instance = snapshot.scene.fx; instance; instance = instance->next)
        if (!fx_inst_on_groups(instance))
            for (WavePart &part : std::span(instance->parts, instance->part_count))
                part.channel = lamps.now(part.channel);
    // Parts that now() turned into channel 0 are taken out together, after all instances have been
    // translated.
    fxi_remove_channel(&snapshot.scene, 0);
}

// The selection order moves along with the id: if group 3 has order 2 and becomes group 7, slot 7
// gets 2 and slot 3 gets 0. `from` and `to` must differ, since the slot of `from` is cleared last.
void undo_set_group(UndoRecord &snapshot, int from, int to)
{
    if (to) {
        scene_renumber_group(snapshot.scene, from, to);
        snapshot.group_order[to] = snapshot.group_order[from];
    } else {
        scene_forget_group(snapshot.scene, from);
    }
    snapshot.group_order[from] = 0;
    if (snapshot.first_selected_group == from)
        snapshot.first_selected_group = uint16_t(to);
}

namespace
{

// Finds unused entries for further channels. Moved channels don't stand at their own index, so any entry that
// no chain uses will do.
class FreeEntries
{
public:
    explicit FreeEntries(UndoRecord &snapshot) : snapshot(snapshot), used(size_t(channel_count))
    {
        // The place in the array counts here, not entry->index, which a move may have changed.
        for (const UndoEntry *entry = snapshot.first_prog; entry; entry = entry->next_prog)
            used[size_t(entry - snapshot.entries)] = true;
        for (const UndoEntry *entry = snapshot.first_selected; entry; entry = entry->next_selected)
            used[size_t(entry - snapshot.entries)] = true;
    }

    // Returns null when no entry is left. `next` only goes forward, so an entry is not handed out
    // twice although `used` isn't updated.
    UndoEntry *take()
    {
        while (next < used.size() && used[next])
            ++next;
        return next < used.size() ? &snapshot.entries[next++] : nullptr;
    }

private:
    UndoRecord &snapshot;
    std::vector<bool> used;
    size_t next = 1;
};

} // namespace

// Adds values of single channels that have none yet.
static void add_channels(UndoRecord &snapshot, const std::vector<LampValue> &values)
{
    if (values.empty())
        return;
    std::set<uint32_t> programmed, left_out;
    for (const UndoEntry *entry = snapshot.first_prog; entry; entry = entry->next_prog)
        programmed.insert(entry->index);
    // A channel that is selected but not programmed will now have two entries. restore_states runs
    // over the programmed chain second and overwrites the state, so the new entry must carry this
    // bit too.
    for (const UndoEntry *entry = snapshot.first_selected; entry; entry = entry->next_selected)
        if (entry->state & STATE_SUBSELECT_OUT)
            left_out.insert(entry->index);
    FreeEntries room(snapshot);
    for (const auto &[channel, value] : values) {
        // A channel's own programmed value wins over the one offered here, and without a free
        // entry the value is left out.
        UndoEntry *entry = programmed.count(channel) ? nullptr : room.take();
        if (!entry)
            continue;
        const bool timed = value.time.delay || value.time.fade;
        const uint32_t state = STATE_IN_PROGRAMMER |
                               (left_out.count(channel) ? uint32_t(STATE_SUBSELECT_OUT) : 0) |
                               (timed ? STATE_OWN_TIMES | value.time.flags : 0);
        *entry = {snapshot.first_prog, nullptr,     channel,         state,           0,
                  value.palette,       value.level, value.time.fade, value.time.delay};
        snapshot.first_prog = entry;
        ++snapshot.prog_channel_count;
    }
}

void undo_give_to_lamps(UndoRecord &snapshot, int group)
{
    GroupScene *element = gcue_find(&snapshot.scene, group);
    if (!element)
        return;
    // Attributes and values are read while the element still exists. The comparison after the
    // removal then finds the channels that lost their value, and `before` supplies what they had.
    const AttribMask attributes = gcue_set_attributes(element);
    const std::vector<ChannelValue> before = gcue_values(&snapshot.scene, attributes);
    gcue_remove(&snapshot.scene, element);
    std::vector<LampValue> values;
    for (uint32_t channel : gcue_lost_channels(&snapshot.scene, attributes, before))
        values.push_back({channel, before[channel]});
    add_channels(snapshot, values);
}

void undo_keep_values_of(UndoRecord &snapshot, int palette, const AttribMask &attributes)
{
    std::vector<LampValue> values;
    gcue_leave_palette(&snapshot.scene, palette, attributes, values);
    add_channels(snapshot, values);
}

void undo_set_palette(UndoRecord &snapshot, int from, int to)
{
    const auto reference = uint16_t(PALETTE_REF | from);
    // Only the programmed chain is searched, because restore_values reads palettes from no other.
    // Without a reference it uses the captured level as it is.
    for (UndoEntry *entry = snapshot.first_prog; entry; entry = entry->next_prog)
        if (entry->palette == reference)
            entry->palette = to ? uint16_t(PALETTE_REF | to) : 0; // the value stays
    if (to)
        pal_replace_refs_in(&snapshot.scene, from, to);
}

void undo_capture(UndoRecord &snapshot)
{
    snapshot.first_selected =
        capture_chain(snapshot, selected_heads, &HeadRecord::next_selected, &UndoEntry::next_selected);
    snapshot.first_prog =
        capture_chain(snapshot, prog_channels, &HeadRecord::next_prog, &UndoEntry::next_prog);
    snapshot.prog_channel_count = prog_channel_count;
    snapshot.prog_times_pending = prog_times_pending;
    snapshot.highlight_state = highlight_state;
    snapshot.first_selected_group = first_selected_group;
    snapshot.sub_selection = sub_selection;
    copy_scene(*prog_scene, snapshot.scene);
    // Ids without a group get 0, so nothing from an earlier capture remains in a reused snapshot.
    for (int id = 1; id <= GROUP_MAX; ++id)
        snapshot.group_order[id] = group_table[id] ? group_table[id]->selection_order : 0;
}

static void restore_lamps(const UndoRecord &snapshot)
{
    // The selected chain goes first, so that the programmed entry decides for a channel that has
    // one in each chain.
    const auto selected = restore_states(snapshot.first_selected, &UndoEntry::next_selected);
    const auto programmed = restore_states(snapshot.first_prog, &UndoEntry::next_prog);
    restore_values(snapshot, programmed);
    sel_select_records(selected);
    announce_heads(selected);
    announce_heads(programmed);
}

// Only FX are taken from the snapshot's scene; the programmer's own time words and group values
// stay.
void undo_restore_lamps(UndoRecord &snapshot)
{
    restore_lamps(snapshot);
    fxi_free_list(prog_scene);
    fxi_copy_list(&snapshot.scene, prog_scene);
    drop_fx_of_missing_groups();
    link_fx_channels();
}

// The programmer must be empty because only channels in the snapshot are written. Another
// programmed channel would drop off the list but keep its state bits. Missing groups are removed
// from the programmer's copy, which leaves the snapshot unchanged.
void undo_restore_snapshot(UndoRecord &snapshot)
{
    restore_lamps(snapshot);
    prog_times_pending = snapshot.prog_times_pending;
    highlight_state = snapshot.highlight_state;
    sub_selection = snapshot.sub_selection;
    restore_selected_groups(snapshot);
    copy_scene(snapshot.scene, *prog_scene);
    gcue_drop_missing_groups(prog_scene);
    drop_fx_of_missing_groups();
    link_fx_channels();
}

bool undo_restore_selection(const UndoRecord &snapshot)
{
    // All records are looked up before anything is selected, so that a failure can't leave half a
    // selection.
    std::vector<HeadRecord *> records;
    for (const UndoEntry *entry = snapshot.first_selected; entry; entry = entry->next_selected) {
        records.push_back(head_patched_record(entry->index));
        if (!records.back())
            return false;
    }
    sel_select_records(records);
    restore_selected_groups(snapshot);
    return true;
}
