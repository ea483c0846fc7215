// The media manager's recordings. Consoles ask on the "Media" thread; the work is done on the GUI thread.
#include "media/src/manager/media_manager.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/media_names.h"

namespace
{

// The three names are fixed and lie directly in the data directory, so there is room for one
// unfiled snapshot and one unfiled text at a time.
constexpr char SNAPSHOT[] = "output.png";
constexpr char SNAPSHOT_THUMBNAIL[] = "thumb.tmp.jpg";
constexpr char NEW_TEXT[] = "new_text.txt";

// A look every 50 ms for at most 3000 ms makes about 60 looks before the queue goes on without the
// picture.
constexpr int SNAPSHOT_WAIT_MS = 3000;
constexpr int SNAPSHOT_LOOK_MS = 50;
constexpr size_t MOST_RECORD_COMMANDS = 64;

QString hand_over_path(const char *name)
{
    return dataFilePath({}, name);
}

// Moves a hand-over file to its place and replaces what is there. On failure it logs and returns
// false. The complaint completes the sentence, as in "Couldn't copy snapshot (12/5) to", followed
// by the bare file name.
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

void MediaManager::snapshotOutput()
{
    askToRecord([this] { takeSnapshot(); });
}

void MediaManager::recordText(const QByteArray &text)
{
    // The lambda holds its own QByteArray, because the caller's reference may be gone when the
    // command runs.
    askToRecord([this, text] { keepText(text); });
}

void MediaManager::assignRecording(uint32_t libraryNumber, uint32_t element)
{
    askToRecord([this, libraryNumber, element] { fileRecording(libraryNumber, element); });
}

// Queues a command, and starts the work if none is going on. The command being worked on stays in
// the queue, so a size of 1 after the push means that no call of nextRecordCommand is running or
// due. With a larger size, the present run gets to the new command itself.
void MediaManager::askToRecord(std::function<void()> command)
{
    QMutexLocker lock(&recordMutex);
    // The running command counts too: with 64 in the queue, the next one is dropped and its caller
    // isn't told.
    if (recordCommands.size() >= MOST_RECORD_COMMANDS) {
        log_printf(LEVEL_WARNING, "Too many record commands at once: one is dropped");
        return;
    }
    recordCommands.push_back(std::move(command));
    const bool idle = recordCommands.size() == 1;
    // Unlock before the call: on the manager's own thread invokeMethod runs the lambda at once,
    // and nextRecordCommand locks the same mutex, which isn't recursive.
    lock.unlock();
    if (idle)
        QMetaObject::invokeMethod(this, [this] { nextRecordCommand(); });
}

// One at a time, with pictures drawn between them. Nothing overtakes a snapshot that is still being taken.
void MediaManager::nextRecordCommand()
{
    QMutexLocker lock(&recordMutex);
    if (!snapshotIsComing()) {
        // The command runs without the lock, so that other threads can add more meanwhile. It is
        // removed afterwards; if it left the queue first, askToRecord could find the queue empty
        // and start a second run.
        const std::function<void()> command = recordCommands.front();
        lock.unlock();
        command();
        lock.relock();
        recordCommands.pop_front();
    }
    if (!recordCommands.empty())
        QTimer::singleShot(SNAPSHOT_LOOK_MS, this, [this] { nextRecordCommand(); });
}

// Asks the window for a picture and notes that a snapshot is pending. The old files must go first:
// snapshotIsComing takes the presence of both as the sign that the new ones are done.
void MediaManager::takeSnapshot()
{
    for (const char *old : {SNAPSHOT, SNAPSHOT_THUMBNAIL})
        fs_remove_file(hand_over_path(old));
    if (videoWindow)
        saveOutputImage(SNAPSHOT, SNAPSHOT_THUMBNAIL);
    snapshotAge.start();
    recording = Recording::SNAPSHOT;
}

// A stored text takes the place of a pending snapshot as the recording to be filed. When writing
// fails, the earlier recording stays pending.
void MediaManager::keepText(const QByteArray &text)
{
    if (replace_file(hand_over_path(NEW_TEXT), text))
        recording = Recording::TEXT;
    else
        log_printf(LEVEL_ERROR, "Write error saving new text to '%s'", NEW_TEXT);
}

// The window saves its next picture, and the thumbnail its own next one. A console may ask for both commands
// at once.
bool MediaManager::snapshotIsComing() const
{
    const bool complete =
        QFileInfo::exists(hand_over_path(SNAPSHOT)) && QFileInfo::exists(hand_over_path(SNAPSHOT_THUMBNAIL));
    // Without a window there is nothing to wait for. At 2999 ms the queue still waits; at 3000 ms
    // it moves on, and a missing file then shows up as a failed move.
    return recording == Recording::SNAPSHOT && videoWindow && !complete &&
           snapshotAge.elapsed() < SNAPSHOT_WAIT_MS;
}

void MediaManager::fileRecording(uint32_t libraryNumber, uint32_t element)
{
    // The pending recording is used up here, whatever follows. After an invalid index or a failed
    // move, the console has to record again.
    const Recording what = recording;
    recording = Recording::NONE;
    bool filed = false;
    if (what == Recording::NONE)
        log_printf(LEVEL_WARNING, "No snapshot pending for (%u/%u)", libraryNumber, element);
    else if (!MediaLibrary::isValidIndex(libraryNumber, element))
        log_printf(LEVEL_WARNING, "Invalid index %u/%u", libraryNumber, element);
    else
        filed = what == Recording::SNAPSHOT ? fileSnapshot(libraryNumber, element)
                                            : fileText(libraryNumber, element);
    if (filed)
        writeMediaLibrary();
}

// A second folder with the same number would hide the library's own.
QString MediaManager::folderForRecording(uint32_t libraryNumber) const
{
    const QString known = library.libraryName(libraryNumber);
    return known.isEmpty() ? libraryFolderPath(libraryNumber) : mediaFilePath(known);
}

bool MediaManager::fileSnapshot(uint32_t libraryNumber, uint32_t element)
{
    const QString name = threeDigitNumber(element) + "_snapshot.png";
    const QString destination = fs_join2(folderForRecording(libraryNumber), name);
    const QString thumbnail = thumbnailFileName(libraryNumber, element);
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Saving screen snapshot to %s", destination.toUtf8().constData());
    // The picture goes first; if that fails, the thumbnail isn't touched and the library gets no
    // entry.
    if (!move_recording(SNAPSHOT, destination, "copy snapshot", libraryNumber, element) ||
        !move_recording(SNAPSHOT_THUMBNAIL, dataFilePath(THUMBNAIL_FOLDER, thumbnail), "copy thumb for",
                        libraryNumber, element))
        return false;
    if (videoWindow)
        library.add(libraryNumber, element, thumbnail, "snapshot", videoWindow->width(),
                    videoWindow->height(), 1, 0, name);
    else
        log_printf(LEVEL_FATAL, "MediaManager : no VideoWindow");
    return true;
}

bool MediaManager::fileText(uint32_t libraryNumber, uint32_t element)
{
    const QString name = threeDigitNumber(element) + "_User_text.txt";
    const QString destination = fs_join2(folderForRecording(libraryNumber), name);
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Saving text to %s", destination.toUtf8().constData());
    if (!move_recording(NEW_TEXT, destination, "move new text", libraryNumber, element))
        return false;
    // Texts share one thumbnail, so a single file is moved. The first two ones stand where
    // fileSnapshot passes the width and height.
    library.add(libraryNumber, element, TEXT_THUMBNAIL, "User_text", 1, 1, 1, 0, name);
    return true;
}
