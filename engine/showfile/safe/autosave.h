#pragma once
// Backups and the autosave.

// Notes a change of the show. `now` asks for an autosave at once.
void show_mark_changed(int now = 0);
