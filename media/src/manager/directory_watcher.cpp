#include "media/src/manager/directory_watcher.h"

#include "engine/foundation/files/files.h"

#include <QThread>
#include <utility>

DirectoryWatcher::DirectoryWatcher(const QString &folder, int intervalMs)
    : folder(folder), intervalMs(intervalMs)
{
    qRegisterMetaType<QFileInfo>("QFileInfo");
}

void DirectoryWatcher::start()
{
    if (folders.isEmpty()) { // the first start, not the end of a pause
        Differences knownFiles, knownFolders;
        readTree(knownFiles, knownFolders);
    }
    timer.start(intervalMs, Qt::CoarseTimer, this);
    // Stop when the thread ends, as a timer can only be stopped on its own thread.
    connect(QThread::currentThread(), &QThread::finished, this, &DirectoryWatcher::stop,
            Qt::ConnectionType(Qt::DirectConnection | Qt::UniqueConnection));
}

void DirectoryWatcher::stop()
{
    timer.stop();
}

void DirectoryWatcher::forgetLastLook()
{
    forgotten = true;
}

void DirectoryWatcher::timerEvent(QTimerEvent *)
{
    look();
}

void DirectoryWatcher::look()
{
    Differences files, folders;
    readTree(files, folders);
    for (const QFileInfo &file : files.added)
        emit newFile(file);
    for (const QFileInfo &file : files.changed)
        emit changedFile(file);
    for (const QFileInfo &file : files.removed)
        emit removedFile(file);
    for (const QFileInfo &folder : folders.added)
        emit newDirectory(folder);
    for (const QFileInfo &folder : folders.changed)
        emit changedDirectory(folder);
    for (const QFileInfo &folder : folders.removed)
        emit removedDirectory(folder);
    emit endOfChanges();
}

void DirectoryWatcher::readTree(Differences &fileChanges, Differences &folderChanges)
{
    const QList<QFileInfo> foundFolders = fs_list_recursive(folder);
    fileChanges = replace(files, fs_list_files_in_dirs(foundFolders));
    folderChanges = replace(folders, foundFolders);
    forgotten = false;
}

// Finds the differences from the last look. A file's time is compared with its earlier time, not with the
// hour of the last look: a file can be written while the tree is read, or be replaced by an older one.
DirectoryWatcher::Differences DirectoryWatcher::replace(Versions &known, const QList<QFileInfo> &found) const
{
    Versions before = std::exchange(known, {});
    Differences differences;
    for (const QFileInfo &info : found) {
        const FileStamp version = FileStamp::of(info.filePath()), old = before.value(info.filePath());
        if (!version.exists()) // it has gone since it was listed
            continue;
        if (!old.exists())
            differences.added += info;
        else if (forgotten || old != version)
            differences.changed += info;
        before.remove(info.filePath());
        known[info.filePath()] = version;
    }
    for (const QString &path : before.keys())
        differences.removed += QFileInfo(path);
    return differences;
}
