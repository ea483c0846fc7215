#include "media/src/manager/media_file_synchroniser.h"

#include "media/src/library/media_names.h"

#include <QThread>

MediaFileSynchroniser::MediaFileSynchroniser(const QString &indexPath, const QString &thumbnailIndexPath,
                                             int intervalMs)
    : indexPath(indexPath), thumbnailIndexPath(thumbnailIndexPath), intervalMs(intervalMs)
{
    qRegisterMetaType<MediaLibrary::Entry>("MediaLibrary::Entry");
}

void MediaFileSynchroniser::startWatching()
{
    timer.start(intervalMs, Qt::CoarseTimer, this);
    // A timer can only be stopped on its own thread.
    connect(QThread::currentThread(), &QThread::finished, this, &MediaFileSynchroniser::stopWatching,
            Qt::ConnectionType(Qt::DirectConnection | Qt::UniqueConnection));
}

void MediaFileSynchroniser::stopWatching()
{
    timer.stop();
}

void MediaFileSynchroniser::check()
{
    if (QFileInfo::exists(indexPath + ".tmp"))
        return; // a new index is being written
    std::unique_ptr<MediaLibrary> library;
    if (QFileInfo::exists(indexPath))
        library = std::make_unique<MediaLibrary>(indexPath);

    bool indexIsOld = library && library->hasRefusedLines();
    if (library && !indexIsOld) {
        indexIsOld = checkElements(*library);
        checkThumbnailIndex();
    }
    if (findNewMedia(library.get()) || indexIsOld)
        reportMissing(indexPath);
    if (changed)
        emit endOfUpdates();
}

// True when a media file was replaced: then its size and length may have changed too.
bool MediaFileSynchroniser::checkElements(const MediaLibrary &library)
{
    bool replaced = false;
    for (const MediaLibrary::ElementId &id : library.elementIds()) {
        const MediaLibrary::EntryPointer entry = library.entry(id);
        const QFileInfo media(entry->mediaPath), thumbnail(entry->thumbPath);
        if (!media.exists() || (thumbnail.exists() && thumbnail.lastModified() >= media.lastModified())) {
            reported.removeAll(id);
        } else if (!reported.contains(id)) {
            emit outOfDate(*entry);
            changed = true;
            reported += id;
            replaced |= thumbnail.exists() && !isPlaceholderThumbnail(entry->thumbPath);
        }
    }
    return replaced;
}

void MediaFileSynchroniser::checkThumbnailIndex()
{
    const QFileInfo copy(thumbnailIndexPath);
    if (!copy.exists() || copy.lastModified() < QFileInfo(indexPath).lastModified())
        reportMissing(thumbnailIndexPath);
}

bool MediaFileSynchroniser::findNewMedia(const MediaLibrary *library)
{
    bool found = false;
    QHash<QString, QDateTime> remaining;
    for (const QFileInfo &file : mediaFiles()) {
        const QString path = file.absoluteFilePath();
        const uint32_t folder = folderNumberOfFile(path), element = numberOfName(file.fileName());
        if (!MediaLibrary::isValidIndex(folder, element) ||
            (library && library->filePath(folder, element) == path))
            continue;
        remaining[path] = file.lastModified();
        found |= withoutIndexLine.value(path) != remaining[path];
    }
    withoutIndexLine.swap(remaining);
    return found;
}

void MediaFileSynchroniser::reportMissing(const QString &path)
{
    emit missingFile(QFileInfo(path).absoluteFilePath());
    changed = true;
}
