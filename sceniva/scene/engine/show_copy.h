// The copy of a followed console's show is what the next start opens without the console. It was fetched when
// the link began, so it is written anew, a part in each tick: half a minute after an edit of the stage, and
// when the console goes.
#pragma once

void vis_keep_console_show();
bool vis_copies_show();         // a copy is being written, and parts of it are still missing
const char *vis_show_to_open(); // the show that the next start opens
// Called at the end of the program: gives the same as vis_show_to_open, but first completes the copy on the
// disk.
const char *vis_finish_console_show();
