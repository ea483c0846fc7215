// The autosave: while nobody waits for it, the show goes into its ".sbk" file, a part on each tick.
#pragma once

// Notes a change of the show. `now` asks for an autosave at once.
void show_mark_changed(int now = 0);
void autosave_requested(); // begins it in programs that save by themselves; Sceniva doesn't

// For the program: once on each tick of the engine.
void autosave_tick();

// These return 0 when the autosave is over or given up.
int autosave_begin(const char *target, int write_status); // as show_save_file
int autosave_write_stage();

void autosave_step();
void autosave_continue();
int autosave_discard_temp(); // a save by hand makes the one that is under way pointless
