#pragma once
// How records and removals get onto the links. Who changes an object calls its sender in show/edits/sync.h.
// Flags are SyncFlag: to the master means to the console at show_data_sync_ip.

#include <cstdint>
#include <cstdio>
#include <functional>

#include "engine/comms/sync/kinds.h"

struct StageItem;

// The buffer for records that will be sent with these flags; `room` gets its size. Null when no link would
// get them.
char *comms_sync_send_buffer(int flags, int *room);
int comms_sync_send_data(uint32_t object_id, uint32_t change_count, const char *payload, int length,
                         int flags, uint32_t sync_id, const char *name);
int comms_sync_send_remove_msg(int flags, int kind, uint32_t index, uint32_t change_count, uint32_t id);

using SyncWriter = std::function<void(FILE *file)>;

// Writes a record and sends it. 0 when nothing was sent.
int sync_send_record(const SyncWriter &write, uint32_t id, uint32_t change_count, int flags,
                     const char *name);
int sync_send_item_record(const StageItem *item, int flags);
// Tells one link the present state of an object, or that there is none.
int sync_send_state_to(int link, const SyncKindInfo &kind, uint32_t id, int flags);

// Sends the begin or the end of a bulk, to all followers when `link` is -1. During a bulk, followers put off
// whatever is derived from the patch.
int comms_send_bulk(int link, int bulk_flags);

int sync_users_changed(); // notes changed users in the undo journal, and tells a master's followers
int sync_send_users();

bool sync_has_followers();
int sync_own_direction(); // where this console's changes go: SYNC_TO_MASTER, SYNC_TO_SLAVES or nowhere

// The functions for the undo journal do nothing unless this console keeps one.
bool sync_keeps_journal();
bool sync_journal_record(const SyncWriter &write); // false when nothing was written
void sync_journal_removal(int kind, uint32_t id, uint32_t change_count);
