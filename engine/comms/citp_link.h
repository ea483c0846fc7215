#pragma once
// The link to an outside visualiser, which can take over the patch.

#include <cstdint>

constexpr uint32_t EXTERNAL_VIS_SEND_PATCH = 4; // patched and unpatched heads are announced

extern uint32_t external_vis_mode;

void citp_send_patch(int first_channel);
void citp_send_unpatch(int first_channel);

int citp_is_open();
int citp_request_snapshot(uint32_t icon_id); // its picture becomes that icon later
