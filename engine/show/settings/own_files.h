// Models and pictures that belong to one show alone: what its console has sent, or what was unpacked for it.
// They lie in a folder beside the show's file, at the places that they would have in the show folder, and go
// before the files there while that show is used. So two shows can have different ones under the same name,
// and none takes the place of the user's own.
#pragma once

#include <QString>

QString own_files_folder(const QString &show_path); // of "tour.shw" it is "tour.console"
void own_files_use(const QString &show_path);       // from here on that show is used
// Another show gets them, too. False when one can't be written.
bool own_files_copy(const QString &show_path, const QString &other_show_path);
// Another show has them, or only those that are lent already, where it has none of its own. False when there
// are none. It may take long: not all disks have second names.
bool own_files_lend(const QString &show_path, const QString &other_show_path, bool own_too);

// For a path in the show folder or the data directory, on any thread.
QString own_file(const QString &path);    // where the show in use would have its own; empty = nowhere
QString file_in_use(const QString &path); // that or a lent one when it is there, else the path itself
