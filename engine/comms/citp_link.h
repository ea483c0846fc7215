#pragma once
// The link to an outside visualiser, which can take over the patch: one CITP connection.

#include <cstdint>

struct MsexPacket;

constexpr uint32_t EXTERNAL_VIS_SEND_PATCH = 4; // patched and unpatched heads are announced

extern uint32_t external_vis_mode;
extern uint32_t citp_snapshot_icon; // what the next picture becomes, 0 = nothing

int citp_connect(uint32_t address, int port, int milliseconds); // waits so long for it
int citp_poll_broadcast(); // finds nobody: visualisers announce themselves by multicast
int citp_is_open();
int citp_link_socket();
void citp_close(const char *reason);
int citp_capture_in_use(); // the show is made for such a visualiser

int citp_link_send(MsexPacket *packet); // a failure closes the link
void citp_link_send_rest();
void citp_send_patch(int first_channel);
void citp_send_unpatch(int first_channel);
int citp_request_snapshot(uint32_t icon_id); // its picture becomes that icon later
