// The data directory: the folder that holds shows, fixtures, icons, logs and settings. Every name such as
// "show/status.dat" becomes a path here.
//
// Run from a folder that has its own "show" folder, the engine can also work in place ("EXE" in its settings
// file): then names are used as they are.
#pragma once

#include <QByteArray>
#include <QDir>
#include <QString>
#include <QStringList>
#include <cstddef>

// Finds the data directory, or makes it anew when the user has thrown it away. Fills a new one from the
// folder "user" beside the program, takes newer files from "update", and checks that it can be written. Ends
// the program when it can't. Call it once, after the application object exists and has its name.
void datadir_init();
// Writes to the log when datadir_init works in place because the remembered folder is gone, and what
// datadir_trouble tells. Call it once there is a log.
void datadir_log_if_lost();
// What the user has to be told when datadir_init couldn't copy all files. Empty when it could. The next start
// tries again.
QString datadir_trouble();
// Changes the data directory and remembers it for both programs. An empty path works in place. Nothing
// changes when it can't be remembered.
void datadir_set(const QString &path);
// Changes the data directory for this process only, as tools and benches must. The user's choice stays.
void datadir_use(const QString &path);

// The path of a name in the data directory. Absolute paths and resources (":/...") stay.
QString datadir_file_path(const QString &name);
QByteArray datadir_file_path_bytes(const QByteArray &name);
char *datadir_file_path_to_buf(char *buffer, size_t size, const char *name);
// The path is valid until this thread's next call of this function or of datadir_show_folder.
const char *datadir_file_path_c(const char *name);

// Change a path in its field of 160 bytes.
void datadir_make_absolute(char *path);
void datadir_make_relative(char *path);
QString datadir_relative_path(const QString &path);

const char *datadir_show_folder(); // valid as long as the text of datadir_file_path_c
QString datadir_show_file(const QString &name);
QString datadir_firmware_path(const QString &name);

QString datadir_root();
QDir datadir_dir();
bool datadir_is_exe_dir();
QStringList datadir_search_paths();
bool datadir_heads_in_git(); // whether "show/heads/git_heads" leads into a git work tree
QString datadir_git_root();  // the git work tree into which "show/heads/git_heads" leads

QString datadir_default_path();
void datadir_open_folder(const QString &path); // in the desktop's file manager

bool datadir_copy_tree(const QString &destination, const QString &source, bool newer_only, bool skip_existing,
                       const QStringList &excluded = {});
void datadir_apply_update_folder(const QString &destination);
