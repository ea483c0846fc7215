/*
 * Moves patched heads to other channels by carrying their records across head_table one at a time.
 * patch_move_head_records finds the parts of a head and hands each to patch_move_block, which runs
 * move_part and asks for a rebuild of the patch. move_part checks the destination, copies and
 * clears each record, then brings back what depends on positions: number index, repeats, parking
 * and selection. copy_record keeps what belongs to a slot rather than a head, and
 * patch_record_copy uses it alone.
 */
#include "engine/patch/edit/moving.h"

#include <cstdio>
#include <cstring>

#include "engine/show/heads/addresses.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/highlight.h"
#include "engine/patch/special_heads.h"
#include "engine/show/edits/sync.h"
#include "engine/foundation/host/host.h"
#include "engine/show/cues/programming.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/items.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/links.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"

namespace
{

// Moves a link by the distance that its record travels, so that it still points inside the same
// head. 0 means no link and stays 0; 101 with a distance of 20 becomes 121.
uint32_t shifted(uint32_t link, int distance)
{
    return link ? uint32_t(std::max(int(link) + distance, 0)) : 0;
}

// Copies everything that belongs to the head. What belongs to the slot, such as its place in the lists,
// stays.
void copy_record(const HeadRecord &from, HeadRecord &to)
{
    const HeadRecord slot = to;
    const int distance = int(to.index) - int(from.index);
    to = from;
    to.index = slot.index;
    to.head_start = shifted(from.head_start, distance);
    to.source_channel = shifted(from.source_channel, distance);
    to.fine_channel = shifted(from.fine_channel, distance);
    // The list bit tells whether this slot is linked, so it goes with the kept next_patched, not
    // with the copied head.
    to.state = (from.state & ~STATE_IN_PATCH_LIST) | (slot.state & STATE_IN_PATCH_LIST);

    to.next_patched = slot.next_patched;
    to.next_prog = nullptr;
    to.next_selected = nullptr;
    to.order_pos = 0;
    to.work_link = 0;
    to.vdim_channel = slot.vdim_channel;
    to.work_time = slot.work_time;
    to.owner_number = slot.owner_number;
    to.level_scale = slot.level_scale;
    to.level_scale_b = slot.level_scale_b;
    to.level_scale_c = slot.level_scale_c;
    to.change_serial = slot.change_serial;
    to.change_origin = slot.change_origin;
}

bool is_inside(int index, int first, int count)
{
    return index >= first && index < first + count;
}

// Updates head_number_index at once, for edits that come before the next rebuild of the patch.
void follow_in_map(int source, int destination)
{
    const HeadRecord &head = head_table[destination];
    uint32_t &indexed = head_number_index[std::min<uint32_t>(head.head_number, HEAD_NUMBER_MAX)];
    // Only an entry that still points at the old place is changed, so another head that the index
    // names for the same number keeps it.
    if (int(indexed) == source)
        indexed = head.index;
}

// Moves one plain part. Channels go in the order in which none lands on one that is still to go.
int move_part(int source, int destination)
{
    const auto records = head_records(source);
    const int count = int(records.size());
    if (!count || !chan_valid(destination) || !chan_valid(destination + count - 1))
        return 0;
    if (source == destination)
        return 1;
    // Slots of the part itself don't count as taken, so a move may overlap its old place, such as
    // 10-13 to 12-15.
    for (int i = destination; i < destination + count; ++i) {
        if (!is_inside(i, source, count) && head_table[i].personality) {
            cmd_report("Destination contains patched channels", 1);
            return 0;
        }
    }
    const auto any_is = [&records](uint32_t state) {
        return std::any_of(records.begin(), records.end(),
                           [state](const HeadRecord &record) { return record.state & state; });
    };
    // A dimmer that moves leaves its lamp where it is, selected and lit.
    const bool dims_lamp = any_is(STATE_VDIM_RECORD);
    const SelectionEdit selection_edit;
    const ProgrammerEdit programmer_edit;
    // The copy drops next_selected, so for such a dimmer the selection is noted here in its order,
    // with the moved records already at their new places.
    std::vector<HeadRecord *> selection;
    for (HeadRecord *record = dims_lamp ? selected_heads : nullptr; record; record = record->next_selected)
        selection.push_back(is_inside(int(record->index), source, count) ? record + destination - source
                                                                         : record);
    const bool selected =
        any_is(STATE_SELECTED); // any channel: the first one may be of a kind that is never selected
    if (selected)
        sel_remove_head(source);
    // copy_record takes the state bits along but drops next_prog, so programmer values are cleared
    // while the source still holds them. A dimmer of a lamp has them handed over in the loop below
    // instead.
    if (!dims_lamp) {
        for (const HeadRecord &record : records) {
            if (record.state & (STATE_IN_PROGRAMMER | STATE_PROG_FX)) {
                prog_clear_channel(int(record.index));
                prog_changed();
            }
        }
    }
    const bool parked = any_is(STATE_PARKED);
    if (external_vis_mode == EXTERNAL_VIS_SEND_PATCH)
        citp_send_unpatch(source);

    channels_move_range(source, destination, count);
    bool repeated = false;
    for (int step = 0; step < count; ++step) {
        // Moving 10-12 to 11-13 copies 12 to 13 first, then 11 to 12, then 10 to 11. From the
        // front, 10 would overwrite 11 before that was copied.
        const int i = destination > source ? count - 1 - step : step;
        HeadRecord &from = head_table[source + i];
        HeadRecord &to = head_table[destination + i];
        repeated |= (from.chan_type & CHAN_EXTRA_CHAN) != 0; // the slot stays another head's further address
        copy_record(from, to);
        if (dims_lamp)
            prog_hand_over_channel(source + i, destination + i);
        head_list_insert(destination + i);
        // copy_record kept the slot's own value, but in a move this link goes with the head.
        to.vdim_channel = from.vdim_channel;
        vdim_links_changed |= to.vdim_channel != 0;
        head_list_remove(source + i);
        head_record_clear(source + i);
        std::fill(std::begin(from.extra_address), std::end(from.extra_address), 0);
        sync_mark_head_changed(int(from.index));
        sync_mark_head_changed(int(to.index));
        repeated |= std::any_of(std::begin(to.extra_address), std::end(to.extra_address),
                                [](uint32_t address) { return address != 0; });
    }

    follow_in_map(source, destination);
    host_heads_moved(source, destination);
    host_heads_removed(source, count);
    host_heads_changed(destination, count);
    if (external_vis_mode == EXTERNAL_VIS_SEND_PATCH)
        citp_send_patch(destination);
    // Records that repeat a head name its channels, and a copied record may carry the repeat mark
    // away from its slot. Marking all repeats anew settles both.
    if (repeated)
        patch_refresh_links();
    if (parked) {
        park_update_playback();
        park_update_playback2();
    }
    if (selected && dims_lamp)
        sel_select_records(selection);
    else if (selected)
        sel_add_head(destination);
    sync_patch_edited();
    return 1;
}

} // namespace

void patch_record_copy(int from, int to)
{
    copy_record(head_table[from], head_table[to]);
    sync_patch_edited();
}

int patch_move_block(int source, int destination)
{
    const PatchBatch batch;
    const int moved = move_part(source, destination);
    if (moved)
        patch_rebuild_soon();
    return moved;
}

int patch_move_head_records(int channel, int destination)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    const int start = head_start_index(channel);
    // Measured from the given channel, not from the head's start: with channel 105 of a head at
    // 101 and destination 205, the head goes to 201.
    const int distance = destination - channel;
    host_log_debug("Moving head %u from %i-%i to %i-%i", record->head_number, (start - 1) / 512 + 1,
                   (start - 1) % 512 + 1, (start + distance - 1) / 512 + 1, (start + distance - 1) % 512 + 1);

    std::vector<int> parts;
    for (const HeadRecord &part : head_all_records(start))
        if (part.personality && part.head_offset == 0)
            parts.push_back(int(part.index));
    // Going up, the last part leaves first, so that no part finds the next one still in its way.
    if (distance > 0)
        std::reverse(parts.begin(), parts.end());
    const PatchBatch batch;
    int moved = 0;
    for (int part : parts)
        moved |= patch_move_block(part, part + distance);
    return moved;
}
