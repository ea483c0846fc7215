// Saving. The old file stays in its place until the new one is complete and on the disk.

#include <QFile>
#include <cstdio>
#include <cstring>
#include <memory>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/unfinished_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/time/time_texts.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/edits/autosave.h"
#include "engine/showfile/safe/backups.h"
#include "engine/showfile/archives/extras.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"

// Set by note_saved when the show in use is saved; a saved copy leaves it alone.
uint64_t last_save_tick;
int last_save_was_auto;
char last_save_text[40];
uint64_t last_backup_tick;
char last_backup_text[40];
char last_autosave_text[40];
int show_transfer_lock;

namespace
{

constexpr int save_timeout = 300; // seconds

// Opened ahead of need and kept open, so that a save can still write when no new file can be
// created. Null before it is opened and after a save has used it.
FILE *emergency_file;
QByteArray emergency_path;

// Writes the show and closes the file. True when every byte is on the disk.
bool write_show(FILE *file, const char *name)
{
    // The result of show_write_all is the same with a full disk, so only the synced close can tell
    // whether the save worked. The file is closed in either case, and the caller must not use it
    // again.
    show_write_all(file, name);
    return file_close_synced(file);
}

// Writes the show to a new file. Null unless the file is complete.
std::unique_ptr<UnfinishedFile> write_new_file(const QByteArray &beside, const char *name)
{
    // Only the folder of `beside` counts here: path() drops the file name. The new file gets its
    // own name, which write_somewhere asks for later.
    auto written = std::make_unique<UnfinishedFile>(QFileInfo(QFile::decodeName(beside)).path());
    FILE *file = written->open();
    if (file && write_show(file, name))
        return written;
    host_log_error(0, 0, 0, "Failed to open %s.", beside.constData());
    return nullptr;
}

// The emergency file serves one save only. The pointer is cleared before the write because
// write_show closes the file; a second save finds null and gets an empty path.
QByteArray write_emergency_file(const char *name)
{
    if (!emergency_file)
        return {};
    FILE *file = emergency_file;
    emergency_file = nullptr;
    return write_show(file, name) ? emergency_path : QByteArray();
}

// Compares the start of the path without regard to case: with "/stick", the path "/Stick/a.shw" is
// on the stick. With an empty stick_path no path is.
bool is_on_stick(const char *path)
{
    return stick_path[0] && !strncasecmp(path, stick_path, strlen(stick_path));
}

// What write_somewhere hands to write_in_place. It owns the UnfinishedFile, which therefore lives
// until the new file has taken the place of the target.
struct NewFile {
    std::unique_ptr<UnfinishedFile> file; // null: the emergency file
    QByteArray path;                      // empty: the show could be written nowhere
    QByteArray rescue;                    // where the new file goes when it can't replace the target
};

// Tries the folder of the target, then the show folder in the data directory, and last the
// emergency file.
NewFile write_somewhere(const char *target)
{
    char beside[PATH_FIELD_SIZE + 40];
    backup_file_name(target, beside, sizeof beside);
    for (const QByteArray &place : {QByteArray(beside), datadir_file_path_bytes("show/tempshow.shw")}) {
        if (auto file = write_new_file(place, target)) {
            // Taken before the return, because the braces are evaluated from left to right:
            // file->path() inside them would follow the move and use a null pointer.
            const QByteArray path = file->path();
            return {std::move(file), path, place};
        }
        // A target on the stick gets one attempt. Neither the data directory nor the emergency
        // file, which is used up by one save, stands in for it.
        if (is_on_stick(target))
            return {};
    }
    return {nullptr, write_emergency_file(target), emergency_path};
}

enum SaveResult { NOT_SAVED, SAVED, IN_EMERGENCY_FILE };

SaveResult write_in_place(const char *path)
{
    const NewFile written = write_somewhere(path);
    if (written.path.isEmpty()) {
        host_error_message("Can't write show file");
        return NOT_SAVED;
    }
    // The new file is complete by now, so when it can't replace the target it is moved to the
    // rescue path and the work isn't lost. The save still counts as failed.
    if (!show_replace_file(written.path, path, nullptr)) {
        fs_move_file_overwrite(QFile::decodeName(written.path), QFile::decodeName(written.rescue), true);
        host_log_error(0, 0, 0, "Failed to rename temp file %s -> %s", written.rescue.constData(), path);
        host_error_message("Failed to save file");
        return NOT_SAVED;
    }
    // A null `file` with a path that isn't empty means that the emergency file was written and has
    // now replaced the target.
    return written.file ? SAVED : IN_EMERGENCY_FILE;
}

void note_saved()
{
    last_save_tick = engine_tick;
    last_save_was_auto = 0;
    current_time_text(last_save_text);
}

} // namespace

// Returns 1 only for a normal save. A save through the emergency file gives 0 with its own
// message, although the show was written and note_saved has run.
int show_save_file(const char *path, int write_status)
{
    if (file_writes_off || show_transfer_lock)
        return 0;
    // Saving a copy doesn't count as saving the show in use.
    const bool is_copy = !write_status && strcmp(path, show_file_name) != 0;
    if (!is_copy)
        autosave_discard_temp();

    const SaveResult result = write_in_place(path);
    if (result == NOT_SAVED) {
        // The temporary autosave was discarded before the write.
        if (!is_copy)
            show_mark_changed(); // so that the autosave that was ended begins again
        return 0;
    }
    if (!is_copy)
        note_saved();
    if (write_status) {
        status_write_file(path, nullptr);
        host_set_busy_timeout(save_timeout);
    }
    if (result == IN_EMERGENCY_FILE)
        host_error_message("Show saved to emergency file - all further changes will be lost");
    return result == SAVED;
}

// Passes write_status as 0, so a path other than show_file_name leaves the autosave and the save
// times of the show in use alone. The busy timeout is raised for the whole copy, with the extra
// files, and goes back to 0 on success and failure alike.
int show_save_copy(const char *path)
{
    host_info_message("Trying to save %s.  May take some time", path);
    host_set_busy_timeout(save_timeout);
    const int result = show_save_file(path, 0);
    if (result)
        host_info_message("%s", "");
    else
        host_error_message("Unable to save");
    show_list_extra_files(QString::fromUtf8(path), {});
    host_set_busy_timeout(0);
    host_refresh_all();
    if (result)
        host_info_message("Copy of show saved");
    return result;
}

// ---- The file of the last resort -------------------------------------------------------------------------

FILE *show_open_emergency_file()
{
    // An emergency file that is still open is closed and removed first, so a repeated call starts
    // with a new one. When fopen fails the pointer is null, and a save then has no last resort.
    show_close_emergency_file();
    fs_remove_file(datadir_file_path("show/efh.sbk"));
    emergency_path = datadir_file_path_bytes("efh.sbk");
    emergency_file = fopen(emergency_path, "wb");
    return emergency_file;
}

void show_close_emergency_file()
{
    // Null also after a save has used the file. The early return then leaves it on the disk, where
    // it may hold the only copy of the show.
    if (!emergency_file)
        return;
    fclose(emergency_file);
    emergency_file = nullptr;
    QFile::remove(QFile::decodeName(emergency_path));
}
