// The copy of a followed console's show is what the next start opens without the console. It was fetched when
// the link began, so it is written anew, a part in each tick: half a minute after an edit of the stage, and
// when the console goes.
#pragma once

void vis_keep_console_show();
bool vis_copies_show();         // some parts are still to come
const char *vis_show_to_open(); // next time
// For the end of the program: the same. Waits until that copy is on the disk.
const char *vis_finish_console_show();
