#pragma once
// What is known of the show in use, beside its tables.

#include <cstdint>

// Refresh requests, raised by the engine, read and cleared by the visualiser's room.
enum EngineRefresh : uint16_t {
    REFRESH_ITEMS = 0x1, // heads or stage items were added, removed or changed
    REFRESH_SHOW = 0x2,  // a show was loaded, whole or with faults
    REFRESH_MOVED = 0x4, // stage items were read or moved
};
extern uint16_t engine_refresh_flags;
extern char load_progress_text[200]; // what was read last; each reader writes its own line
extern char show_file_name[160];     // the path of the show in use
extern uint16_t file_writes_off;     // while it is set no show, no settings and no personality is saved

// Forgets every object of the show without freeing it: for the start, and after everything was freed.
// Settings and what runs go back to their defaults.
void show_tables_reset();
int show_settings_defaults();
