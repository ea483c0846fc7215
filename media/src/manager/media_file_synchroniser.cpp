#include "media/src/manager/media_file_synchroniser.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/library_folders.h"
#include "media/src/library/media_index.h"
#include "media/src/library/media_names.h"
#include "media/src/library/thumbnail_room.h"

namespace
{

MediaLibrary::ElementId numbers_of(const QString &path)
{
    return {folderNumberOfFile(path), numberOfName(path.mid(path.lastIndexOf('/') + 1))};
}

bool is_still_to_come(const FileStamp &date, int toleranceMs = 0)
{
    return date.time > (QDateTime::currentMSecsSinceEpoch() + toleranceMs) * 1000000;
}

// True when the thumbnail is younger than the film. A film may have a date in the future; then any thumbnail
// will do.
bool is_current(const QString &thumbnail, const FileStamp &film)
{
    const FileStamp found = FileStamp::of(thumbnail);
    return found.exists() && (found.time >= film.time || is_still_to_come(film));
}

// False for a thumbnail from the future, made while the clock ran ahead: it looks younger than any film that
// has replaced its own.
bool can_date_films(const QString &thumbnail)
{
    constexpr int toleranceMs = 60'000; // disks of other computers have clocks of their own
    return !is_still_to_come(FileStamp::of(thumbnail), toleranceMs);
}

} // namespace

MediaFileSynchroniser::MediaFileSynchroniser(MediaLibrary &library, int intervalMs)
    : index(library, this), library(library), intervalMs(intervalMs)
{
    qRegisterMetaType<MediaLibrary::Entry>("MediaLibrary::Entry");
}

void MediaFileSynchroniser::open()
{
    index.open();
    index.takeConversions(); // takes what conversions left when the last run was cut short
}

void MediaFileSynchroniser::close()
{
    stopWatching();
    index.close();
}

void MediaFileSynchroniser::startWatching()
{
    timer.start(intervalMs, Qt::CoarseTimer, this);
}

void MediaFileSynchroniser::stopWatching()
{
    timer.stop();
}

// ---- Checks ----------------------------------------------------------------------------------------------

void MediaFileSynchroniser::check()
{
    index.catchUp();
    // List the folders after catchUp, which may take long on a slow disk: by an old list a film could seem to
    // have gone, and lose its number.
    const QList<QFileInfo> folders = libraryFolders(mediaFilePath({}));
    index.followFolders(folders);
    lookAtFiles(folders);
    if (library.takeArrived())
        index.writeSoon();
    followMissing();
    if (!complete.empty() && library.forgetAwaited(complete))
        index.write();
    askForTreatment(true);
}

void MediaFileSynchroniser::lookAtFiles(const QList<QFileInfo> &folders)
{
    const QHash<QString, FileState> before = std::exchange(files, {});
    numbers.clear();
    complete.clear();
    std::set<uint32_t> moving; // libraries to which files come, or from which they go
    for (const QFileInfo &folder : folders) {
        // Hidden files count, too, as some programs copy into them first.
        const QDir dir(folder.absoluteFilePath());
        const bool isOwn = isOwnFolder(folder);
        for (const QString &name : dir.entryList(QDir::Files | QDir::Hidden, QDir::NoSort)) {
            const QString path = dir.filePath(name);
            const MediaLibrary::ElementId id = numbers_of(path);
            const auto known = before.constFind(path);
            const FileState state =
                known == before.constEnd() ? firstLook(path, id) : lookAgain(path, *known);
            if (state.isNew || state.isMoving)
                moving.insert(id.library);
            files[path] = state;
            if (!MediaLibrary::isValidIndex(id.library, id.element))
                continue;
            numbers[mediaKey(id.library, id.element)] += path;
            if (isOwn)
                complete.insert(id.library);
        }
    }
    for (auto file = before.constBegin(); file != before.constEnd(); ++file)
        if (!files.contains(file.key())) {
            moving.insert(numbers_of(file.key()).library); // another file may be about to take its place
            emit fileGone(file.key());
        }
    for (const uint32_t number : moving)
        complete.erase(number);
}

MediaFileSynchroniser::FileState MediaFileSynchroniser::lookAgain(const QString &path, FileState state)
{
    const FileStamp version = FileStamp::of(path);
    if (state.version != version)
        return {version, false, true};
    state.isNew = state.isMoving = false;
    return state;
}

// The state of a file that wasn't there at the last check. With a line in the index and a current thumbnail
// there is nothing to do.
MediaFileSynchroniser::FileState MediaFileSynchroniser::firstLook(const QString &path,
                                                                  const MediaLibrary::ElementId &id) const
{
    FileState state{FileStamp::of(path), true};
    state.isMoving = !state.version.isSettled();
    const MediaLibrary::EntryPointer entry = library.entry(id);
    if (entry->mediaPath == path && is_current(entry->thumbPath, state.version) &&
        (can_date_films(entry->thumbPath) || is_still_to_come(state.version)))
        state.treatment = FileState::DONE;
    return state;
}

void MediaFileSynchroniser::followMissing()
{
    for (const MediaLibrary::ElementId &id : library.elementIds()) {
        const MediaLibrary::EntryPointer entry = library.entry(id);
        if (files.contains(entry->mediaPath) || QFileInfo::exists(entry->mediaPath))
            continue;
        if (!followRenamed(*entry))
            library.await(id);
        index.writeSoon();
    }
}

// Finds the file of an element under a new name, and lets it be played at once. A renamed file is older than
// its thumbnail. It may also be another film with an old date, so it is still looked into.
bool MediaFileSynchroniser::followRenamed(MediaLibrary::Entry entry)
{
    const FileStamp thumbnail = FileStamp::of(entry.thumbPath);
    QStringList renamed;
    for (const QString &path : numbers[mediaKey(entry.library, entry.element)])
        if (files[path].isNew && files[path].version.time <= thumbnail.time)
            renamed += path;
    const QString path = youngest(renamed);
    if (path.isEmpty())
        return false;
    // A shown name that was made from the file's name is made anew.
    if (entry.name == shownNameOfFile(QFileInfo(entry.mediaPath).fileName()))
        entry.name = shownNameOfFile(QFileInfo(path).fileName());
    entry.mediaPath = path;
    return library.add(entry);
}

// The youngest of the files that may be media.
QString MediaFileSynchroniser::youngest(const QStringList &paths) const
{
    QString best;
    for (const QString &path : paths)
        if (files[path].treatment != FileState::FAILED &&
            (best.isEmpty() || fs_file_time(QFileInfo(best)) < fs_file_time(QFileInfo(path))))
            best = path;
    return best;
}

// The element for a number that has files: as the library has it, or as it will be. Its path is empty while
// the file that the index names may still come back.
MediaLibrary::Entry MediaFileSynchroniser::elementOf(uint32_t key) const
{
    const MediaLibrary::ElementId id = {libraryOfKey(key), key % 65536};
    MediaLibrary::Entry entry = *library.entry(id);
    if (!entry.mediaPath.isEmpty() || library.isAwaited(id))
        return entry;
    entry.library = id.library;
    entry.element = id.element;
    entry.mediaPath = youngest(numbers.at(key));
    return entry;
}

void MediaFileSynchroniser::askForTreatment(bool withLines)
{
    QStringList unlisted, changed;
    QList<MediaLibrary::Entry> unseen;
    for (const auto &[key, paths] : numbers) {
        const MediaLibrary::Entry entry = elementOf(key);
        for (const QString &path : paths) {
            FileState &state = files[path];
            const bool hasNumber = path == entry.mediaPath, isListed = hasNumber && !entry.name.isEmpty();
            // A file that isn't listed is treated anew: another film may have its thumbnail now.
            if (!isListed && state.treatment != FileState::FAILED)
                state.treatment = FileState::OPEN;
            else if (state.treatment == FileState::DONE && !is_current(entry.thumbPath, state.version))
                state.treatment = FileState::LISTED;
            if (!hasNumber || state.isMoving)
                continue;
            if (state.treatment == FileState::OPEN)
                (isListed ? changed : unlisted) += path;
            else if (state.treatment == FileState::LISTED)
                unseen += entry;
        }
    }
    if (const QStringList all = unlisted + changed; withLines && !all.isEmpty())
        emit linesWanted(all);
    askForThumbnails(unseen);
}

void MediaFileSynchroniser::askForThumbnails(const QList<MediaLibrary::Entry> &entries)
{
    if (entries.isEmpty() || thumbnailsRest || !thumbnailsHaveRoom())
        return;
    thumbnailsRest = true;
    for (const MediaLibrary::Entry &entry : entries)
        emit outOfDate(entry);
    emit endOfUpdates();
}

// ---- What the conversion says ----------------------------------------------------------------------------

// After a rebuild, lines are asked for again: files that have come meanwhile aren't in the new index.
void MediaFileSynchroniser::takeConversions()
{
    index.takeConversions();
    askForTreatment(true);
}

void MediaFileSynchroniser::takeLine(const QString &path, const FileStamp &version, const QString &indexLine)
{
    files[path] = {version, false, false, indexLine.isEmpty() ? FileState::FAILED : FileState::LISTED};
    index.readChanges();
    if (!indexLine.isEmpty() && library.update(indexLine))
        index.writeSoon();
}

void MediaFileSynchroniser::noteTreated(const QString &path, const FileStamp &version, bool succeeded)
{
    FileState &state = files[path];
    if (state.treatment == FileState::LISTED && state.version != version)
        return; // the file's line is of another version
    state = {version, false, false, succeeded ? FileState::DONE : FileState::FAILED};
}

void MediaFileSynchroniser::noteThumbnail(uint32_t libraryNumber, uint32_t element)
{
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Thumbnail has changed: l%d e%d", int(libraryNumber), int(element));
    library.increaseSerial(libraryNumber, element);
    index.writeSoon();
}

void MediaFileSynchroniser::tryFailedAgain()
{
    for (FileState &state : files)
        if (state.treatment == FileState::FAILED)
            state.treatment = FileState::OPEN;
}
