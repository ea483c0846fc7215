// The media manager's care for the index, its copy and the thumbnails.
#include "media/src/manager/media_manager.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/convert/conversion_worker_thread.h"
#include "media/src/library/index_exchange.h"
#include "media/src/library/media_names.h"

void MediaManager::watchIndex()
{
    for (const QString &path : {indexPath, QFileInfo(indexPath).path()})
        if (QFileInfo::exists(path))
            indexWatcher.addPath(path);
}

void MediaManager::watchedFileChange(const QString &path)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "MediaManager::watchedFileChange() : %s", path.toUtf8().constData());
    // While it is gone, a program may be replacing it. The layers go on with what is known.
    if (path != indexPath || !QFileInfo::exists(indexPath))
        return;
    watchIndex();
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Reading %s", indexPath.toUtf8().constData());
    library.reload();
}

void MediaManager::mediaFolderChanged()
{
    // A file that was replaced isn't watched any more, and one that is made anew wasn't yet.
    if (!indexWatcher.files().contains(indexPath)) {
        watchedFileChange(indexPath);
        return;
    }
    // The index doesn't name the folders, so it stays right when one gets another name.
    const QList<QFileInfo> folders = libraryFolders(QFileInfo(indexPath).path());
    const auto isKnown = [this](const QFileInfo &folder) {
        const QString name = folder.fileName();
        return name.contains(' ') || library.libraryName(folderNumber(name)) == name;
    };
    if (!std::all_of(folders.begin(), folders.end(), isKnown))
        library.reload();
}

bool MediaManager::writeMediaLibrary()
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "MediaManager::writeMediaLibrary() to %s", indexPath.toUtf8().constData());
    writeTimer.stop();
    indexWatcher.removePath(indexPath); // what is written here needn't be read again
    const bool written = library.write(indexPath);
    watchIndex();
    if (written)
        refreshThumbnailIndex();
    else
        log_printf(LEVEL_ERROR, "Couldn't write the media index");
    return written;
}

void MediaManager::refreshThumbnailIndex()
{
    fs_copy_file(indexPath, thumbnailIndexPath);
    emit thumbsIndexChanged();
}

void MediaManager::updateThumbnailSerial(uint libraryNumber, uint element)
{
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Thumbnail has changed: l%d e%d", int(libraryNumber), int(element));
    library.increaseSerial(libraryNumber, element);
    if (!writeTimer.isActive())
        writeTimer.start();
}

void MediaManager::onEndOfUpdates()
{
    updateThumbnails();
    const QStringList missing = missingFiles;
    missingFiles.clear();
    for (const QString &path : missing) {
        if (path == indexPath) {
            repairIndex();
        } else if (path == thumbnailIndexPath) {
            log_printf(LEVEL_INFO, "Updating thumbnail index file");
            refreshThumbnailIndex();
        } else if (Logger::isEnabled(LEVEL_FATAL)) {
            log_printf(LEVEL_FATAL, "Unexpected missing file %s", path.toUtf8().constData());
        }
    }
}

void MediaManager::updateThumbnails()
{
    QList<ConversionInfo> requests;
    for (const MediaLibrary::Entry &entry : qAsConst(outOfDate)) {
        ConversionInfo request(QFileInfo(library.filePath(entry.library, entry.element)));
        request.library = int32_t(entry.library);
        request.element = int32_t(entry.element);
        request.libraryFolder.clear();
        if (!request.file.filePath().isEmpty()) // its file may be gone by now
            requests += request;
    }
    outOfDate.clear();
    if (requests.isEmpty())
        return;
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Updating thumbnails: %d file(s) (see log file in %s for details).",
                   requests.size(), CONVERSION_LOG_FOLDER);
    conversionWorker()->updateThumbs(requests);
}

// A file that only got another name needn't be looked into: its thumbnail is younger than it.
void MediaManager::followRenamedFiles()
{
    bool renamed = false;
    for (const MediaLibrary::ElementId &id : library.elementIds()) {
        MediaLibrary::Entry entry = *library.entry(id);
        if (QFileInfo::exists(entry.mediaPath))
            continue;
        const QDateTime thumbnailTime = QFileInfo(entry.thumbPath).lastModified();
        for (const QFileInfo &file : fs_list_files_of(QFileInfo(QFileInfo(entry.mediaPath).path()))) {
            if (numberOfName(file.fileName()) != id.element || file.lastModified() > thumbnailTime)
                continue;
            // It may also be another film, with an old date. A name that came from the file goes with it.
            if (entry.name == shownNameOfFile(QFileInfo(entry.mediaPath).fileName()))
                entry.name = shownNameOfFile(file.fileName());
            entry.mediaPath = file.absoluteFilePath();
            renamed |= library.add(entry);
        }
    }
    if (renamed)
        writeMediaLibrary();
}

// What is gone from the disk leaves the library at once. What has come needs a look into its file, which the
// conversion takes.
void MediaManager::repairIndex()
{
    log_printf(LEVEL_INFO, "Missing media index : rebuilding");
    if (QFileInfo::exists(indexPath)) {
        followRenamedFiles();
        library.reload();
        if (library.hasRefusedLines())
            writeMediaLibrary();
    }
    indexIsOld = true;
    rebuildIndex();
}

void MediaManager::onConversionProgress(size_t done, size_t total)
{
    if (done != total) {
        emit stopWatchingThumbs();
        return;
    }
    takeConversions();
    emit startWatchingThumbs();
}

void MediaManager::takeConversions()
{
    const bool rebuilt = takeRebuiltIndex(), merged = takeNewMedia();
    if (rebuilt && !merged)
        writeMediaLibrary();
}

bool MediaManager::takeRebuiltIndex()
{
    if (!QFileInfo::exists(rebuiltIndexPath()))
        return false;
    log_printf(LEVEL_INFO, "Removing old media index");
    indexIsOld = false;
    indexWatcher.removePath(indexPath);
    const bool replaced = fs_move_file_overwrite(rebuiltIndexPath(), indexPath, true);
    if (replaced)
        library.reloadRebuilt();
    else
        log_printf(LEVEL_ERROR, "Couldn't replace the media index");
    watchIndex();
    return replaced;
}

bool MediaManager::takeNewMedia()
{
    const QMutexLocker lock(&newMediaListMutex);
    if (!QFileInfo::exists(newMediaListPath()))
        return false;
    log_printf(LEVEL_INFO, "Merging new content into media index");
    library.merge(MediaLibrary(newMediaListPath()));
    if (!writeMediaLibrary())
        return false; // the next job's end tries again
    statusSender.status("Converted media merged into index");
    fs_remove_file(newMediaListPath());
    return true;
}
