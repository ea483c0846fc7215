#include "media/src/library/file_stamp.h"

#include <QDateTime>
#include <QFile>
#include <sys/stat.h>

FileStamp FileStamp::of(const QString &path)
{
    struct stat status;
    if (stat(QFile::encodeName(path), &status) != 0)
        return {};
    return {qint64(status.st_mtim.tv_sec) * 1000000000 + status.st_mtim.tv_nsec, status.st_size};
}

// A film that is being copied changes all the time, which can take minutes.
bool FileStamp::isSettled() const
{
    constexpr qint64 settledMs = 3000;
    const qint64 age = QDateTime::currentMSecsSinceEpoch() - time / 1000000;
    return age < 0 || age >= settledMs;
}
