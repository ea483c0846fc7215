// Two of one program in the same data directory would both write its files and take each other's packets.
#pragma once

class QString;

// Takes the data directory for this program until it ends, however it does. False when it runs there already,
// which the user has been told then. Call it after datadir_init.
bool claim_data_directory(const QString &program);
