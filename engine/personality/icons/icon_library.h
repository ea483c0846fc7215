// The console's icon library reaches the data directory as one packed file, "icons2.all" or the older
// "icons.all". It becomes single icon files when it is newer than what was unpacked last.
#pragma once

#include <QString>

// Unpacks the library that lies in the folder: into the show's icons, or where it is. The newer form is
// unpacked on a thread of its own. The engine's thread then builds the index of icons anew.
void icons_expand_library(const QString &folder, bool into_show);
// Call this before the program ends. Icons that aren't unpacked yet are left to the next start.
void icons_expand_stop();

bool icons_expand_needed(const QString &packed_file, bool into_show);
int icons_expand_start(const QString &packed_file, const QString &destination, bool into_show); // 1 = it runs
void icons_unpack_library(const QString &packed_file, const QString &destination, bool into_show);
void icons_remove_library_from_show(); // the icons that users made stay

void icons_expand_records(const QString &folder); // the older form
bool icons_is_library(const QString &path);       // of the older form
