#pragma once
// Calls from edits, protocols and show files to the code with the links to consoles, visualisers, media
// servers and RDM devices: engine/comms, engine/dmxnet/rdm and engine/services.

#include <cstdint>
#include <cstdio>

struct PersonRange;

// ---- Consoles (engine/comms) ----

extern uint16_t net_tx_inhibit;     // not 0: nothing is sent to other hosts
extern uint16_t multi_console_mode; // consoles that share the channels of one show; 0 in both programs
extern uint32_t comms_state_flags;  // COMMS_STATE_*

constexpr uint32_t COMMS_STATE_SYNCED = 0x04;
constexpr uint32_t COMMS_STATE_SECOND_BUFFER = 0x10;
constexpr uint32_t COMMS_STATE_RESYNC = 0x20;
constexpr uint32_t COMMS_STATE_RESYNC_WAITS = 0x40;
constexpr uint32_t COMMS_STATE_NO_USER_SYNC = 0x200;

void comms_announce(int flags); // with one of the low four bits set, only over Art-Net
int comms_on_console_announce(const uint8_t *record);
void comms_update_console_info(const uint8_t *record);
int comms_send_console_info();
int comms_peer_in_last_modified_mode();
void comms_close_all(); // ends all links, and makes none until comms_reopen
void comms_reopen();

// The home console of engine/comms/home.h, in a status file.
void comms_write_home(FILE *file);
void comms_forget_home(); // call it before a status file is read
// Takes what a record of this kind says of the home console.
void comms_read_home(const char *kind, FILE *file);

int zrep_open_socket(int force); // 1 when it is open
void show_identity_renew();      // gives the present show a new identity, and tells linked peers

// The user who is logged in on the console of link `number` - 1; with 0, on this console. 0 = nobody.
int comms_console_user(int number);

// ---- An outside visualiser, which can take over the patch (engine/comms/citp_link.h) ----

constexpr uint32_t EXTERNAL_VIS_SEND_PATCH = 4; // patched and unpatched heads are announced
extern uint32_t external_vis_mode;
void citp_send_patch(int first_channel);
void citp_send_unpatch(int first_channel);

// ---- RDM devices ----

int rdm_cable_position(uint64_t uid); // from 1; 0 = not known
int rdm_get_address_mode();
int rdm_readdress_to_head();    // 1 when a request was queued
int rdm_propose_repatch();      // asks through host_rdm_message
void rdmresp_rebuild_checked(); // now, or as soon as the head index is loaded

// ---- Media servers (engine/services) ----

void media_mark_heads(); // marks the heads that are layers of a media server
// Where the thumbnails of a server lie, in PATH_FIELD_SIZE characters; 0 when it has no such folder.
int media_thumb_dir(int server, char *path);
// The banks or images behind the values of a media head's channel, as ranges. Null when the head is no layer
// of a media server. With `request` the server is asked for their pictures.
const PersonRange *media_value_label(int index, int *count, int request, int value);
const char *media_thumb_slot(int code); // the thumbnail behind a range's icon code, empty when there is none
