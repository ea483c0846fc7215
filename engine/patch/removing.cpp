/*
 * Takes heads out of the table, and switches the DMX output of heads that stay in it. Unpatching
 * first settles which records belong together and whether programming forbids it, then informs
 * everything that still needs the filled records, and only then clears them. It sets patch_changed
 * instead of rebuilding, so several heads can go before one patch_rebuild_if_changed. Switching
 * the output only changes flags and leaves the records in place.
 */
#include "engine/foundation/host/host.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/index/index.h"
#include "engine/show/edits/lamps_back.h"
#include "engine/show/edits/links.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/addresses.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

namespace
{

// The records that go when the head is unpatched. A record that has lost its head goes alone.
std::span<HeadRecord> records_to_remove(int index)
{
    HeadRecord &record = head_table[index];
    if (record.chan_type & CHAN_MULTI_HEAD) {
        const auto parts = head_all_records(index);
        return parts.empty() ? std::span<HeadRecord>(&record, 1) : parts;
    }
    // The offset is tested against the records found: a record with offset 5 whose head has only 4
    // records is not among them, and is removed alone.
    const auto records = head_records(index - record.head_offset);
    return record.head_offset < records.size() ? records : std::span<HeadRecord>(&record, 1);
}

void clear_extra_addresses(HeadRecord &head)
{
    for (int slot = 0; slot < HEAD_EXTRA_ADDRESSES; ++slot) {
        // The mark is taken away while the record still holds the address, as the call needs it.
        if (head.extra_address[slot])
            patch_extra_unmark(&head, int(head.extra_address[slot]), slot);
        head.extra_address[slot] = 0;
    }
}

void release_personality(Personality &personality)
{
    // A count at its upper limit stands for an unknown number of heads, and is left to the next recount.
    if (personality.use_count && personality.use_count < UINT16_MAX && --personality.use_count == 0)
        headidx_mark_loaded();
}

} // namespace

// Returns 0 when nothing is patched at the index or programming holds the head. Any channel of the
// head will do as index.
int patch_unpatch_head(int index, int force)
{
    if (!head_patched_record(index))
        return 0;
    // On a console that may not edit, the request goes out as a command and its result is
    // returned; nothing is changed here.
    if (!sync_may_edit())
        return comms_forward_command(1, 0, PATCH_COMMAND_UNPATCH, index, force, 0, 0, 0, 0, nullptr, nullptr,
                                     0);

    const auto records = records_to_remove(index);
    // Kept in a variable because the host is told about the removal after the records have been
    // cleared.
    const int first = int(records[0].index);
    // Every record is checked, together with the virtual dimmer linked to it, so a fixture whose
    // dimmer alone is in a cue is refused too.
    if (!force && std::any_of(records.begin(), records.end(), [](const HeadRecord &record) {
            return patch_used_in_programming(int(record.index)) ||
                   (record.vdim_channel && patch_used_in_programming(int(record.vdim_channel)));
        })) {
        cmd_report("Head used in programming", 1);
        return 0;
    }

    // This and the two calls below it have to come before the loop, while the records still
    // describe the head.
    if (!morph_in_progress && (records[0].state & (STATE_VDIM_RECORD | STATE_VIRTUAL)) == STATE_VDIM_RECORD)
        vdim_hand_over_lamp(first, 0);
    if (external_vis_mode == EXTERNAL_VIS_SEND_PATCH)
        citp_send_unpatch(first);
    // A dimmer that came by itself is nobody's to patch again.
    lamps_gone(first, int(records.size()), force || vdim_came_by_itself(records[0]));

    bool repeats_other = false; // the slots remain another head's further address
    for (HeadRecord &record : records) {
        if (!record.personality)
            continue;
        // Noted before the record is cleared, since the flag goes with it.
        repeats_other |= (record.chan_type & CHAN_EXTRA_CHAN) != 0;
        // Placing raises the personality's count once per head, so only the first record lowers
        // it.
        if (record.head_offset == 0) {
            clear_extra_addresses(record);
            release_personality(*record.personality);
        }
        head_list_remove(int(record.index));
        head_record_clear(int(record.index));
        sync_mark_head_changed(int(record.index));
    }

    if (repeats_other)
        patch_refresh_links();
    patch_changed = true;
    host_heads_removed(first, int(records.size()));
    sync_patch_edited();
    host_refresh_all();
    return 1;
}

// ---- Heads with and without DMX output ----

namespace
{

// Works on all records of the head, whichever channel is given. STATE_SILENCED is cleared in both
// directions. The links are refreshed after the flags, because they depend on them.
int set_unpatched(int index, bool unpatched)
{
    const auto records = head_all_records(index);
    if (records.empty())
        return 0;
    for (HeadRecord &record : records) {
        record.chan_type = unpatched ? record.chan_type | CHAN_UNPATCHED : record.chan_type & ~CHAN_UNPATCHED;
        record.state &= ~STATE_SILENCED;
        sync_mark_head_changed(int(record.index));
    }
    host_heads_changed(int(records[0].index), int(records.size()));
    patch_refresh_links_of_head(index);
    sync_patch_edited();
    return 1;
}

} // namespace

int head_mark_moved(int index)
{
    return set_unpatched(index, false);
}

int head_mark_unpatched(int index)
{
    return set_unpatched(index, true);
}

void patch_mark_universe_unpatched(int universe)
{
    if (universe < 0 || universe >= universe_count)
        return;
    // Universes count from 0 here but from 1 in address_index, so universe 0 is passed as 1.
    const int first = int(address_index(universe + 1, 1));
    for (int index = first; index < first + CHANNELS_IN_UNIVERSE; ++index)
        if (head_start_index(index) == index)
            head_mark_unpatched(index);
}
