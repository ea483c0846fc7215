/*
 * Copies one head's programming to another head, or makes a new head on free channels and copies
 * to that. Both ways refuse while the programmer holds anything. Heads of one type are copied
 * channel by channel in record order; different types go through patch_copy_head_data, which pairs
 * channels by function. Cloning has to create the records and their virtual dimmer first, since
 * the programming needs channels to go to.
 */
#include "engine/patch/edit/head_copies.h"

#include <set>

#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/grids.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/channel_copies.h"
#include "engine/patch/edit/moving.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/items.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/edits/autosave.h"

namespace
{

constexpr char CLEAR_BEFORE_COPYING[] = "Programmer must be clear before copying heads";

// Copies the programming between two heads of one type, and between their virtual dimmers.
void copy_channels_in_turn(std::span<const HeadRecord> source, std::span<const HeadRecord> destination)
{
    const size_t count = std::min(source.size(), destination.size());
    for (size_t i = 0; i < count; ++i)
        channel_copy_everywhere(int(source[i].index), int(destination[i].index), 0, 0);
    // Several channels can share a virtual dimmer, so the set lets each destination dimmer be
    // copied to once. An index of 0 means that the channel has none.
    std::set<uint32_t> done;
    for (size_t i = 0; i < count; ++i) {
        const uint32_t from = source[i].vdim_channel, to = destination[i].vdim_channel;
        if (from && to && !chan_is_fine(source[i].chan_type) && done.insert(to).second)
            cues_copy_channel_checked(int(from), int(to), 0, 0);
    }
}

// Without `clear` the first used channel ends the loop before anything has been removed, so a
// refusal leaves the show unchanged.
bool make_way_for_copy(std::span<const HeadRecord> head, bool clear)
{
    for (const HeadRecord &record : head) {
        if (!patch_used_in_programming(int(record.index)))
            continue;
        if (!clear) {
            cmd_report("Target head used in programming already", 1);
            return false;
        }
        patch_remove_from_cues_and_palettes(int(record.index));
    }
    return true;
}

bool room_for_clone(int destination, int count)
{
    const char *refusal = nullptr;
    // The range is tested before the table is read, and in 64 bits so that a large destination
    // can't overflow. A slot without a personality still counts as taken if it is marked as an
    // extra channel.
    if (!chan_valid(destination) || !chan_valid(int64_t(destination) + count - 1))
        refusal = "DMX chan out of range";
    else if (std::any_of(head_table + destination, head_table + destination + count,
                         [](const HeadRecord &slot) {
                             return slot.personality || (slot.chan_type & CHAN_EXTRA_CHAN);
                         }))
        refusal = "Destination contains patched channels";
    if (refusal)
        cmd_report(refusal, 1);
    return !refusal;
}

void clone_records(std::span<const HeadRecord> source, int destination)
{
    // Starts one below the free number because a record with offset 0 adds 1. If 12 is free, the
    // first part gets 12 and a second part 13, up to HEAD_NUMBER_MAX.
    int number = patch_next_head_number(1) - 1;
    for (const HeadRecord &from : source) {
        HeadRecord &to = head_table[destination++];
        if (from.head_offset == 0) {
            number = std::min(number + 1, HEAD_NUMBER_MAX);
            // Adds 1 until the counter is full, so that it can't wrap round to 0.
            from.personality->use_count += from.personality->use_count < UINT16_MAX;
        }
        patch_record_copy(int(from.index), int(to.index));
        to.head_number = uint32_t(number);
        // The record was copied with the source's state. These corrections must follow
        // patch_record_copy, and come before head_list_insert sees the record.
        to.state &=
            ~(STATE_SELECTED | STATE_SUBSELECT_OUT | STATE_PARKED | STATE_HIGHLIGHT); // in no list yet
        std::ranges::fill(to.extra_address, 0);
        to.rdm_uid = 0; // the device stays with the source
        sync_mark_head_changed(int(to.index));
        head_list_insert(int(to.index));
    }
}

} // namespace

bool programmer_is_clear(const char *refusal)
{
    const bool clear = !prog_channels && !prog_scene->fx;
    if (!clear)
        cmd_report(refusal, 1);
    return clear;
}

int patch_copy_heads(int source, int destination, int clear)
{
    if (!programmer_is_clear(CLEAR_BEFORE_COPYING))
        return 0;
    const HeadRecord *from = head_patched_record(source);
    const HeadRecord *to = head_patched_record(destination);
    if (!from || !to) {
        cmd_report("No heads", 1);
        return 0;
    }
    // Any channel of a head may be given, so both are taken back to the head's first one. Two
    // channels of the same head then count as done.
    source -= from->head_offset;
    destination -= to->head_offset;
    if (source == destination)
        return 1;
    // The main part of a head stands for the whole head, any other part only for itself.
    const bool whole = head_main_index(source) == source && head_main_index(destination) == destination;
    const auto records = [whole](int head) { return whole ? head_all_records(head) : head_records(head); };
    const bool same_type = from->personality == to->personality;
    if (!same_type && ((from->personality->options | to->personality->options) & HEAD_OPTIONS_ELEMENTS)) {
        cmd_report("Can't copy between Before, After or Repeat Heads", 1);
        return 0;
    }
    if (!make_way_for_copy(records(destination), clear))
        return 0;

    const CueEntryBatch batch;
    if (same_type) {
        copy_channels_in_turn(records(source), records(destination));
    } else {
        // The zeros mean that FX entries are doubled and not moved, that the show is changed and
        // not the programmer, and that no single element is picked.
        patch_copy_head_data(source, destination, 0, 0, 0);
        for (HeadRecord &record : head_records(destination))
            record.colour = from->colour;
    }
    grids_follow_patch(); // the head has joined the other one's groups, and no rebuild of the patch follows
    show_mark_changed();
    host_refresh_all();
    return 1;
}

int patch_clone_head(int channel, int destination)
{
    if (!programmer_is_clear(CLEAR_BEFORE_COPYING))
        return 0;
    const auto source = head_all_records(channel);
    const int count = int(source.size());
    // Virtual heads can't be cloned, nor can heads with a record that lacks a personality. The
    // check for room comes last, as it reports its refusal to the user.
    if (!count || (source[0].state & STATE_VIRTUAL) ||
        !std::ranges::all_of(source, &HeadRecord::personality) || !room_for_clone(destination, count))
        return 0;

    const PatchBatch batch;
    clone_records(source, destination);
    host_heads_changed(destination, count);
    // The clone gets a virtual dimmer of its own if a channel of the source has one. This must
    // precede the copying, which also copies from dimmer to dimmer.
    if (std::ranges::any_of(source, &HeadRecord::vdim_channel) &&
        !patch_add_vdim(head_main_index(destination), 0)) {
        patch_unpatch_head(destination, 1); // nobody could dim this clone
        patch_rebuild_soon();
        return 0;
    }
    patch_note_new_head(destination);
    for (const HeadRecord &part : source) // the part with the stage item needn't be the first
        if (part.head_offset == 0)
            item_duplicate_for_head(part.index, uint32_t(destination) + part.index - source[0].index);
    copy_channels_in_turn(source, head_all_records(destination));
    show_mark_changed();
    head_names_refresh();
    host_refresh_all();
    return 1;
}
