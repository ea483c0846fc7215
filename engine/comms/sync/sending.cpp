/*
 * Turns changes of show objects into messages for other consoles and into entries of the undo
 * journal. A record is written once, straight into the message buffer of the first link that the
 * flags address, and then goes from there to each addressed link. The flags choose the receivers:
 * the followed console, the followers or nobody. The journal is written separately, by calling the
 * same kind of writer with the journal's file instead of null.
 */
#include "engine/comms/sync/sending.h"

#include <vector>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"
#include "engine/comms/show_identity.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/records/record_file.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/items/items.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/records/item_record.h"

namespace
{

constexpr int RECORD_ROOM = COMMS_BUFFER_SIZE - 40;

// SYNC_TO_MASTER is tested first and wins when both directions are set. Flags with neither
// direction match no link, so a console that is neither slave nor master sends nothing.
bool is_addressed(int link, int flags)
{
    if (!comms_link_has_same_show(link))
        return false;
    if (flags & SYNC_TO_MASTER)
        return link == comms_followed_link();
    return flags & SYNC_TO_SLAVES && comms_link_follows(link) &&
           !(flags & SYNC_NOT_TO_ORIGIN && link == comms_current_link);
}

int send_to_addressed(const CommsDraft &draft, int flags)
{
    return draft.send_where([flags](int link) { return is_addressed(link, flags); });
}

char *record_area(int link)
{
    return reinterpret_cast<char *>(comms_start_message(link, COMMS_SYNC_DATA)) + COMMS_SYNC_RECORDS_AT;
}

// Writes records into `area` and gives their length, 0 when they don't fit.
int write_records(char *area, const SyncWriter &write)
{
    rf_open_memory_write(area, RECORD_ROOM);
    // A null file makes the writer put its text into the memory opened above. The length has to be
    // read before that memory is let go below.
    write(nullptr);
    const size_t length = rf_memory_length();
    rf_open_memory_write(nullptr, 0);
    return int(length);
}

// The id travels twice: its low 16 bits at 20 and the whole of it at 24. For 0x12345 these are
// 0x2345 and 0x12345.
CommsDraft data_draft(uint32_t object_id, uint32_t change_count, std::string_view records, int flags,
                      uint32_t sync_id)
{
    CommsDraft draft(COMMS_SYNC_DATA, COMMS_SYNC_OVERHEAD + int(records.size()));
    draft.u16(10, flags).u32(12, object_id).u32(16, change_count).u16(20, uint16_t(sync_id));
    draft.u16(22, option_show_format).u32(24, sync_id).raw(COMMS_SYNC_RECORDS_AT, records);
    return draft;
}

// An `id` of 0 means that `index` is the whole id. tell_removal relies on this: for object 0x12345
// the field at 14 holds only 0x2345, and the one at 24 keeps all of it.
CommsDraft removal_draft(int flags, int kind, uint32_t index, uint32_t change_count, uint32_t id)
{
    constexpr int length = 40;
    CommsDraft draft(COMMS_SYNC_REMOVE, length);
    draft.u16(10, flags)
        .u16(12, kind)
        .u16(14, uint16_t(index))
        .u32(20, change_count)
        .u32(24, id ? id : index);
    return draft;
}

} // namespace

// ---- Messages --------------------------------------------------------------------------------------------

char *comms_sync_send_buffer(int flags, int *room)
{
    for (int link = 0; link < COMMS_LINKS; ++link) {
        if (is_addressed(link, flags)) {
            *room = RECORD_ROOM;
            return record_area(link);
        }
    }
    *room = 0;
    return nullptr;
}

int comms_sync_send_data(uint32_t object_id, uint32_t change_count, const char *payload, int length,
                         int flags, uint32_t sync_id, const char *name)
{
    log_printf(LEVEL_DEBUG,
               flags & SYNC_TO_MASTER ? "Slave send %s sync %i, ct %i" : "Master send %s sync %i, ct %i",
               name, int(sync_id), int(change_count));
    return send_to_addressed(data_draft(object_id, change_count, {payload, size_t(length)}, flags, sync_id),
                             flags);
}

int comms_sync_send_remove_msg(int flags, int kind, uint32_t index, uint32_t change_count, uint32_t id)
{
    return send_to_addressed(removal_draft(flags, kind, index, change_count, id), flags);
}

int comms_send_bulk(int link, int bulk_flags)
{
    CommsDraft draft(COMMS_BULK);
    draft.u16(10, bulk_flags);
    return link < 0 ? draft.send_where(comms_link_follows) : draft.send(link);
}

// ---- Records ---------------------------------------------------------------------------------------------

int sync_send_record(const SyncWriter &write, uint32_t id, uint32_t change_count, int flags, const char *name)
{
    int room;
    char *area = comms_sync_send_buffer(flags, &room);
    const int length = area ? write_records(area, write) : 0;
    return length && comms_sync_send_data(id, change_count, area, length, flags, id, name);
}

int sync_send_item_record(const StageItem *item, int flags)
{
    // A count of 0 would say that there is no such item, so an item that was never counted goes
    // out as 1.
    return sync_send_record([item](FILE *file) { show_write_item(file, item); }, item->id,
                            std::max(item->change_count, 1u), flags, "item");
}

// The link is given, so the flags don't pick a receiver here; they only travel in the message.
int sync_send_state_to(int link, const SyncKindInfo &kind, uint32_t id, int flags)
{
    const SyncCounter counter = kind.counter(id);
    // `write` wants an object that exists, so a missing one is answered with a removal before any
    // record is begun.
    if (!counter)
        return removal_draft(flags, kind.kind, id, 0, 0).send(link);
    char *area = record_area(link);
    const int length = write_records(area, [&](FILE *file) { kind.write(file, id); });
    return length && data_draft(id, counter.get(), {area, size_t(length)}, flags, id).send(link);
}

bool sync_has_followers()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_follows(link))
            return true;
    return false;
}

int sync_own_direction()
{
    // A slave reports to its master even if master_active is set too.
    return is_slave ? SYNC_TO_MASTER : master_active ? SYNC_TO_SLAVES : 0;
}

// ---- The undo journal ------------------------------------------------------------------------------------

bool sync_keeps_journal()
{
    return !is_slave && undo_journal;
}

// Whether the undo journal can be written. Preparing it can fail and close it.
static bool journal_is_ready()
{
    if (sync_keeps_journal())
        undo_journal_prepare();
    return sync_keeps_journal();
}

bool sync_journal_record(const SyncWriter &write)
{
    if (!journal_is_ready())
        return false;
    rf_scrambled_out = false;
    const long before = ftell(undo_journal);
    write(undo_journal);
    // The writer gives no result, so the file position tells whether it wrote anything. On false,
    // tell_change notes a removal instead.
    return ftell(undo_journal) != before;
}

void sync_journal_removal(int kind, uint32_t id, uint32_t change_count)
{
    if (!journal_is_ready())
        return;
    undo_write_value_record(undo_journal, kind, id, change_count);
}
