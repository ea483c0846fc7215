#pragma once
// Show files, and what a load or an edit tells the program that shows the stage.

#include <cstdint>

// Raised by the engine, read and cleared by the visualiser's room.
enum EngineRefresh : uint16_t {
    REFRESH_ITEMS = 0x1, // heads or stage items were added, removed or changed
    REFRESH_SHOW = 0x2,  // a show was loaded
    REFRESH_MOVED = 0x4, // stage items were read or moved
};

extern uint16_t engine_refresh_flags;

extern char show_file_name[160]; // the path of the show in use
