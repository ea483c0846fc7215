// Edits of the patch only mark their records. They go out together, when the edit is whole.

#include <QScopedValueRollback>
#include <vector>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync.h"
#include "engine/comms/sync/sending.h"
#include "engine/cues/cues.h"
#include "engine/palettes/groups/groups.h"
#include "engine/palettes/palettes.h"
#include "engine/patch/heads.h"
#include "engine/personality/personality.h"
#include "engine/showfile/records/head_record.h"

// Gathers edits to patched heads and passes them on as one batch. Marking a head sets SYNC_CHANGED
// on its record and raises heads_are_due; sync_send_marked_heads later collects those records and
// clears the marks. The batch runs in a fixed order: personalities, heads, then the groups,
// palettes and cues that were marked. With followers it is framed as a bulk; without them it still
// runs if a journal is kept.
uint32_t patch_change_count = 1;

namespace
{

// Also raised by sync_patch_edited, which marks no record, so true doesn't promise that there is a
// head to send.
bool heads_are_due;

// One that was loaded for these heads has to get there before them.
void send_new_personality(Personality *personality)
{
    if (personality && personality->sync_state != int32_t(SYNC_STATE_AHEAD))
        sync_personality_changed(personality);
}

void send_head(HeadRecord &record, int flags)
{
    ++record.change_serial;
    record.change_origin = -1;
    // With change_serial at 4, the record moves on to 5 and the message carries 6.
    const uint32_t count = record.change_serial + 1; // see SyncCounter
    int sent;
    if (record.personality) {
        const auto write = [&record](FILE *file) { show_write_head(file, &record); };
        sent = sync_send_record(write, record.index, count, flags, "head");
        sync_journal_record(write);
    } else {
        sent = comms_sync_send_remove_msg(flags, SYNC_KIND_HEAD, record.index, count, 0);
        sync_journal_removal(SYNC_KIND_HEAD, record.index, record.change_serial);
    }
    record.sync_flags &= ~(SYNC_CHANGED | SYNC_FAILED);
    // With flags at 0 there was nobody to send to, so a missing send isn't a failure.
    if (flags && !sent)
        record.sync_flags |= SYNC_FAILED;
}

// Removing or moving a head changes those that hold it, and only marks them.
void send_marked_programming()
{
    for (Group *group : group_table) {
        if (group && group->change_flags & CHANGE_TO_SEND) {
            group->change_flags &= ~CHANGE_TO_SEND;
            sync_group_changed(group);
        }
    }
    for (auto &table : palette_tables) {
        for (Palette *palette : table) {
            if (palette && palette->state & CHANGE_TO_SEND) {
                palette->state &= ~CHANGE_TO_SEND;
                sync_palette_changed(palette);
            }
        }
    }
    cues_send_marked();
}

} // namespace

void sync_mark_head_changed(int index)
{
    head_table[index].sync_flags |= SYNC_CHANGED;
    heads_are_due = true;
}

void sync_patch_edited()
{
    ++patch_change_count;
    heads_are_due = true;
}

void sync_patch_changed()
{
    ++patch_change_count;
    CommsDraft(COMMS_CHANGE_COUNTS)
        .u16(10, SYNC_TO_SLAVES | SYNC_PATCH_CHANGED)
        .u32(20, patch_change_count)
        .send_where(comms_link_follows);
}

void sync_send_marked_heads()
{
    const int flags = master_active && sync_has_followers() ? SYNC_TO_SLAVES : 0;
    // Returning here leaves heads_are_due and the marks as they are, so a later call can still
    // deal with them.
    if (!head_table || (!flags && !sync_keeps_journal()))
        return;
    heads_are_due = false;
    std::vector<HeadRecord *> marked;
    for (int index = 1; chan_valid(index); ++index)
        if (head_table[index].sync_flags & SYNC_CHANGED)
            marked.push_back(&head_table[index]);
    if (marked.empty())
        return;

    if (flags)
        comms_send_bulk(-1, COMMS_BULK_BEGIN);
    // Every personality goes ahead of the first head, and element_person ahead of the personality
    // that points to it.
    for (const HeadRecord *record : marked) {
        if (record->personality) {
            send_new_personality(record->personality->element_person);
            send_new_personality(record->personality);
        }
    }
    for (HeadRecord *record : marked)
        send_head(*record, flags);
    send_marked_programming();
    if (flags)
        comms_send_bulk(-1, COMMS_BULK_END);
}

void sync_send_due_heads()
{
    if (heads_are_due)
        sync_send_marked_heads();
}

void sync_forget_marked_changes()
{
    const QScopedValueRollback applying(sync_applying, true);
    sync_send_marked_heads();
    // Needed as well, because sync_send_marked_heads returns before this step when no head is
    // marked.
    send_marked_programming();
}
