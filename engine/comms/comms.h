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
constexpr uint32_t VIS_VIEW_LINKED = 0x4; // the visualiser is linked to a console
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
    uint32_t show;   // show_identity of the console's show, 0 = not told
    uint64_t called; // the tick of the first call that the console hasn't answered, 0 = none
    struct {
        char text[17];
        uint64_t heard;
    } names[2];      // the last two names that the console's address has announced
    uint64_t shared; // the tick when the address last announced both names in turn
};

extern ConsoleInfo console_info[CONSOLE_INFO_COUNT];
constexpr double CONSOLE_LOST_TICKS = 333.333;  // a console that is silent for longer counts as gone
constexpr double CONSOLE_CALL_TICKS = 166.6665; // a call that isn't answered within this time was in vain

extern void (*comms_answer_announcement)(uint32_t ip); // null in all programs but consoles
void comms_drop_silent_consoles(double ticks);
void comms_age_console_table();     // once a second, for a program that doesn't follow a console
uint32_t comms_find_console_ip();   // a console that may be followed, 0 = none
uint32_t comms_console_to_follow(); // 0 = none
uint32_t comms_own_address();       // this computer's address on the link to the followed console, 0 = none
int comms_console_label(uint32_t address, char *buffer); // "NAME 10.0.0.1", or 0 and an empty text
const ConsoleInfo *comms_console_info(uint32_t address); // null when no console is known at this address
void comms_note_call(uint32_t address, bool answered);
// True when two consoles use this address, each with one of `names`.
bool comms_address_is_shared(const ConsoleInfo &console);
bool comms_is_mute(uint32_t address); // the console is heard, but hasn't answered calls
// Forgets which show the console has, until the console names it again.
void comms_forget_console_show(uint32_t address);
int comms_is_known_console(uint32_t address); // heard, and in the same session as this program
int comms_console_has_show(uint32_t session, int user, uint32_t address);
void comms_console_name(uint32_t address, char (&name)[sizeof ConsoleInfo::name]); // empty when unknown

void comms_init();
// Call this every tick. Serves the links, then fetches the show of the followed console. Neither blocks.
void comms_service();
void comms_sync_request_poll();
// Checks everything again; until then the show doesn't count as synced.
void comms_request_resync();
// True when a console is linked that isn't a visualiser itself.
int comms_has_non_master_link();
// `address` if a console that isn't a visualiser is linked there, else 0.
uint32_t comms_is_linked_non_master(uint32_t address);
// True when another program on this computer, perhaps another user's, is linked to the console at `address`.
// A console takes only one link from an address.
bool comms_is_taken_here(uint32_t address);
uint32_t comms_master_ip();   // the first linked visualiser, 0 = none
int comms_min_peer_version(); // 0 without links

void comms_drop_all(); // closes every link; the next service run makes new ones

void kftp_stop(); // ends what kftp_start began

// The functions comms_send_..._all send on all links but the one whose message is being handled, and give 1
// when there was one. `operation` is a HeadSelectOperation.
int comms_send_head_select_all(int head, int operation);
// An item's move or turn, by metres or degrees.
int comms_send_item_move_all(uint32_t item, int turn, int with_children, int second_flag, float x, float y,
                             float z);
// True when the console has handled all moves, and the tables have what came of them.
bool comms_moves_are_answered();
int comms_send_file_changed_all(uint32_t icon_id); // tells that the picture of this icon can be fetched
int comms_send_view_state();                       // sends vis_projection, vis_source and vis_view_flags
// The visualiser's focus line; flag 1: a point.
int comms_send_type44_all(uint32_t active, uint16_t flags, float x, float y, float z, float y_rotation,
                          float z_rotation, float length);

// Gets a file from another console, and waits for it; any thread may call this. 0 when the file didn't come:
// then `target` stays as it was. Sets `unsaved` when this computer's disk was to blame.
int kftp_get_file(const QString &path, uint32_t console_ip, const QString &target, bool *unsaved = nullptr);
bool comms_show_is_unsaved(); // this computer's disk can't take the followed console's show
