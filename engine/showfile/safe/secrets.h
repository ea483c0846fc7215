// Passwords and keys of the console's set-up. They live in one file that only its owner can read and never
// stand in a show, a status file or a backup: those are copied, sent and given away.
#pragma once

class QString;

QString secrets_path();

// Both functions are called by the reader and the writer of the set-up.
void secrets_load(); // fills each empty secret with its stored value
int secrets_save();

void secrets_forget(); // after the set-up went back to its defaults: the file still has the secrets
