#pragma once
// Tar and zip archives. A file that can't be read or written gets a log line, and the others go on.

#include <QStringList>
#include <cstdint>

struct archive;

// An archive replaces an older one only when it is complete. Otherwise these functions give false.
bool archive_write_pax(const QString &archive_path, const QStringList &names, const QString &base_folder);
// Stores the files under their names, without folders.
bool archive_zip_files(const QString &archive_path, const QStringList &paths);
bool archive_zip_tree(const QString &archive_path, const QString &folder); // without hidden files

// Unpacks an archive of any format. Only regular files come out, and only below the destination. Gives the
// names of files that were left out as larger than `max_size`; 0 or less is no limit. `whole` tells whether
// the archive was read to its end and all other files are there.
QStringList archive_extract(const QString &archive_path, const QString &destination, int64_t max_size,
                            bool *whole = nullptr);
// The path for a stored name. Empty when that is, or through a link could be, outside the folder.
QString archive_place_below(const QString &folder, const QString &name);
bool archive_is_readable(const QString &archive_path); // reads up to the first entry

// Log a failed call of libarchive, or of the system, and give false.
bool archive_check(int result, const QString &what, archive *handle);
bool archive_check_errno(int64_t result, const QString &what, const QString &archive_name);
