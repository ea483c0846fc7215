// Two instances of a program in the same data directory would both write its files and take each other's
// packets.
#pragma once

class QString;

// Locks the data directory for this program until it ends, also by a crash. False when the program runs there
// already; the user has been told so then. Call this after datadir_init.
bool claim_data_directory(const QString &program);
