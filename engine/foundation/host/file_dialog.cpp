#include "engine/foundation/host/file_dialog.h"

#include <QFileDialog>
#include <QRegularExpression>
#include <QThread>
#include <mntent.h>

static QList<QUrl> mounted_disks(const char *mounts)
{
    static const QRegularExpression places("^/(media|run/media|mnt)(/|$)");
    QList<QUrl> disks;
    FILE *table = setmntent(mounts, "r");
    while (const mntent *mount = table ? getmntent(table) : nullptr) {
        const QString folder = QFile::decodeName(mount->mnt_dir);
        const QUrl disk = QUrl::fromLocalFile(folder);
        const bool waits = !qstrcmp(mount->mnt_type, "autofs"); // to be mounted when it is used
        if (folder.contains(places) && !waits && !disks.contains(disk))
            disks += disk;
    }
    if (table)
        endmntent(table);
    return disks;
}

static QList<QUrl> without(QList<QUrl> places, const QList<QUrl> &others)
{
    for (const QUrl &other : others)
        places.removeAll(other);
    return places;
}

int exec_with_disks(QFileDialog &dialog, const char *mounts)
{
    const QList<QUrl> disks = without(mounted_disks(mounts), dialog.sidebarUrls());
    QList<QUrl> shown;
    const QObject running;
    for (const QUrl &disk : disks) {
        // Qt looks at each place. A disk that hangs would stop the program, so another thread looks first.
        QThread *look = QThread::create([disk] { QFileInfo::exists(disk.toLocalFile()); });
        QObject::connect(look, &QThread::finished, &running, [&, disk] {
            shown += disk;
            std::sort(shown.begin(), shown.end());
            dialog.setSidebarUrls(without(dialog.sidebarUrls(), disks) + shown);
        });
        QObject::connect(look, &QThread::finished, look, &QObject::deleteLater);
        look->start();
    }
    const int result = dialog.exec();
    dialog.setSidebarUrls(without(dialog.sidebarUrls(), disks)); // Qt keeps the others in the user's settings
    return result;
}
