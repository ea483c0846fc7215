/*
 * Links the folder watcher, the synchroniser, the recorder and the conversion worker by signals,
 * and passes work to the thread that owns the data. Work on the library goes through
 * onThreadOfLibrary, while `worker`, `converting` and `outOfDate` belong to the GUI thread and
 * have no lock. The synchroniser reports media with old thumbnails, the manager gathers them for
 * the worker, and the end of that job lets the synchroniser ask again. Shutting down has a fixed
 * order, since the index is written while the synchroniser's thread still runs.
 */
#include "media/src/manager/media_manager.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/convert/conversion_worker_thread.h"
#include "media/src/library/media_names.h"
#include "media/src/manager/user_media_deleter.h"

namespace
{

constexpr int BASIC_MEDIA_COUNT = 5;

// Removes unfinished films of a run that was killed. They can be as large as a film.
void remove_unfinished_media()
{
    // Hidden folders are searched too. Links are left out, so nothing behind one is deleted.
    // Folders whose names begin with unfinishedFolderName() stay even when they match the pattern.
    const QStringList pattern(QString(UNFINISHED_PREFIX) + '*');
    for (const QFileInfo &library : fs_list_entries(QDir(mediaFilePath({}))))
        for (const QFileInfo &folder :
             QDir(library.filePath()).entryInfoList(pattern, QDir::Dirs | QDir::Hidden | QDir::NoSymLinks))
            if (!folder.fileName().startsWith(unfinishedFolderName()))
                fs_remove_dir_recursive(folder.filePath());
}

} // namespace

// Members are built in the order in which the header declares them: `library` has to come before
// the objects that are given it here, and `synchroniser` before the recorder, which takes its
// index.
MediaManager::MediaManager(int lookIntervalMs)
    : library(mediaFilePath(MEDIA_INDEX), 1), convertFolder(library, lookIntervalMs),
      convertWatcherThread(&convertFolder, "media_watcher"), synchroniser(library, lookIntervalMs),
      recorder(library, synchroniser.index, &synchroniser), synchroniserThread(&synchroniser, "thumb_synch"),
      lastConversionFolder(QDir::currentPath())
{
    connect(&convertFolder, &ConvertFolder::mediaFound, this, &MediaManager::convertWatchedFiles);
    connect(&convertFolder, &ConvertFolder::fileGone, &statusSender, &ThreadStatusSender::fileGone);
    connect(&statusSender, &ThreadStatusSender::progressSignal, this, &MediaManager::onConversionProgress);

    using Synchroniser = MediaFileSynchroniser;
    // A direct call lists the files on the thread that emits the signal. By default it would be
    // queued for the GUI thread, where the lister was made.
    connect(&synchroniser, &Synchroniser::linesWanted, &lister, &MediaLister::list, Qt::DirectConnection);
    connect(&lister, &MediaLister::listed, &synchroniser, &Synchroniser::takeLine);
    connect(&lister, &MediaLister::finished, &synchroniser, &Synchroniser::linesAreThere);
    // Entries and the endOfUpdates after them are queued for the same thread, so they arrive in
    // order and updateThumbnails finds the batch whole.
    connect(&synchroniser, &Synchroniser::outOfDate, this,
            [this](const MediaLibrary::Entry &entry) { outOfDate += entry; });
    connect(&synchroniser, &Synchroniser::endOfUpdates, this, &MediaManager::updateThumbnails);
    connect(&synchroniser, &Synchroniser::fileGone, &statusSender, &ThreadStatusSender::fileGone);
    connect(&synchroniser.index, &IndexKeeper::libraryChanged, this, &MediaManager::libraryChanged);
    connect(&synchroniser.index, &IndexKeeper::newMediaMerged, this,
            [this] { statusSender.status("Converted media merged into index"); });
    connect(&recorder, &Recorder::pictureWanted, this, &MediaManager::savePicture);
    connect(this, &MediaManager::startWatchingThumbs, &synchroniser, &Synchroniser::startThumbnails);
    connect(this, &MediaManager::stopWatchingThumbs, &synchroniser, &Synchroniser::stopThumbnails);
    // Started last, so that the connections above are in place before the synchroniser does any
    // work.
    synchroniserThread.start(QThread::LowestPriority);
}

MediaManager::~MediaManager()
{
    if (deleter)
        deleter->wait();
    // This only posts the end of watching. The blocking call to close below waits behind it, and
    // needs a thread that still takes events, or it would never return; so that thread stops after
    // it.
    stop();
    convertWatcherThread.stop();
    // Closes the synchroniser after all calls that wait for it.
    QMetaObject::invokeMethod(&synchroniser, &MediaFileSynchroniser::close, Qt::BlockingQueuedConnection);
    synchroniserThread.stop();
    if (worker)
        worker->stopConversion();
}

void MediaManager::onThreadOfLibrary(std::function<void()> work)
{
    // Queued even if the caller is on that thread already. The work runs after the caller has
    // returned, so it has to capture its values by copy.
    QMetaObject::invokeMethod(&synchroniser, std::move(work), Qt::QueuedConnection);
}

void MediaManager::setVideoWindow(QWindow *window, SaveOutputImage save)
{
    videoWindow = window;
    saveOutputImage = std::move(save);
}

void MediaManager::savePicture(const QString &image, const QString &thumbnail)
{
    // The window may only be asked on the GUI thread, so its size is read here and sent on by
    // value. Without a window no picture is saved, and the recorder gets an invalid size, -1 by
    // -1.
    const QSize size = videoWindow ? videoWindow->size() : QSize();
    if (videoWindow)
        saveOutputImage(image, thumbnail);
    onThreadOfLibrary([this, size] { recorder.setPictureSize(size); });
}

void MediaManager::start()
{
    // One posted call holds all three steps, so no other posted work can come between opening,
    // clearing away and watching.
    onThreadOfLibrary([this] {
        synchroniser.open();
        remove_unfinished_media();
        synchroniser.startWatching();
    });
    convertWatcherThread.start(QThread::LowestPriority);
    QMetaObject::invokeMethod(&convertFolder, &ConvertFolder::start);
}

void MediaManager::stop()
{
    onThreadOfLibrary([this] { synchroniser.stopWatching(); });
    // Only the watching stops: the thread of convertFolder still notes what has been converted.
    QMetaObject::invokeMethod(&convertFolder, &ConvertFolder::stop);
}

void MediaManager::writeMediaLibrary()
{
    onThreadOfLibrary([this] { synchroniser.index.write(); });
}

ConversionWorkerThread *MediaManager::conversionWorker()
{
    using Worker = ConversionWorkerThread;
    // Call this on the GUI thread only. After stopConversion `worker` is empty, so the next call
    // builds a new one with its own connections.
    if (!worker) {
        worker = std::make_unique<Worker>(&statusSender);
        connect(worker.get(), &Worker::thumbnailHasChanged, this, &MediaManager::updateThumbnailSerial,
                Qt::QueuedConnection);
        connect(worker.get(), &Worker::mediaTreated, &synchroniser, &MediaFileSynchroniser::noteTreated);
        connect(worker.get(), &Worker::txProgress, this, &MediaManager::conversionProgress);
        connect(worker.get(), &Worker::converted, this, &MediaManager::onFileConverted);
    }
    return worker.get();
}

void MediaManager::restartConversion()
{
    log_printf(LEVEL_INFO, "Forcing media conversion to restart");
    QMetaObject::invokeMethod(&convertFolder, &ConvertFolder::convertAll);
}

void MediaManager::stopConversion()
{
    if (!worker)
        return;
    log_printf(LEVEL_INFO, "Media conversion stopped by user");
    // Once released below, the worker has no owner but this parent, which deletes it at the latest
    // with the manager.
    worker->setParent(this);
    // Emptied before anything else is reported: onFileConverted knows by this that a late report
    // belongs to a stopped request.
    const QList<ConversionInfo> stopped = std::exchange(converting, {});
    connect(worker.get(), &QObject::destroyed, this, [this, stopped] {
        // Clears the errors of stopped conversions from the display.
        for (const ConversionInfo &request : stopped)
            emit statusSender.fileGone(request.file.filePath());
    });
    // `worker` is empty from here on, so new requests get a fresh thread while the old one comes
    // to its end.
    worker.release()->stopAndDelete();
    for (const ConversionInfo &request : stopped)
        noteConverted(request, false); // counts as failed, so the next start doesn't convert it
    emit startWatchingThumbs();        // needed here, as jobs that were dropped report no end
}

void MediaManager::rebuildIndex()
{
    conversionWorker()->rebuildIndex();
}

void MediaManager::rebuildThumbnails()
{
    // The synchroniser finds that thumbnails are missing, and has them made.
    conversionWorker()->clearThumbs();
    onThreadOfLibrary([this] { synchroniser.tryFailedAgain(); });
}

void MediaManager::findNewMedia()
{
    onThreadOfLibrary([this] { synchroniser.check(); });
}

void MediaManager::deleteUserMedia()
{
    // While a deleter exists, a second call does nothing. The QPointer turns null when that object
    // is deleted.
    if (deleter)
        return;
    deleter = new UserMediaDeleter(mediaFilePath(MEDIA_INDEX), this);
    deleter->connectTo(&statusSender);
    connect(deleter, &QThread::finished, this, &MediaManager::rebuildIndex);
    deleter->start(QThread::LowestPriority);
}

bool MediaManager::needsBasicMedia() const
{
    // Both must hold: with three files and an empty library 1 the answer is true, but a single
    // element in library 1 makes it false.
    return basicMediaFiles().size() < BASIC_MEDIA_COUNT && library.elementCount(1) == 0;
}

// ---- The library's thumbnails ----------------------------------------------------------------------------

void MediaManager::updateThumbnailSerial(uint libraryNumber, uint element)
{
    onThreadOfLibrary([=, this] { synchroniser.noteThumbnail(libraryNumber, element); });
}

void MediaManager::updateThumbnails()
{
    QList<ConversionInfo> requests;
    // Taking the whole list leaves `outOfDate` empty for the next batch, so no entry is requested
    // twice.
    for (const MediaLibrary::Entry &entry : std::exchange(outOfDate, {})) {
        ConversionInfo request(QFileInfo(entry.mediaPath));
        request.libraryFolder.clear();
        requests += request;
    }
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Updating thumbnails: %d file(s) (see log file in %s for details).",
                   requests.size(), CONVERSION_LOG_FOLDER);
    // The synchroniser sends no further batch until startThumbnails, which follows when
    // onConversionProgress sees the end of this job.
    conversionWorker()->updateThumbs(requests);
}

void MediaManager::onConversionProgress(size_t done, size_t total)
{
    // 2 of 3 makes the thumbnails rest; 3 of 3 is the end, and so is 0 of 0.
    if (done != total) {
        emit stopWatchingThumbs();
        return;
    }
    // Posted before startWatchingThumbs is emitted, so the synchroniser takes in the new media
    // first and asks for thumbnails after that.
    onThreadOfLibrary([this] { synchroniser.takeConversions(); });
    emit startWatchingThumbs();
}
