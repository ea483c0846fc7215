#include "engine/showfile/safe/backups.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <memory>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/unfinished_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/time/time_texts.h"
#include "engine/show/edits/undo.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"

namespace
{

constexpr int64_t hour = 3600;
constexpr int64_t day = 24 * hour;

int64_t last_weekday_backup_day; // since 1970, as all times here in UTC

// The window that shows backups, and the notices that it gets.
constexpr int backup_window = 16;
enum BackupNotice { WEEKDAY_BACKUP = 1, TIMED_BACKUP = 2, BACKUP_FAILED = 0x8000 };

QString archive_file(const QString &name)
{
    return datadir_file_path("backuparchive/backup" + name + ".sbk");
}

QString weekday_file(int64_t today)
{
    // 1 January 1970 was a Thursday.
    static const char *const names[] = {"thur", "fri", "sat", "sun", "mon", "tues", "wed"};
    return archive_file(names[today % 7]);
}

QString quarter_hour_file(int64_t now)
{
    const int minutes = int(now % day / 60);
    return archive_file(QString::asprintf("%02d%02d", minutes / 60, minutes % 60 / 15 * 15));
}

bool older_than(const QString &path, int64_t age, int64_t now)
{
    const QFileInfo file(path);
    return !file.exists() || now > file.lastModified().toSecsSinceEpoch() + age;
}

bool move_to_archive(const QString &path, const QString &backup, int notice)
{
    const bool moved = fs_move_file_overwrite(path, backup, true);
    host_window_command(backup_window, moved ? notice : notice | BACKUP_FAILED, 0, 0);
    if (moved) {
        current_time_text(last_backup_text);
        last_backup_tick = engine_tick;
    } else {
        log_printf(LEVEL_ERROR, "Failed to make the backup %s", backup.toUtf8().constData());
    }
    return moved;
}

// A second name for the old file, or a copy where the file system has no links. Null when there is no old
// file, or no room for a copy: that is no reason to lose the new show.
std::unique_ptr<UnfinishedFile> second_name(const QString &path)
{
    if (!QFile::exists(path))
        return nullptr;
    const QString folder = QFileInfo(path).path();
    auto name = std::make_unique<UnfinishedFile>(folder, path);
    if (!name->path().isEmpty())
        return name;
    name = std::make_unique<UnfinishedFile>(folder);
    const bool copied = !name->path().isEmpty() && fs_copy_file(path, QFile::decodeName(name->path()));
    return copied ? std::move(name) : nullptr;
}

} // namespace

int show_replace_file(const char *temporary, const char *target, const char *keep_as)
{
    const QString path = QFile::decodeName(target);
    // A missing folder outside the data directory isn't made. It may be on a stick that was pulled out, and
    // would then be made on the computer's own disk.
    if (!QFileInfo(path).dir().exists() && datadir_relative_path(path) == path)
        return 0;
    // The show that undo keeps isn't archived: it would take the place of a backup of the user's.
    const bool archived = option_backup_archive && undo_file_path(SHOW_BEFORE_UNDO) != target;
    const auto old = archived || keep_as ? second_name(path) : nullptr;
    if (!fs_move_file_overwrite(QFile::decodeName(temporary), path, true))
        return 0;
    if (old && archived)
        show_rotate_backups(old->path());
    if (old && keep_as)
        fs_move_file_overwrite(QFile::decodeName(old->path()), QFile::decodeName(keep_as), true);
    return 1;
}

void show_rotate_backups(const char *path)
{
    const QString file = QFile::decodeName(path);
    if (!QFileInfo(file).isReadable())
        return;
    const int64_t now = QDateTime::currentSecsSinceEpoch();
    const int64_t today = now / day;
    const QString of_weekday = weekday_file(today);
    if (last_weekday_backup_day < today && older_than(of_weekday, 3 * day, now)) {
        if (move_to_archive(file, of_weekday, WEEKDAY_BACKUP))
            last_weekday_backup_day = today;
        return;
    }
    const QString of_quarter_hour = quarter_hour_file(now);
    if (older_than(of_quarter_hour, 12 * hour, now))
        move_to_archive(file, of_quarter_hour, TIMED_BACKUP);
}
