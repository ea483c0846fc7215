// The functions of the engine that have two bodies, and here all of them are declared. Sceniva follows a
// console and shows the stage: its bodies are in sceniva/enginebuild. Vendrel, the tools and the engine's
// tests take those of engine/variants, where the engine owns its show as on a console.
#pragma once

#include <cstdint>
#include <optional>

struct FocusTarget;
struct Palette;
struct Scene;
struct StageItem;

// ---- The log ----

// Lines of the engine.
void host_log_debug(const char *format, ...) __attribute__((format(printf, 1, 2)));
void host_log_error(int code, int unused, uint32_t peer, const char *format, ...)
    __attribute__((format(printf, 4, 5)));

// ---- The show ----

// For stage items, like the functions for other objects in engine/show/edits/sync.h.
int sync_item_changed(StageItem *item);
int sync_item_removed(StageItem *item);

int vis_group_changed(int group); // Sceniva's room follows
int vis_group_removed(int group);

void head_names_refresh();               // on a console's displays above the faders
uint32_t cue_icon_new(const Scene *cue); // a picture of the stage, 0 = none
void autosave_requested();               // begins an autosave; not in Sceniva, which doesn't save by itself

// The line, or point, on which a view of the stage focuses heads. Only Sceniva has one.
std::optional<FocusTarget> pal_focus_target(); // nothing while no line is shown
void pal_show_xyz_target(const Palette *palette);
int pal_ensure_focus_line_data(const void *object); // makes the line on first use; 0 for null

// ---- Clicks in a view of the stage, here or on another console ----

// Sceniva sends these clicks to the console, which answers with its selection or its items; every other
// program acts itself. `head` is a first channel.
int sel_head_from_remote(int head, int add);
int sel_heads_from_remote(const uint32_t *heads, int count, int add);
int sel_toggle_head_from_remote(int head);
int sel_deselect_head_from_remote(int head);
int sel_deselect_heads_from_remote(const uint32_t *heads, int count);
int sel_only_head_from_remote(int head);
int sel_reselect_heads_from_remote(const uint32_t *heads, int count);
void sel_deselect_all();

int item_move_from_remote(StageItem *item, int flags, float x, float y, float z); // flags are ItemMoveFlag

// ---- Other consoles ----

// Acts on the messages that concern the program. `answered` is common to all messages of one reading.
int comms_dispatch(int link, bool *answered, const uint8_t *message, int length);
// Loads the show that show_load_path names, with what the program needs of its set-up. 0 unless all was good.
int comms_load_show();
int kftp_start(); // serves files to other consoles, on a thread of its own

// ---- Media servers ----

void media_log(int server, const char *text);
bool media_runs_local_server();          // Vendrel's entries without an address mean the program itself
void media_close_connection(int server); // if the program is a client of it
void media_reset_client();

// ---- The fixture library: Sceniva's comes with its console ----

void headlib_request_update();
void headlib_download_update();
