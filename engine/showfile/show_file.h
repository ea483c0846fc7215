// Show files: one show in one record file, as engine/foundation/records describes it.
//
// Clear the show (show_new) and set setup_load_mask before a load. A load fills the show's tables record by
// record; what is bad is reported by its line and left out, and the rest stays.
#pragma once

#include <cstdint>
#include <cstdio>

#include "engine/foundation/records/record_file.h"
#include "engine/show/edits/show_state.h"

// The format field of the 'V' record.
enum ShowFormat : uint16_t {
    SHOW_FORMAT_NORMAL = 0,
    SHOW_FORMAT_HIGH_RES = 2, // times and FX values in full resolution
    SHOW_FORMAT_REDUCED = 8,  // high resolution, without the values that repeat from head to head
};

constexpr int WAVE_IDS = 200;

// ---- Loading ---------------------------------------------------------------------------------------------

// 1 when every record was good. With `read_setup` the console's set-up in the file counts too.
int show_load_file(const char *path, int read_setup);
// Brings everything that is derived from the show up to date, after a load of any kind.
void show_configure_after_load();

// These functions clear the present show. A file that can't be read leaves everything as it was. 0 when the
// file has faults, too.
int show_reload();      // the ".shw" file of the show in use
int show_reload_last(); // the file that was loaded last
// Loads the show named in show_load_path, with the parts of its set-up that the mask names.
int show_load_named(uint32_t setup_mask);
extern char show_load_path[1000];

extern char last_loaded_show[160];
// By the id of a wave that was dropped as a double: the id of the one that stays.
extern uint16_t wave_id_alias[WAVE_IDS];

// ---- Looking into files ----------------------------------------------------------------------------------

int show_read_file_version(const char *path); // the highest universe in use, from 0
int show_file_has_version(const char *path);  // whether it is a show at all
int show_read_rdm_file(const char *path); // sends the RDM devices the addresses that the file has for them

// ---- Saving ----------------------------------------------------------------------------------------------

// Replaces the file only when the new one is complete. With `write_status` the next start loads this show.
int show_save_file(const char *path, int write_status);
int show_save_copy(const char *path); // with messages, and with the show's other files beside it

int show_write_all(FILE *file, const char *name);
int show_write_header(FILE *file, const char *name);
int show_write_version(FILE *file);

// The parts of a show file in their order, for saving in steps.
enum SaveStage {
    SAVE_SETTINGS, // the header and the settings
    SAVE_PATCH,
    SAVE_PALETTES,
    SAVE_GROUPS, // groups and waves
    SAVE_CUES,
    SAVE_STACKS, // stored FX, cue stacks and everything else but the status
    SAVE_STATUS,
};
void show_write_stage(FILE *file, SaveStage stage, const char *name);

// The file of the last resort, for a disk on which nothing can be created any more.
FILE *show_open_emergency_file();
void show_close_emergency_file();

extern uint64_t last_save_tick;
extern int last_save_was_auto;
extern char last_save_text[40];
extern uint64_t last_backup_tick;
extern char last_backup_text[40];
extern char last_autosave_text[40];

extern int show_transfer_lock; // not 0: no show is saved
