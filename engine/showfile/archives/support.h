#pragma once
// Upkeep of the folder "log", and the archive that a user sends when asking for support.

// For the start of a program. Deletes session logs older than 60 days, further ones when logs fill the disk,
// and the web log; gives remove()'s result for the web log.
int logs_remove_old();
int session_log_build(); // "log/sessionlog.txt": how each session began and ended. 0 without logs.

// Packs the summary, the show file and the logs of the last week. 0 when the archive couldn't be written.
int support_zip_create();
const char *support_zip_path_get(); // path of the last support archive

void firmware_remove_ch346();
