#pragma once
// The messages of consoles that only Sceniva acts on, or acts on in its own way.

#include <cstdint>
#include <cstdio>

#include "engine/comms/message_fields.h"

extern FILE *comms_log; // null, unless opened to debug a link: then it gets the records that come

int comms_on_sync_data(int link, const CommsMessage &message);
int comms_on_sync_remove(int link, const CommsMessage &message);
int comms_on_master_patch_changed(int link, const CommsMessage &message);
int comms_on_save_show(int link, const CommsMessage &message);

void comms_choose_buffers(); // by vis_view_flags
int comms_on_view_state(int link, const CommsMessage &message);
int comms_on_snapshot_request(int link, const CommsMessage &message);
int comms_on_focus_line(int link, const CommsMessage &message);
int comms_rx_file_changed(uint32_t icon_id);
