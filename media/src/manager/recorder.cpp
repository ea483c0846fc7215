/*
 * Takes requests to record and file things, and works through them in order on the thread of the
 * Recorder. The public calls wrap their work in a function for ask(), which queues it under the
 * mutex; nextCommand() runs the queue. Taking a snapshot or keeping a text fills hand-over files
 * and sets the shared state "recording"; a later assignment moves the files into a library folder,
 * adds the entry and writes the index. The picture itself is made by whoever receives
 * pictureWanted, so the queue stands still until both image files exist or the wait is given up.
 */
#include "media/src/manager/recorder.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "media/src/base/image_saving.h"
#include "media/src/library/media_library.h"
#include "media/src/library/media_names.h"
#include "media/src/manager/index_keeper.h"

#include <QTimer>

namespace
{

constexpr char SNAPSHOT[] = "output.png";
constexpr char SNAPSHOT_THUMBNAIL[] = "thumb.tmp.jpg";
constexpr char NEW_TEXT[] = "new_text.txt";

// The time limit counts while no image is being saved; snapshotIsComing waits longer for a save
// that is under way.
constexpr int SNAPSHOT_WAIT_MS = 3000;
constexpr int SNAPSHOT_LOOK_MS = 50;
constexpr size_t MOST_RECORD_COMMANDS = 64;

QString hand_over_path(const char *name)
{
    return dataFilePath({}, name);
}

// Returns false after logging, so that callers can stop before they add an entry for a file that
// isn't there.
bool move_recording(const char *source, const QString &destination, const char *complaint, uint32_t library,
                    uint32_t element)
{
    if (fs_move_file_overwrite(hand_over_path(source), destination))
        return true;
    const QByteArray name = QFileInfo(destination).fileName().toUtf8();
    log_printf(LEVEL_ERROR, "Couldn't %s (%u/%u) to %s", complaint, library, element, name.constData());
    return false;
}

} // namespace

// Keeps references to the library and the index, so both must outlive this object.
Recorder::Recorder(MediaLibrary &library, IndexKeeper &index, QObject *parent)
    : QObject(parent), library(library), index(index)
{
}

void Recorder::snapshotOutput()
{
    ask([this] { takeSnapshot(); });
}

void Recorder::recordText(const QByteArray &text)
{
    // The text is captured by value, since the command may run after the caller has returned.
    ask([this, text] { keepText(text); });
}

void Recorder::assignRecording(uint32_t libraryNumber, uint32_t element)
{
    ask([this, libraryNumber, element] { fileRecording(libraryNumber, element); });
}

// May be called from several threads. The first command stays queued while it runs, so finding
// just the new one there means that nothing is running and no timer is pending; then the work has
// to be started here.
void Recorder::ask(std::function<void()> command)
{
    QMutexLocker lock(&mutex);
    if (commands.size() >= MOST_RECORD_COMMANDS) {
        log_printf(LEVEL_WARNING, "Too many record commands at once: one is dropped");
        return;
    }
    commands.push_back(std::move(command));
    const bool idle = commands.size() == 1;
    // invokeMethod calls directly when this is already the object's thread. nextCommand would then
    // wait forever for a mutex that is still held here.
    lock.unlock();
    if (idle)
        QMetaObject::invokeMethod(this, [this] { nextCommand(); });
}

// Runs the commands one after the other. Nothing overtakes a snapshot that is still being taken.
void Recorder::nextCommand()
{
    QMutexLocker lock(&mutex);
    // Runs until the queue is empty or a snapshot is awaited. Say a console asks for a snapshot
    // and its place at once: takeSnapshot runs and is removed, then the loop stops before
    // fileRecording because the files are missing. The timer looks again after 50 ms, and
    // fileRecording runs once both files exist.
    while (!commands.empty() && !snapshotIsComing()) {
        const std::function<void()> command = commands.front();
        // Commands touch files and send signals, so they run unlocked. Otherwise callers of ask()
        // would wait for the disk, and a command that calls ask() would block itself.
        lock.unlock();
        command();
        lock.relock();
        commands.pop_front();
    }
    if (!commands.empty())
        QTimer::singleShot(SNAPSHOT_LOOK_MS, this, [this] { nextCommand(); });
}

void Recorder::takeSnapshot()
{
    for (const char *old : {SNAPSHOT, SNAPSHOT_THUMBNAIL})
        fs_remove_file(hand_over_path(old));
    // This must be cleared before the signal: a directly connected receiver may call
    // setPictureSize during the emit, and clearing it later would lose that answer. The age is
    // started earlier for the same reason, as snapshotIsComing reads it.
    hasAnswer = false;
    snapshotAge.start();
    recording = Recording::SNAPSHOT;
    emit pictureWanted(SNAPSHOT, SNAPSHOT_THUMBNAIL);
}

// An empty size ends the wait for the snapshot. Any other size is kept for the library entry and
// leaves the wait to the files.
void Recorder::setPictureSize(const QSize &size)
{
    pictureSize = size;
    hasAnswer = true;
}

void Recorder::keepText(const QByteArray &text)
{
    // The state changes after a successful write, so a failed one leaves the earlier recording
    // pending.
    if (replace_file(hand_over_path(NEW_TEXT), text))
        recording = Recording::TEXT;
    else
        log_printf(LEVEL_ERROR, "Write error saving new text to '%s'", NEW_TEXT);
}

// True while the last snapshot is still being saved. The window and the thumbnail each save their next
// picture, and a console may ask for a snapshot and its place at once. A window that draws nothing never
// saves; but a large picture can take long.
bool Recorder::snapshotIsComing() const
{
    // Ask this first: the files may be complete a moment later.
    const bool isBeingSaved = imagesAreBeingSaved();
    const bool complete =
        QFileInfo::exists(hand_over_path(SNAPSHOT)) && QFileInfo::exists(hand_over_path(SNAPSHOT_THUMBNAIL));
    // Until the window has answered, pictureSize may still be that of the snapshot before, so an
    // empty size alone proves nothing.
    const bool hasNoWindow = hasAnswer && pictureSize.isEmpty();
    // With a save under way, the queue still waits at 5000 ms. With none, it gives up at 3000 ms.
    return recording == Recording::SNAPSHOT && !hasNoWindow && !complete &&
           (isBeingSaved || snapshotAge.elapsed() < SNAPSHOT_WAIT_MS);
}

void Recorder::fileRecording(uint32_t libraryNumber, uint32_t element)
{
    // Taken and cleared before the checks, so a recording can be assigned once, even if the index
    // is invalid or a move fails.
    const Recording what = recording;
    recording = Recording::NONE;
    bool filed = false;
    // Comes before folderFor and library.add use the library, and runs even if nothing is filed.
    // The index is written after a successful filing.
    index.readChanges();
    if (what == Recording::NONE)
        log_printf(LEVEL_WARNING, "No snapshot pending for (%u/%u)", libraryNumber, element);
    else if (!MediaLibrary::isValidIndex(libraryNumber, element))
        log_printf(LEVEL_WARNING, "Invalid index %u/%u", libraryNumber, element);
    else
        filed = what == Recording::SNAPSHOT ? fileSnapshot(libraryNumber, element)
                                            : fileText(libraryNumber, element);
    if (filed)
        index.write();
}

// The library's present folder, if there is one: a second folder with the same number would hide it.
QString Recorder::folderFor(uint32_t libraryNumber) const
{
    const QString known = library.libraryName(libraryNumber);
    return known.isEmpty() ? libraryFolderPath(libraryNumber) : mediaFilePath(known);
}

bool Recorder::fileSnapshot(uint32_t libraryNumber, uint32_t element)
{
    const QString name = threeDigitNumber(element) + "_snapshot.png";
    const QString destination = fs_join2(folderFor(libraryNumber), name);
    const QString thumbnail = thumbnailFileName(libraryNumber, element);
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Saving screen snapshot to %s", destination.toUtf8().constData());
    // A failed first move skips the second, and either failure keeps the entry out of the library.
    if (!move_recording(SNAPSHOT, destination, "copy snapshot", libraryNumber, element) ||
        !move_recording(SNAPSHOT_THUMBNAIL, dataFilePath(THUMBNAIL_FOLDER, thumbnail), "copy thumb for",
                        libraryNumber, element))
        return false;
    if (pictureSize.isEmpty())
        log_printf(LEVEL_FATAL, "MediaManager : no VideoWindow");
    else
        library.add(libraryNumber, element, thumbnail, "snapshot", pictureSize.width(), pictureSize.height(),
                    1, 0, name);
    return true;
}

bool Recorder::fileText(uint32_t libraryNumber, uint32_t element)
{
    const QString name = threeDigitNumber(element) + "_User_text.txt";
    const QString destination = fs_join2(folderFor(libraryNumber), name);
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Saving text to %s", destination.toUtf8().constData());
    if (!move_recording(NEW_TEXT, destination, "move new text", libraryNumber, element))
        return false;
    // A text has no picture size, so 1 by 1 stands in for the width and height; the thumbnail is
    // shared by all texts.
    library.add(libraryNumber, element, TEXT_THUMBNAIL, "User_text", 1, 1, 1, 0, name);
    return true;
}
