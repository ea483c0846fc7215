#pragma once
// Links between consoles: finding them and following one. What an edit must tell them is in sync.h.
// IPv4 words hold the first octet in the lowest byte.

#include "engine/show/edits/links.h"
#include "engine/show/edits/sync.h"

#include <cstdint>

class QString;

extern uint16_t net_sync_stopped; // 1 = no links, no sync
constexpr int MULTI_CONSOLE_TABLE_SIZE = 800;
extern uint8_t multi_console_table[MULTI_CONSOLE_TABLE_SIZE];
extern uint32_t vis_view_flags; // VIS_VIEW_*
extern uint32_t vis_projection; // what the visualiser's views show: a Vis::ProjectionType ...
extern uint16_t vis_source;     // ... of a Vis::Source

constexpr uint32_t VIS_VIEW_UP = 0x1; // a visualiser is up
constexpr uint32_t VIS_VIEW_SECOND_BUFFER =
    0x2;                                  // live levels come in dmx_second_buffer, the preview in the other
constexpr uint32_t VIS_VIEW_LINKED = 0x4; // as a console's peer
constexpr uint32_t VIS_VIEW_SPLIT = 0x8;  // live and preview side by side

constexpr int CONSOLE_INFO_COUNT = 15;

struct ConsoleInfo {
    uint64_t last_seen; // engine tick, 0 = empty
    uint32_t ip;
    uint32_t flags; // 0x01, 0x40 may be followed; 0x02 remote access on; 0x10 remote control off
    char name[17];
    char show_file[161];
    uint32_t session;
    uint16_t user;
    uint16_t ready;
    uint16_t hardware;
    uint16_t version;
    uint32_t show;   // its show_identity, 0 = not told
    uint64_t called; // the tick of the first call that it hasn't answered, 0 = none
    struct {
        char text[17];
        uint64_t heard;
    } names[2];      // that its address told last
    uint64_t shared; // the tick when it last told them in turn
};

extern ConsoleInfo console_info[CONSOLE_INFO_COUNT];
constexpr double CONSOLE_LOST_TICKS = 333.333;  // so long a console may be silent
constexpr double CONSOLE_CALL_TICKS = 166.6665; // so long a call waits for an answer

extern void (*comms_answer_announcement)(uint32_t ip); // only a console sets it
void comms_drop_silent_consoles(double ticks);
void comms_age_console_table();     // once a second, for a program that doesn't follow a console
uint32_t comms_find_console_ip();   // of those that may be followed, 0 = none
uint32_t comms_console_to_follow(); // 0 = none
uint32_t comms_own_address();       // by which the followed console is linked, 0 = none
int comms_console_label(uint32_t address, char *buffer); // "NAME 10.0.0.1", or 0 and an empty text
const ConsoleInfo *comms_console_info(uint32_t address); // null when it isn't known
void comms_note_call(uint32_t address, bool answered);
bool comms_address_is_shared(const ConsoleInfo &console); // by two consoles, which `names` are of
bool comms_is_mute(uint32_t address);                     // it is heard, but has been called in vain
void comms_forget_console_show(uint32_t address);         // until the console names it again
int comms_is_known_console(uint32_t address);             // and of this console's session
int comms_console_has_show(uint32_t session, int user, uint32_t address);
void comms_console_name(uint32_t address, char (&name)[sizeof ConsoleInfo::name]); // empty when unknown

void comms_init();
// Every tick: the links, then the show of the console that is followed. Neither blocks.
void comms_service();
void comms_sync_request_poll();
void comms_request_resync();                           // not synced until everything was checked again
int comms_has_non_master_link();                       // to a console that isn't a visualiser itself
uint32_t comms_is_linked_non_master(uint32_t address); // the address when it is such a one, else 0
// Another program of this computer is linked to it, perhaps another user's. A console takes one link from an
// address.
bool comms_is_taken_here(uint32_t address);
uint32_t comms_master_ip();   // the first linked visualiser, 0 = none
int comms_min_peer_version(); // 0 without links

void comms_drop_all(); // closes every link; the next service run makes new ones

void kftp_stop(); // ends what kftp_start began

// These go to all links but the one whose message is being handled, and give 1 when there was one.
// `operation` is a HeadSelectOperation.
int comms_send_head_select_all(int head, int operation);
// An item's move or turn, by metres or degrees.
int comms_send_item_move_all(uint32_t item, int turn, int with_children, int second_flag, float x, float y,
                             float z);
bool comms_moves_are_answered();                   // what the console made of them is in the tables
int comms_send_file_changed_all(uint32_t icon_id); // a snapshot is there to be fetched
int comms_send_view_state();                       // vis_projection, vis_source and vis_view_flags
// The visualiser's focus line; flag 1: a point.
int comms_send_type44_all(uint32_t active, uint16_t flags, float x, float y, float z, float y_rotation,
                          float z_rotation, float length);

// Gets a file of another console. Waits for it, on any thread. 0 when there is none; then the target stays.
// Sets `unsaved` when this computer's disk was to blame.
int kftp_get_file(const QString &path, uint32_t console_ip, const QString &target, bool *unsaved = nullptr);
bool comms_show_is_unsaved(); // the followed console's show can't be fetched for that reason
