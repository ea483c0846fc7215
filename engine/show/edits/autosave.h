// The autosave: while nobody waits for it, the show goes into its ".sbk" file, a part on each tick. When the
// show changes meanwhile, it begins anew: the file holds one state of the show.
#pragma once

// Notes a change of the show. `now` asks for an autosave at once.
void show_mark_changed(int now = 0);

// Once on each tick of the engine. Only a console calls it: Sceniva and Vendrel save no show by themselves.
void autosave_tick();

// These functions return 0 when the autosave is over or given up.
int autosave_begin(const char *target, int write_status); // parameters as of show_save_file
int autosave_write_stage();

void autosave_step();
void autosave_continue();
// Ends a running autosave: a save by hand makes it pointless, and another show would go into its file.
int autosave_discard_temp();
