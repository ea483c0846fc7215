// Models and pictures that belong to one show alone: what its console has sent, or what was unpacked for it.
// They lie in a folder beside the show's file, at the places that they would have in the show folder, and go
// before the files there while that show is used. So two shows can have different ones under the same name,
// and none takes the place of the user's own.
#pragma once

#include <QString>

QString own_files_folder(const QString &show_path); // of "tour.shw" it is "tour.console"
void own_files_use(const QString &show_path);       // makes this the show in use
// Copies a show's own and lent files for another show. False when a file can't be written.
bool own_files_copy(const QString &show_path, const QString &other_show_path);
// Lends a show's files to another show, which uses them where it has none of its own. Without `own_too`, only
// files that were lent to the first show are passed on. False when there are none. Copying takes long on
// disks without hard links.
bool own_files_lend(const QString &show_path, const QString &other_show_path, bool own_too);

// Find the file for a path in the show folder or the data directory. On any thread.
QString own_file(const QString &path);    // where the show in use would have its own; empty = nowhere
QString file_in_use(const QString &path); // the show's own or lent file if there is one, else the path itself
