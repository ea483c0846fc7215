/*
 * Saves the show and its extras as two files on the local disk and lets a file operator copy both
 * to their destination and delete the local ones. show_backup_save makes the pair and gives either
 * both paths or none, so nothing is queued for half a backup. show_backup_to_usb may run on
 * another thread than the operator: it does the saving itself and passes the queueing on to the
 * operator's thread. Apart from that, the user to be logged in is marked in the user table before
 * a show is saved.
 */
#include "engine/showfile/archives/usb_backup.h"

#include <QCoreApplication>
#include <QTime>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/services/files/file_operator.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/archives/extras.h"
#include "engine/showfile/show_file.h"

// Runs on the thread of `files`.
static void queue_backup(FileOperator *files, const ShowBackup &saved, const QFileInfo &destination)
{
    // For "tour.v2.shw" the base is "tour.v2", and the extras go beside the show as "tour.v2.xhw".
    const QString base = destination.completeBaseName();
    files->addCopyToQueue(destination.filePath(), saved.show, false);
    files->addCopyToQueue(destination.dir().filePath(base + ".xhw"), saved.extras, false);
    files->addDeleteToQueue(saved.show, false);
    files->addDeleteToQueue(saved.extras, false);
    // With checksums the first error ends the queue, and the text below is never shown.
    files->setCheckSum(true);
    files->setQueueCompletedString(
        QCoreApplication::translate("FileOperator", "Saved %1 to USB.  It is safe to remove the USB stick.")
            .arg(base));

    // A queue that ends early doesn't come to its deletions.
    auto *once = new QObject(files);
    // The connection belongs to the helper object and ends with it, so this cleaning up runs for
    // this backup and not again for later queues of the same operator. It is made before the run
    // is requested, so that the signal can't be missed.
    QObject::connect(files, &FileOperator::done, once, [once, saved] {
        fs_remove_file(saved.show);
        fs_remove_file(saved.extras);
        once->deleteLater();
    });
    files->queueComplete();
    files->requestRun();
}

ShowBackup show_backup_save(const QString &path)
{
    constexpr int busy_seconds = 300;
    host_set_busy_timeout(busy_seconds);
    QString extras;
    if (show_save_file(path.toUtf8(), 0)) {
        host_set_busy_timeout(busy_seconds);
        extras = show_list_extra_files(path, [] {});
    }
    host_set_busy_timeout(0);
    // Empty when the show wasn't saved as well as when its extras weren't, so one test covers both
    // failures.
    if (extras.isEmpty()) {
        host_log_debug("Backup To USB: Failed to save - check Hard Drive");
        return {};
    }
    fs_touch(extras); // an empty file when the show has no extras
    return {path, extras};
}

ShowBackup show_save_to_folder(const QString &folder)
{
    const QString name = QFileInfo(QString::fromUtf8(show_file_name)).completeBaseName() + ".shw";
    return show_backup_save(QDir(folder).absoluteFilePath(name));
}

void show_backup_to_usb(const QString &destination, FileOperator *files)
{
    const QFileInfo target(destination);
    if (!target.dir().exists()) {
        host_log_debug("Backup To USB: Directory does not exist - %s", qUtf8Printable(target.absolutePath()));
        return;
    }
    // The name is made of the milliseconds of the present second and the target's base name, such
    // as "tmp_417_tour.shw".
    const QString temporary =
        datadir_show_file(QString("tmp_%1_%2.shw")
                              .arg(QString::number(QTime::currentTime().msec()), target.completeBaseName()));
    const ShowBackup saved = show_backup_save(temporary);
    // A failed save gives empty paths, but the show may have been written before its extras
    // failed. So it is removed by the name chosen above.
    if (saved.show.isEmpty())
        fs_remove_file(temporary);
    else
        QMetaObject::invokeMethod(files, [=] { queue_backup(files, saved, QFileInfo(destination)); });
}

void users_mark_auto_login()
{
    constexpr uint32_t login_flags = USER_AUTO_LOGIN | 0x2100;
    constexpr int last_user = 9, last_profile_user = 3;
    // All nine users lose the flags first, so at most one is marked afterwards. When user 5 is the
    // present one, nobody is marked, as only users 1 to 3 can be.
    for (int user = 1; user <= last_user; ++user)
        user_table[user].flags &= ~login_flags;
    if (current_user >= 1 && current_user <= last_profile_user)
        user_table[current_user].flags |= USER_AUTO_LOGIN;
}

int show_save_auto_login(const char *path, int write_status)
{
    users_mark_auto_login();
    return show_save_file(path, write_status);
}
