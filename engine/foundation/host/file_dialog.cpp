#include "engine/foundation/host/file_dialog.h"

#include <QFileDialog>
#include <QRegularExpression>
#include <mntent.h>

static QList<QUrl> mounted_disks(const char *mounts)
{
    static const QRegularExpression places("^/(media|run/media|mnt)(/|$)");
    QList<QUrl> disks;
    FILE *table = setmntent(mounts, "r");
    while (const mntent *mount = table ? getmntent(table) : nullptr) {
        const QString folder = QFile::decodeName(mount->mnt_dir);
        const QUrl disk = QUrl::fromLocalFile(folder);
        // Qt looks at each place, and would stop the program at a network's folder whose server is away.
        const bool isLocal = !qstrncmp(mount->mnt_fsname, "/dev/", 5);
        if (folder.contains(places) && isLocal && !disks.contains(disk))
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
    dialog.setSidebarUrls(dialog.sidebarUrls() + disks);
    dialog.setSupportedSchemes({"file"}); // KDE's dialog also offers places that have no path
    const int result = dialog.exec();
    dialog.setSidebarUrls(without(dialog.sidebarUrls(), disks)); // Qt keeps the others in the user's settings
    return result;
}
