// A visualiser keeps a copy of the show whenever its console saves. On a full or read-only disk it has to say
// so, or everybody believes in that copy.
#pragma once

void vis_note_show_saved(bool saved); // or not: then the log says it, once
bool vis_show_is_unsaved();           // for the window's title

// The copy of a followed console's show is what the next start opens without the console. It was fetched when
// the link began, so it is written anew, a part in each tick: half a minute after an edit of the stage, and
// when the console goes.
void vis_keep_console_show();
// Every tick, too: the network port, the chosen console and the home are written when they change, since a
// crew may pull the plug. `absent_show` is the one to open next time when none is loaded.
void vis_keep_choices(const char *absent_show);
// For the end of the program: the file to open next time. Waits until that copy is on the disk.
const char *vis_finish_console_show();
