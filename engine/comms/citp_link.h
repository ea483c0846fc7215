#pragma once
// The link to an outside visualiser, which can take over the patch: one CITP connection.

#include <cstdint>

#include "engine/show/edits/links.h"

struct MsexPacket;

extern uint32_t citp_snapshot_icon; // the icon that the visualiser's next picture becomes, 0 = none

int citp_connect(uint32_t address, int port, int milliseconds); // waits at most `milliseconds`
int citp_poll_broadcast(); // always 0: visualisers announce themselves by multicast
int citp_is_open();
int citp_link_socket();
void citp_close(const char *reason);
int citp_capture_in_use(); // whether universes go out by CITP, or the show file is named "capture"

int citp_link_send(MsexPacket *packet); // a failure closes the link
void citp_link_send_rest();
int citp_request_snapshot(uint32_t icon_id); // the visualiser's picture becomes this icon later
