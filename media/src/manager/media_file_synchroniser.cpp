#include "media/src/manager/media_file_synchroniser.h"

#include "media/src/library/media_index.h"
#include "media/src/library/media_names.h"

#include <QThread>

static QDateTime time_of(const QFileInfo &file)
{
    return file.exists() ? file.lastModified() : QDateTime();
}

// True once after each change, when the file has been still from one check to the next: a film that is being
// copied has neither its length nor its last picture.
bool MediaFileSynchroniser::FileState::hasChanged(const QFileInfo &file)
{
    isMoving = time != file.lastModified() || size != file.size();
    time = file.lastModified();
    size = file.size();
    changed |= isMoving;
    return !isMoving && std::exchange(changed, false);
}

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

// True when a media file was replaced: then its size and length may have changed too. The times alone don't
// tell: most copies have that of their original, which may be older than the thumbnail of the film before.
bool MediaFileSynchroniser::checkElements(const MediaLibrary &library)
{
    bool indexIsOld = false;
    for (const MediaLibrary::ElementId &id : library.elementIds()) {
        const MediaLibrary::EntryPointer entry = library.entry(id);
        const uint32_t key = mediaKey(id.library, id.element);
        const QFileInfo media(entry->mediaPath);
        if (!media.exists()) {
            reported.erase(key);
            continue;
        }
        const QDateTime thumbnailTime = time_of(entry->thumbPath);
        FileState &state = states.try_emplace(key, media, thumbnailTime).first->second;
        const bool fileChanged = state.hasChanged(media);
        if (state.isMoving)
            continue;
        // The conversion makes a film's thumbnail itself.
        const bool replaced = fileChanged && state.thumbnailTime == thumbnailTime;
        const bool isNew = std::exchange(state.isNew, false);
        state.thumbnailTime = thumbnailTime;
        if (!replaced && !isNew && thumbnailTime.isValid() && thumbnailTime >= media.lastModified()) {
            reported.erase(key);
        } else if (reported.insert(key).second || fileChanged) {
            emit outOfDate(*entry);
            changed = true;
            indexIsOld |=
                replaced || (thumbnailTime.isValid() && !isNew && !isPlaceholderThumbnail(entry->thumbPath));
        }
    }
    return indexIsOld;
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
    QHash<QString, FileState> remaining;
    for (const QFileInfo &file : mediaFiles()) {
        const QString path = file.absoluteFilePath();
        const uint32_t folder = folderNumberOfFile(path), element = numberOfName(file.fileName());
        if (!MediaLibrary::isValidIndex(folder, element) ||
            (library && library->filePath(folder, element) == path))
            continue;
        const bool known = withoutIndexLine.contains(path);
        FileState &state = remaining[path] = known ? withoutIndexLine[path] : FileState(file, {});
        found |= state.hasChanged(file) || !known;
        if (library && library->filePath(folder, element).isEmpty()) {
            // It may grow while the new index is made, and its number may have the thumbnail of another film.
            const QString thumbnail = dataFilePath(THUMBNAIL_FOLDER, thumbnailFileName(folder, element));
            states[mediaKey(folder, element)] = FileState(file, time_of(thumbnail), true);
        }
    }
    withoutIndexLine.swap(remaining);
    return found;
}

void MediaFileSynchroniser::reportMissing(const QString &path)
{
    emit missingFile(QFileInfo(path).absoluteFilePath());
    changed = true;
}
