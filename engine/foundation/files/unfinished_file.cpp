/*
 * Marks a file as in use with an flock that lasts as long as its object. The constructor makes a
 * randomly named file, or links an existing one, and locks it; the destructor removes the name and
 * then lets go of the lock. The first write into a folder tries the same lock on each file with
 * the common name start, and deletes those it gets. open() gives out streams on duplicates of the
 * one descriptor, so they share its lock and its position.
 */
#include "engine/foundation/files/unfinished_file.h"

#include <QFile>
#include <QSet>
#include <QUuid>
#include <dirent.h>
#include <fcntl.h>
#include <mutex>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

constexpr char UNFINISHED_NAME_START[] = ".ardova-unfinished-";

bool has_a_name(int descriptor)
{
    struct stat status;
    // A file whose last name was removed stays open and usable; only its link count of 0 shows it.
    return fstat(descriptor, &status) == 0 && status.st_nlink > 0;
}

// The system frees the locks of a program however it ends.
void remove_abandoned_files(const QByteArray &folder)
{
    DIR *dir = opendir(folder);
    if (!dir)
        return;
    while (const dirent *entry = readdir(dir)) {
        if (!std::string_view(entry->d_name).starts_with(UNFINISHED_NAME_START))
            continue;
        // A symbolic link fails to open here, and a pipe can't block the search.
        const int file = openat(dirfd(dir), entry->d_name, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (file < 0)
            continue;
        if (flock(file, LOCK_EX | LOCK_NB) == 0)
            unlinkat(dirfd(dir), entry->d_name, 0);
        close(file);
    }
    closedir(dir);
}

// Folders of thousands of fixtures aren't listed for every file that is written.
bool is_first_write_into(const QByteArray &folder)
{
    static std::mutex mutex;
    static auto &seen = *new QSet<QByteArray>; // files are written until the very end
    const std::lock_guard lock(mutex);
    const bool first = !seen.contains(folder);
    seen.insert(folder);
    return first;
}

} // namespace

UnfinishedFile::UnfinishedFile(const QString &folder, const QString &existing)
{
    const QByteArray place = QFile::encodeName(folder);
    // O_EXCL makes a name that is taken fail instead of opening a stranger's file. A linked file
    // exists already by the time it is opened.
    const int create = existing.isEmpty() ? O_CREAT | O_EXCL : 0;
    if (is_first_write_into(place))
        remove_abandoned_files(place);
    constexpr int attempts = 3;
    for (int i = 0; i < attempts; ++i) {
        const QByteArray path =
            place + '/' + UNFINISHED_NAME_START + QUuid::createUuid().toByteArray(QUuid::Id128);
        if (!create && link(QFile::encodeName(existing), path))
            return;
        const int file = ::open(path, O_WRONLY | O_CLOEXEC | create, 0666);
        if (file < 0)
            return;
        // Until it is locked, another program can take it for abandoned.
        flock(file, LOCK_EX);
        // Between open and flock another program may have locked and deleted the file. The lock is
        // then on a file without a name, so the next round tries a new one.
        if (has_a_name(file)) {
            name = path;
            descriptor = file;
            return;
        }
        close(file);
    }
}

UnfinishedFile::~UnfinishedFile()
{
    if (descriptor < 0)
        return;
    // The name goes while the lock is still held. After a move it no longer exists, and unlink
    // just fails.
    unlink(name);
    close(descriptor);
}

FILE *UnfinishedFile::open() const
{
    if (descriptor < 0 || !has_a_name(descriptor))
        return nullptr;
    // Closing the duplicate leaves the descriptor open, and with it the lock.
    const int copy = fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
    FILE *file = copy < 0 ? nullptr : fdopen(copy, "wb");
    if (!file && copy >= 0)
        close(copy);
    return file;
}

bool file_close_synced(FILE *file)
{
    // fsync sees only what has left the stream's buffer, so fflush comes first. The stream is
    // closed even if one of these fails.
    const bool written = !ferror(file) && fflush(file) == 0 && fsync(fileno(file)) == 0;
    return fclose(file) == 0 && written;
}
