#include "media/src/manager/media_manager.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/convert/conversion_worker_thread.h"
#include "media/src/library/media_names.h"
#include "media/src/manager/user_media_deleter.h"

namespace
{

constexpr int WRITE_DELAY_MS = 1000;
constexpr int BASIC_MEDIA_COUNT = 5;

// Leftovers of a conversion that was killed. They can be as large as a film.
void remove_unfinished_media()
{
    const QStringList pattern(QString(UNFINISHED_PREFIX) + '*');
    for (const QFileInfo &library : fs_list_entries(QDir(mediaFilePath({}))))
        for (const QFileInfo &folder :
             QDir(library.filePath()).entryInfoList(pattern, QDir::Dirs | QDir::Hidden | QDir::NoSymLinks))
            fs_remove_dir_recursive(folder.filePath());
}

} // namespace

MediaManager::MediaManager(int lookIntervalMs)
    : library(mediaFilePath(MEDIA_INDEX), 1),
      indexPath(QFileInfo(mediaFilePath(MEDIA_INDEX)).absoluteFilePath()),
      thumbnailIndexPath(QFileInfo(dataFilePath(THUMBNAIL_FOLDER, MEDIA_INDEX)).absoluteFilePath()),
      convertWatcher(dataFilePath(CONVERT_FOLDER, {}), lookIntervalMs),
      convertWatcherThread(&convertWatcher, "media_watcher"),
      synchroniser(indexPath, thumbnailIndexPath, lookIntervalMs),
      synchroniserThread(&synchroniser, "thumb_synch"), lastConversionFolder(QDir::currentPath())
{
    writeTimer.setSingleShot(true);
    writeTimer.setInterval(WRITE_DELAY_MS);
    connect(&writeTimer, &QTimer::timeout, this, &MediaManager::writeMediaLibrary);

    connect(&indexWatcher, &QFileSystemWatcher::fileChanged, this, &MediaManager::watchedFileChange);
    connect(&indexWatcher, &QFileSystemWatcher::directoryChanged, this, &MediaManager::mediaFolderChanged);

    connect(&convertWatcher, &DirectoryWatcher::newFile, this, &MediaManager::addFileToConvert);
    connect(&convertWatcher, &DirectoryWatcher::changedFile, this, &MediaManager::addFileToConvert);
    connect(&convertWatcher, &DirectoryWatcher::endOfChanges, this, &MediaManager::convertWatchedFiles);
    connect(&statusSender, &ThreadStatusSender::progressSignal, this, &MediaManager::onConversionProgress);

    connect(&synchroniser, &MediaFileSynchroniser::outOfDate, this,
            [this](const MediaLibrary::Entry &entry) { outOfDate += entry; });
    connect(&synchroniser, &MediaFileSynchroniser::missingFile, this, [this](const QString &path) {
        if (!missingFiles.contains(path))
            missingFiles += path;
    });
    connect(&synchroniser, &MediaFileSynchroniser::endOfUpdates, this, &MediaManager::onEndOfUpdates);
    connect(this, &MediaManager::startWatchingThumbs, &synchroniser, &MediaFileSynchroniser::startWatching);
    connect(this, &MediaManager::stopWatchingThumbs, &synchroniser, &MediaFileSynchroniser::stopWatching);
}

MediaManager::~MediaManager()
{
    if (deleter)
        deleter->wait();
    stop();
    if (worker)
        worker->stopConversion();
}

void MediaManager::setVideoWindow(QWindow *window, SaveOutputImage save)
{
    videoWindow = window;
    saveOutputImage = std::move(save);
}

void MediaManager::start()
{
    fs_make_dir(dataFilePath(CONVERT_FOLDER, {}));
    fs_make_dir(mediaFilePath({}));
    watchIndex();
    takeConversions(); // of a run that was cut short
    if (!worker)
        remove_unfinished_media();
    convertWatcherThread.start(QThread::LowestPriority);
    QMetaObject::invokeMethod(&convertWatcher, &DirectoryWatcher::start);
    synchroniserThread.start(QThread::LowestPriority);
    emit startWatchingThumbs();
}

void MediaManager::stop()
{
    synchroniserThread.stop();
    convertWatcherThread.stop();
    if (writeTimer.isActive())
        writeMediaLibrary();
}

ConversionWorkerThread *MediaManager::conversionWorker()
{
    if (!worker) {
        worker = std::make_unique<ConversionWorkerThread>(&statusSender);
        connect(worker.get(), &ConversionWorkerThread::thumbnailHasChanged, this,
                &MediaManager::updateThumbnailSerial, Qt::QueuedConnection);
        connect(worker.get(), &ConversionWorkerThread::txProgress, this, &MediaManager::conversionProgress);
    }
    return worker.get();
}

void MediaManager::restartConversion()
{
    log_printf(LEVEL_INFO, "Forcing media conversion to restart");
    QMetaObject::invokeMethod(&convertWatcher, &DirectoryWatcher::forgetLastLook);
}

void MediaManager::stopConversion()
{
    if (!worker)
        return;
    log_printf(LEVEL_INFO, "Media conversion stopped by user");
    worker->stopConversion();
    worker->stop();
    worker->setParent(this);
    worker.release()->deleteLater(); // its last reports are still on their way
    if (std::exchange(indexIsOld, false) && !missingFiles.contains(indexPath))
        missingFiles += indexPath; // the synchroniser tells of each change only once
    emit startWatchingThumbs();    // no end of the job will come
}

void MediaManager::rebuildIndex()
{
    conversionWorker()->rebuildIndex();
}

void MediaManager::rebuildThumbnails()
{
    conversionWorker()->clearThumbs();
}

void MediaManager::deleteUserMedia()
{
    if (deleter)
        return;
    deleter = new UserMediaDeleter(indexPath, this);
    deleter->connectTo(&statusSender);
    connect(deleter, &QThread::finished, this, &MediaManager::rebuildIndex);
    deleter->start(QThread::LowestPriority);
}

bool MediaManager::needsBasicMedia() const
{
    return basicMediaFiles().size() < BASIC_MEDIA_COUNT && library.elementCount(1) == 0;
}
