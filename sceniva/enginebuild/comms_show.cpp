// What the console that is followed does to the show.
#include "sceniva/enginebuild/comms_handlers.h"

#include <QFileInfo>
#include <cstring>

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/links.h"
#include "engine/comms/sync/applying.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/archives/extras.h"
#include "engine/show/settings/own_files.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/edit_permission.h"
#include "sceniva/scene/engine/show_saving.h"

FILE *comms_log;

namespace
{

constexpr int NETWORK_WINDOW = 28;
// RESYNCING and RESYNC_WAITS go out with the sync address and the field at byte 20 of the message,
// EDIT_REFUSED with the field at byte 12.
enum NetworkWindowCommand { RESYNCING = 5, RESYNC_WAITS = 6, EDIT_REFUSED = 13 };

// The console's data directory may lie anywhere, and nothing is written outside this one. Empty: no place.
QByteArray place_for_show(const char *name)
{
    // cleanPath() resolves any ".." before the test below, which compares only text and would
    // otherwise accept a path that climbs out again.
    QString path = QDir::cleanPath(datadir_file_path(QString::fromUtf8(name).replace('\\', '/')));
    const QString file_name = fs_safe_name(QFileInfo(path).fileName());
    // The '/' at the end keeps a neighbour such as "data2" from passing for "data". A path that is
    // elsewhere, or in a folder that doesn't exist, keeps only its file name and moves to the show
    // folder: "gone/tour.shw" is then saved as tour.shw there.
    if (!path.startsWith(QDir::cleanPath(datadir_file_path("show") + "/..") + '/') ||
        !QFileInfo(path).dir().exists())
        path = datadir_show_file(file_name);
    fs_replace_extension(path, "shw");
    const QByteArray bytes = path.toUtf8();
    // Measured in UTF-8 bytes, since a letter can take several, and after the directory and suffix
    // have made the path longer than the name that came. Less than the field's size leaves room
    // for the closing zero.
    return *name && !file_name.isEmpty() && bytes.size() < PATH_FIELD_SIZE ? bytes : QByteArray();
}

// Copies a show's own files (its pictures and models) to the folder that belongs to the show file `kept`.
bool keep_own_files(const QString &show, const QString &kept)
{
    // Needed before the removal below, which would otherwise delete the very files that are to be
    // copied.
    if (own_files_folder(show) == own_files_folder(kept))
        return true;
    // Clears out files of an earlier show of that name, which would otherwise mix with the copied
    // ones.
    fs_remove_dir_recursive(own_files_folder(kept));
    return own_files_copy(show, kept);
}

// The console's show can have the same name as one of the user's shows, which then stays in the backups. If
// the old file came from a console, too, only its last version is kept.
bool keep_replaced_show(const QString &path)
{
    constexpr qint64 header_size = 512;
    QFile file(path);
    // Saving over the show that is in use replaces nothing foreign, and without a file there is
    // nothing to keep.
    if (path == show_file_name || !file.exists())
        return true;
    const QFileInfo old(path);
    // A file that can't be opened counts as the user's, and so gets the name with the time.
    const bool is_consoles =
        file.open(QIODevice::ReadOnly) && file.read(header_size).contains("Product: Sceniva ");
    // A console's tour.shw becomes "tour before.shw", the same name each time. A user's gets the
    // time of its last change, so that different versions lie side by side.
    const QString which = is_consoles ? " before" : old.lastModified().toString(" yyyy-MM-dd hh.mm.ss");
    const QString kept = datadir_file_path("backuparchive/" + old.completeBaseName() + which);
    const QString extras = fs_strip_extension(path) + ".xhw";
    // If any part can't be kept the answer is false, and comms_on_save_show() then leaves the old
    // show as it is.
    if (!fs_second_file(path, kept + ".shw") ||
        (QFile::exists(extras) && !fs_second_file(extras, kept + ".xhw")) ||
        !keep_own_files(path, kept + ".shw"))
        return false;
    log_printf(LEVEL_INFO, "The console's show replaces %s. The old one is now %s.shw",
               qUtf8Printable(old.fileName()), qUtf8Printable(kept));
    return true;
}

void log_records(const CommsMessage &message)
{
    constexpr uint16_t debug_comms = 0x800;
    // The length test matters for fwrite() below: a message shorter than the overhead would give a
    // negative count, which as size_t is huge.
    if (!(engine_debug_flags & debug_comms) || !comms_log || !message.holds(COMMS_SYNC_OVERHEAD))
        return;
    fprintf(comms_log, "\nRX sync data sys tick %i\n", int(engine_tick));
    fwrite(message.bytes + COMMS_SYNC_RECORDS_AT, 1, size_t(message.length - COMMS_SYNC_OVERHEAD), comms_log);
}

} // namespace

int comms_on_sync_data(int link, const CommsMessage &message)
{
    const uint32_t ip = comms_links[link].peer_ip;
    // The address has its first byte lowest, hence the order of the shifts.
    log_printf(LEVEL_DEBUG, "Sync data from console %i IP %u.%u.%u.%u", link + 1, ip & 0xff, ip >> 8 & 0xff,
               ip >> 16 & 0xff, ip >> 24);
    log_records(message);
    // The records are applied with or without SYNC_REFUSED. The flag only adds the notice to the
    // user.
    const int applied = sync_apply_data_message(link, message);
    if (message.u16(10) & SYNC_REFUSED) {
        host_window_command(NETWORK_WINDOW, EDIT_REFUSED, int(message.u32(12)), 0);
        vis_tell_of_refused_edit();
    }
    return applied;
}

int comms_on_sync_remove(int link, const CommsMessage &message)
{
    if (message.u16(10) & SYNC_REFUSED)
        vis_tell_of_refused_edit();
    return sync_apply_remove_message(link, message);
}

int comms_on_master_patch_changed(int, const CommsMessage &message)
{
    // Other changes of the counts are left alone, and 0 is returned.
    if (!(message.u16(10) & SYNC_PATCH_CHANGED))
        return 0;
    if (show_transfer_lock) { // the fixture library is being expanded
        // While the lock is on, the resync is only noted in the flags, not requested here.
        comms_state_flags |= COMMS_STATE_RESYNC_WAITS;
        host_window_command(NETWORK_WINDOW, RESYNC_WAITS, int(show_data_sync_ip), int(message.u32(20)));
        host_info_message("Master patch changed - Slave will resync when heads are expanded...");
        return 1;
    }
    comms_request_resync();
    host_window_command(NETWORK_WINDOW, RESYNCING, int(show_data_sync_ip), int(message.u32(20)));
    host_info_message("Master patch changed.  Resyncing...");
    return 1;
}

int comms_on_save_show(int link, const CommsMessage &message)
{
    const char *name = message.text(16);
    // The name can be missing or too long. Both end as an empty path, and nothing is touched.
    const QByteArray path = name && strlen(name) < PATH_FIELD_SIZE ? place_for_show(name) : QByteArray();
    if (path.isEmpty())
        return 0;
    // Has to come before show_file_name is set: keep_replaced_show() compares the path with it,
    // and would take every file for the show in use and skip the backup.
    const bool kept = keep_replaced_show(QString::fromUtf8(path));
    if (kept)
        snprintf(show_file_name, sizeof show_file_name, "%s", path.constData());
    host_info_message("Trying to save %s.  May take some time", show_file_name);
    // Each step runs only if the one before it worked. The pictures and models come from the show
    // that was loaded last, and go to the folder of the new file.
    const int saved =
        kept && show_save_file(path, 1) && keep_own_files(QString::fromUtf8(last_loaded_show), path);
    if (!show_transfer_lock) // a save isn't tried during a show transfer
        vis_note_show_saved(saved);
    if (saved) {
        if (!option_extras_create_mode)
            show_list_extra_files(QString::fromUtf8(path), [] {});
        host_info_message(option_show_format & SHOW_FORMAT_REDUCED ? "Show saved REDUCED FORMAT %s"
                                                                   : "Show saved %s",
                          show_file_name);
    }
    // Doesn't depend on `saved`: the request goes out even if the save here failed.
    if (master_active)
        comms_send_save_request(0, comms_links[link].peer_ip);
    host_refresh_all();
    return saved;
}
