#include "engine/patch/edit/moving.h"

#include <cstdio>
#include <cstring>

#include "engine/patch/addresses.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/highlight.h"
#include "engine/patch/special_heads.h"
#include "engine/comms/citp_link.h"
#include "engine/comms/sync.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/programming.h"
#include "engine/patch/head_records.h"
#include "engine/patch/items/items.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/queries.h"
#include "engine/programmer/command_line.h"
#include "engine/programmer/selection.h"
#include "engine/showfile/options.h"

std::vector<uint32_t> moving_heads;

namespace
{

int move_aside_cursor = 1;

uint32_t shifted(uint32_t link, int distance)
{
    return link ? uint32_t(std::max(int(link) + distance, 0)) : 0;
}

// Everything that belongs to the head. What belongs to the slot, such as its place in the lists, stays.
void copy_record(const HeadRecord &from, HeadRecord &to)
{
    const HeadRecord slot = to;
    const int distance = int(to.index) - int(from.index);
    to = from;
    to.index = slot.index;
    to.head_start = shifted(from.head_start, distance);
    to.source_channel = shifted(from.source_channel, distance);
    to.fine_channel = shifted(from.fine_channel, distance);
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

// What the next rebuild would find, for the edits that come before it.
void follow_in_map(int source, int destination)
{
    const HeadRecord &head = head_table[destination];
    uint32_t &indexed = head_number_index[std::min<uint32_t>(head.head_number, HEAD_NUMBER_MAX)];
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
    const bool selected =
        any_is(STATE_SELECTED); // any channel: the first one may be of a kind that is never selected
    if (selected)
        sel_remove_head(source);
    {
        ProgrammerEdit edit;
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
        const int i = destination > source ? count - 1 - step : step;
        HeadRecord &from = head_table[source + i];
        HeadRecord &to = head_table[destination + i];
        repeated |= (from.chan_type & CHAN_EXTRA_CHAN) != 0; // another head is repeated there, and stays
        copy_record(from, to);
        head_list_insert(destination + i);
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
    if (repeated)
        patch_refresh_links();
    if (parked) {
        park_update_playback();
        park_update_playback2();
    }
    if (selected)
        sel_add_head(destination);
    sync_patch_edited();
    return 1;
}

// Can the head at `index` be moved out of the way? 1 = yes, else the result of the move.
int ask_to_clear(const HeadRecord &record, int mode)
{
    const bool has_output = !(record.chan_type & CHAN_UNPATCHED);
    if (mode == MOVE_KEEP_KNOWN && has_output && !head_table[head_start_index(int(record.index))].rdm_uid)
        return 0;
    if (record.chan_type & CHAN_USER_BLOCKED) {
        cmd_report("Destination channels can not be moved by current User", 1);
        return 0;
    }
    if (has_output && mode == MOVE_REFUSE) {
        cmd_report("Destination channels in use", 1);
        return 0;
    }
    return mode == MOVE_ASK ? patch_confirm_move_aside(record) : 1;
}

} // namespace

int patch_confirm_move_aside(const HeadRecord &record)
{
    constexpr int yes_or_no = 3;
    if ((record.chan_type & CHAN_UNPATCHED) ||
        std::ranges::count(moving_heads, head_table[head_main_index(int(record.index))].head_number))
        return 1;
    cue_entries_apply(); // the show may run on while the question stands
    char question[200];
    snprintf(question, sizeof question,
             option_unpatch_moved_aside ? "Unpatch head(s) %s no %i at this address?  Are you sure?"
                                        : "Move aside head(s) %s no %i at this address?  Are you sure?",
             record.name, int(record.head_number));
    return host_confirm(yes_or_no, question);
}

// Asks about every head in the way before the first one is touched.
int patch_clear_destination(int start, int destination, int count, int mode)
{
    // A slot may be a further address of a head that stands elsewhere.
    const auto holder_of = [](int i) {
        return head_table[i].personality ? &head_table[i] : patch_extra_owner(i);
    };
    int asked = 0;
    for (int i = destination; i < destination + count; ++i) {
        const HeadRecord *holder = holder_of(i);
        if (!holder || is_inside(int(holder->index), start, count))
            continue;
        const int head = head_start_index(int(holder->index));
        if (std::exchange(asked, head) == head && !(holder->chan_type & CHAN_USER_BLOCKED))
            continue;
        if (const int answer = ask_to_clear(*holder, mode); answer != 1)
            return answer;
    }
    for (int i = destination; i < destination + count; ++i)
        patch_release_extra_slot(i);
    if (patch_move_all_aside(destination, count, destination, destination + count - 1, start))
        return 1;
    cmd_report("Destination contains patched channels", 1);
    return 0;
}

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

int patch_move_head(int channel, int destination, int mode)
{
    if (!sync_may_edit()) {
        cmd_report("Not supported in Slave mode", 1);
        return 0;
    }
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    const int part = channel - record->head_offset;
    const int start = head_start_index(part);
    const int count = int(head_all_records(part).size());
    destination = chan_valid(destination) ? destination + start - part : 0;
    if (!chan_valid(destination) || !chan_valid(int64_t(destination) + count - 1)) {
        cmd_report("DMX chan out of range", 1);
        return 0;
    }
    const PatchBatch batch;
    if (const int answer = patch_clear_destination(start, destination, count, mode); answer != 1)
        return answer;
    if (!prog_is_empty())
        prog_clear_head(part);
    if (destination == start) {
        patch_rebuild_soon();
        return head_mark_moved(start);
    }
    for (HeadRecord &moving : head_all_records(start))
        if (!(moving.state & STATE_VDIM_RECORD))
            moving.chan_type &= ~CHAN_UNPATCHED;
    return patch_move_head_records(start, destination);
}

int patch_move_head_records(int channel, int destination)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    const int start = head_start_index(channel);
    const int distance = destination - channel;
    host_log_debug("Moving head %u from %i-%i to %i-%i", record->head_number, (start - 1) / 512 + 1,
                   (start - 1) % 512 + 1, (start + distance - 1) / 512 + 1, (start + distance - 1) % 512 + 1);

    std::vector<int> parts;
    for (const HeadRecord &part : head_all_records(start))
        if (part.personality && part.head_offset == 0)
            parts.push_back(int(part.index));
    if (distance > 0)
        std::reverse(parts.begin(), parts.end());
    const PatchBatch batch;
    int moved = 0;
    for (int part : parts)
        moved |= patch_move_block(part, part + distance);
    return moved;
}

namespace
{

struct SlotRun {
    int first, last;
};

// Free slots in a row between two indices, none of them inside a barred run.
int find_room(int from, int to, int count, const std::vector<SlotRun> &barred)
{
    int start = from;
    for (int i = from; i < to; ++i) {
        const HeadRecord &slot = head_table[i];
        if (slot.personality || (slot.chan_type & CHAN_EXTRA_CHAN) ||
            std::ranges::any_of(barred, [i](SlotRun run) { return i >= run.first && i <= run.last; }))
            start = i + 1;
        else if (i - start + 1 == count && address_splits_head(start, count))
            start = int(address_index(address_universe(i), 1));
        else if (i - start + 1 == count)
            return start;
    }
    return 0;
}

int find_room_aside(int cursor, int count, const std::vector<SlotRun> &barred)
{
    const int room = find_room(chan_valid(cursor) ? cursor : 1, channel_count, count, barred);
    return room ? room : find_room(1, channel_count, count, barred);
}

} // namespace

int patch_move_all_aside(int start, int count, int first, int last, int own)
{
    std::vector<SlotRun> barred = {{first, last}};
    std::vector<std::pair<int, int>> moves; // a head and its room
    for (int i = start; i < start + count; ++i) {
        const int head = head_start_index(i);
        if (!head_table[i].personality || (own && head == own) ||
            (!moves.empty() && moves.back().first == head))
            continue;
        const int size = int(head_all_records(i).size());
        const int room =
            find_room_aside(moves.empty() ? move_aside_cursor : moves.back().second, size, barred);
        if (!room)
            return 0;
        barred.push_back({room, room + size - 1});
        moves.emplace_back(head, room);
    }
    if (moves.empty())
        return 1;
    const PatchBatch batch;
    return std::ranges::all_of(
        moves, [=](const auto &move) { return patch_move_aside(move.first, first, last, move.second); });
}

int patch_move_aside(int channel, int first, int last, int start)
{
    if (!head_patched_record(channel))
        return 0;
    const int head = head_start_index(channel);
    const int count = int(head_all_records(channel).size());
    const int room = find_room_aside(start ? start : move_aside_cursor, count, {{first, last}});
    if (!room)
        return 0;
    move_aside_cursor = room;
    const PatchBatch batch;
    if (!patch_move_head_records(head, room))
        return 0;
    if (option_unpatch_moved_aside)
        head_mark_unpatched(room);
    return room + channel - head;
}
