#pragma once
// The console engine inside Sceniva. All of it runs on the GUI thread.
//
//   datadir_init(); logger_start();
//   vis_start_engine();
//   auto settings = vis_settings();   // their timer calls vis_tick every 40 ms
//   ... the event loop; aboutToQuit calls vis_shutdown

int vis_start_engine(); // loads the show that was used last; ends the program when the installation is
                        // damaged
int vis_tick();
void vis_shutdown(); // its last step stops the logger

enum ShowLoad {
    SHOW_KEPT = 0, // the file can't be opened: nothing changed
    SHOW_LOADED = 1,
    SHOW_LOADED_IN_PART = 2, // the file has faults. What could be read is the show in use
};

// Load the show that show_load_path names, for one console or for several in one window.
int vis_load_show_single();
int vis_load_show_multi_console(int consoles);
unsigned vis_show_universes(); // up to its last patched channel, at least 1
