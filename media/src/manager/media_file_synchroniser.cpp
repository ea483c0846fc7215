#include "media/src/manager/media_file_synchroniser.h"

#include "media/src/library/media_index.h"
#include "media/src/library/media_names.h"

#include <QThread>

// Most copies have the time of their original, which may be older than the thumbnail of the film before. And
// a film that is still being copied has neither its length nor its last picture.
MediaFileSynchroniser::Change MediaFileSynchroniser::FileState::follow(const FileState &now)
{
    if (time == now.time && size == now.size)
        return std::exchange(changing, false) ? Change::DONE : Change::NONE;
    *this = now;
    changing = true;
    return Change::GOES_ON;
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

// True when a media file was replaced: then its size and length may have changed too.
bool MediaFileSynchroniser::checkElements(const MediaLibrary &library)
{
    bool replaced = false;
    for (const MediaLibrary::ElementId &id : library.elementIds()) {
        const MediaLibrary::EntryPointer entry = library.entry(id);
        const uint32_t key = mediaKey(id.library, id.element);
        const QFileInfo media(entry->mediaPath), thumbnail(entry->thumbPath);
        const FileState state(media);
        const Change change =
            media.exists() ? states.try_emplace(key, state).first->second.follow(state) : Change::NONE;
        if (change == Change::GOES_ON)
            continue;
        const bool isYounger = thumbnail.exists() && thumbnail.lastModified() >= media.lastModified();
        if (!media.exists() || (isYounger && change == Change::NONE)) {
            reported.erase(key);
        } else if (reported.insert(key).second || change == Change::DONE) {
            emit outOfDate(*entry);
            changed = true;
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
    QHash<QString, FileState> remaining;
    for (const QFileInfo &file : mediaFiles()) {
        const QString path = file.absoluteFilePath();
        const uint32_t folder = folderNumberOfFile(path), element = numberOfName(file.fileName());
        if (!MediaLibrary::isValidIndex(folder, element) ||
            (library && library->filePath(folder, element) == path))
            continue;
        const FileState now(file);
        const auto before = withoutIndexLine.constFind(path);
        FileState &state = remaining[path] = before == withoutIndexLine.constEnd() ? now : *before;
        found |= before == withoutIndexLine.constEnd() || state.follow(now) == Change::DONE;
        if (library && library->filePath(folder, element).isEmpty()) {
            // It may grow while the new index is made, and the number may still have another film's
            // thumbnail.
            FileState &known = states[mediaKey(folder, element)] = now;
            known.changing = true;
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
