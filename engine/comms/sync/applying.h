#pragma once
// Records and removals that come from other consoles, or from the undo journal. Flags are SyncFlag.

#include <cstdint>
#include <cstdio>

#include "engine/comms/sync/kinds.h"

struct CommsMessage;

extern bool sync_bulk_in_progress;
// True when a link has closed within a bulk: half of an edit is here until the next sync.
extern bool sync_bulk_was_cut;
extern bool sync_reconfigure_pending; // heads or personalities have come since show_configure_after_load

// Handlers of messages with records, removals and bulks. Each gives 1 when the show took the message.
int sync_apply_data_message(int link, const CommsMessage &message);
int sync_apply_remove_message(int link, const CommsMessage &message);
int comms_on_bulk(int link, const CommsMessage &message);

// Records and removals, taken out of their messages. A master also tells its followers what became of an
// edit.
int sync_apply_payload(uint32_t object_id, uint32_t change_count, const char *payload, int length, int flags,
                       uint32_t id, int format);
int sync_apply_remove(int flags, int kind, uint32_t id, uint32_t change_count);
// Reads the record whose letter was just read. 0 when it is refused.
int sync_apply_record(FILE *file, int flags, char letter, uint32_t id, uint32_t change_count);

// Brings what is derived from the patch up to date, once for all that has come. An open bulk puts it off.
void sync_settle();
void sync_link_closed(int link); // ends the bulk that came over this link

// Whether records can be read without leaving a broken head or item in the show. `id` is the object's.
bool sync_records_are_sound(const char *payload, int length, uint32_t id, int format);
