// A visualiser keeps a copy of the show whenever its console saves. On a full or read-only disk it has to say
// so, or everybody believes in that copy.
#pragma once

class QThreadPool;

void vis_note_show_saved(bool saved); // or not: then the log says it, once
bool vis_show_is_unsaved();           // for the window's title

QThreadPool &vis_file_writer(); // of files that the GUI thread doesn't wait for, one after the other
