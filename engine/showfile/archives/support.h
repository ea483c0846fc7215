#pragma once
// Upkeep of the folder "log", and the archive that a user sends when asking for support.

// For the start of a program. Session logs older than 60 days go, before that those that fill the disk, and
// the web log; gives remove()'s result for that.
int logs_remove_old();
int session_log_build(); // "log/sessionlog.txt": how each session began and ended. 0 without logs.

// The summary, the show file and the logs of the last week. 0 when it couldn't be written.
int support_zip_create();
const char *support_zip_path_get(); // of the last one

void firmware_remove_ch346();
