#pragma once
// Backups and the autosave.

// Notes a change of the show. `now` asks for an autosave at once.
void show_mark_changed(int now = 0);

// Gives up an autosave that isn't complete.
int autosave_discard_temp();

// Moves this file into the archive of backups when one is due; else it stays.
void show_rotate_backups(const char *path);
