// Folders, listings, and copying and replacing files. Failures show only in the results.
#pragma once

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QList>
#include <QStringList>

// Makes one file or folder name of a text from outside: "/" and "\" become "_". Refuse an empty result: that
// is what "", "." and ".." give.
QString fs_safe_name(const QString &name);

// Names and paths.
QString fs_join2(const QString &a, const QString &b); // an absolute `b` wins
QString fs_join3(const QString &a, const QString &b, const QString &c);
QString fs_join4(const QString &a, const QString &b, const QString &c, const QString &d);
QString fs_parent_dir_name(const QString &path);
QString fs_strip_extension(const QString &path); // only the last one
void fs_replace_extension(QString &path, const QString &extension);
QString fs_quote_path(const QString &path); // for showing a command, never for running one
QString fs_random_name();
QString fs_random_name_with_ext(const QString &extension);
QString fs_temp_file_path(const QString &folder, const QString &extension);

// Whether a path lies on a disk that was pulled out: nothing is made there. The data directory sets this.
extern bool (*fs_is_gone)(const QString &path);

// Folders. Making one that exists succeeds.
bool fs_make_dir(const QString &path);
bool fs_make_parent_dir(const QString &file_path);
bool fs_make_parent_dirs(const QStringList &file_paths);
bool fs_remove_dir_recursive(const QString &path);

// Listings, without hidden entries, and unsorted where nothing else is said.
QList<QFileInfo> fs_list_entries(const QDir &dir); // the folders in `dir`
QList<QFileInfo> fs_list_files_of(const QFileInfo &folder);
QStringList fs_list_files(const QString &folder); // absolute paths, by name
QStringList fs_list_files_with_suffix(const QString &folder, const QString &complete_suffix);
QList<QFileInfo> fs_list_files_in_dirs(const QList<QFileInfo> &folders);
QList<QFileInfo> fs_list_recursive(const QDir &dir); // every folder of the tree, the deepest first
void fs_append_file_infos(QList<QFileInfo> &list, const QList<QFileInfo> &more);

// Files. Copying and moving make the folder of the destination and replace a file that is there, but only
// once its successor is complete.
bool fs_remove_file(const QString &path); // false when there was none
bool fs_copy_file(const QString &source, const QString &destination);
// Gives the source a second name, which takes no time, or copies it where the disk has no second names.
// Replace either file, but never write into it: the other one could change, too.
bool fs_second_file(const QString &source, const QString &destination);
bool fs_move_file_overwrite(const QString &source, const QString &destination, bool quiet = false);
void fs_touch(const QString &path);
QDateTime fs_file_time(const QFileInfo &file);
QString fs_file_md5(const QString &path); // null when the file can't be read
