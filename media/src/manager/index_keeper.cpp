#include "media/src/manager/index_keeper.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/index_exchange.h"
#include "media/src/library/library_folders.h"
#include "media/src/library/media_library.h"
#include "media/src/library/media_names.h"

static constexpr int WRITE_DELAY_MS = 1000;
static constexpr int TELL_PAUSE_MS = 1000;

// True when the file ends with a whole line. Programs that write a file piece by piece seldom pause there.
static bool ends_with_line(QFile &file)
{
    return file.size() > 0 && file.seek(file.size() - 1) && file.read(1) == "\n";
}

IndexKeeper::IndexKeeper(MediaLibrary &library, QObject *parent)
    : QObject(parent), library(library), path(QFileInfo(mediaFilePath(MEDIA_INDEX)).absoluteFilePath()),
      copyPath(QFileInfo(dataFilePath(THUMBNAIL_FOLDER, MEDIA_INDEX)).absoluteFilePath()),
      known(FileStamp::of(path)), writeTimer(this), tellTimer(this)
{
    library.onChange = [this] { tellOfChange(); };
    tellTimer.setSingleShot(true);
    connect(&tellTimer, &QTimer::timeout, this, [this] {
        tellPause.setRemainingTime(TELL_PAUSE_MS);
        emit libraryChanged();
    });
    writeTimer.setSingleShot(true);
    writeTimer.setInterval(WRITE_DELAY_MS);
    connect(&writeTimer, &QTimer::timeout, this, [this] {
        readChanges();
        write();
    });
}

void IndexKeeper::tellOfChange()
{
    if (!tellTimer.isActive())
        tellTimer.start(int(tellPause.remainingTime()));
}

void IndexKeeper::open()
{
    if (watcher)
        return;
    fs_make_dir(QFileInfo(path).path());
    watcher = std::make_unique<QFileSystemWatcher>();
    for (const auto signal : {&QFileSystemWatcher::fileChanged, &QFileSystemWatcher::directoryChanged}) {
        connect(watcher.get(), signal, this, [this] {
            watch();
            readChanges();
            followFolders(libraryFolders(QFileInfo(path).path()));
        });
    }
    watch();
}

void IndexKeeper::followFolders(const QList<QFileInfo> &found)
{
    if (library.followFolders(found))
        writeSoon();
}

// Watches the index and its folder again: Qt stops watching a file that was replaced, and can't watch one
// that is missing.
void IndexKeeper::watch()
{
    const QStringList watched = watcher->files() + watcher->directories();
    for (const QString &each : {path, QFileInfo(path).path()})
        if (!watched.contains(each) && QFileInfo::exists(each))
            watcher->addPath(each);
}

void IndexKeeper::close()
{
    watcher.reset();
    for (int i = 0; i < 2 && unsaved; ++i) { // twice, as others may write at the same time
        readChanges();
        write();
    }
}

// ---- Reading ---------------------------------------------------------------------------------------------

// True when others have changed the index. A missing index doesn't count, as a program may be replacing it:
// the layers go on with the known one.
bool IndexKeeper::hasChanged() const
{
    const FileStamp version = FileStamp::of(path);
    return version.exists() && version != known;
}

void IndexKeeper::readChanges()
{
    if (!hasChanged())
        return;
    const FileStamp version = FileStamp::of(path);
    QFile file(path);
    const bool isReadable = file.open(QIODevice::ReadOnly);
    if (!version.isSettled() && !(isReadable && ends_with_line(file))) {
        writeSoon(); // before writing, changes are read again
        return;
    }
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "MediaManager::watchedFileChange() : %s", path.toUtf8().constData());
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Reading %s", path.toUtf8().constData());
    known = version;
    if (isReadable && version.size > 0)
        library.reload();
    else
        writeSoon(); // the index is empty: a full disk may have cost its content
}

void IndexKeeper::catchUp()
{
    takeConversions();
    const QFileInfo index(path), copy(copyPath);
    if (unsaved || (!index.exists() && !library.elementIds().isEmpty())) {
        write();
    } else if (index.exists() && (!copy.exists() || copy.lastModified() < index.lastModified())) {
        log_printf(LEVEL_INFO, "Updating thumbnail index file");
        refreshCopy();
    }
}

// ---- Writing ---------------------------------------------------------------------------------------------

void IndexKeeper::writeSoon()
{
    unsaved = true;
    if (!writeTimer.isActive())
        writeTimer.start();
}

bool IndexKeeper::write()
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "MediaManager::writeMediaLibrary() to %s", path.toUtf8().constData());
    writeTimer.stop();
    unsaved = !library.write(path, [this] { return !hasChanged(); });
    if (unsaved && hasChanged()) {
        readChanges();
        writeSoon();
        return false;
    }
    if (unsaved) {
        log_printf(LEVEL_ERROR, "Couldn't write the media index");
        return false;
    }
    known = FileStamp::of(path);
    refreshCopy();
    return true;
}

void IndexKeeper::refreshCopy()
{
    fs_copy_file(path, copyPath);
}

// ---- Conversions -----------------------------------------------------------------------------------------

void IndexKeeper::takeConversions()
{
    readChanges();
    const bool isRebuilt = QFileInfo::exists(rebuiltIndexPath());
    if (isRebuilt) {
        log_printf(LEVEL_INFO, "Removing old media index");
        library.reloadRebuilt(rebuiltIndexPath());
    }
    // The lock is needed, as a conversion job may add new media meanwhile.
    const QMutexLocker lock(&newMediaListMutex);
    const bool hasNewMedia = QFileInfo::exists(newMediaListPath());
    if (hasNewMedia) {
        log_printf(LEVEL_INFO, "Merging new content into media index");
        library.merge(MediaLibrary(newMediaListPath()));
    }
    if ((!isRebuilt && !hasNewMedia) || !write())
        return; // if writing has failed, the next check tries again
    if (isRebuilt)
        fs_remove_file(rebuiltIndexPath());
    if (hasNewMedia) {
        fs_remove_file(newMediaListPath());
        emit newMediaMerged();
    }
}
