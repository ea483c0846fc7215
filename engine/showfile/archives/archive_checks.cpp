/*
 * Turns the result of a libarchive or system call into true or false, and logs the reason for a
 * failure.
 */
#include <archive.h>
#include <cerrno>
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/showfile/archives/archive_files.h"

// Only ARCHIVE_OK passes. A warning is logged and gives false too, so a caller that accepts
// warnings must compare the result itself.
bool archive_check(int result, const QString &what, archive *handle)
{
    if (result == ARCHIVE_OK)
        return true;
    const QString line = QString("%1 failed.  Archive:%2 libarchive_errno:%3 %4")
                             .arg(what, QString(), QString::number(archive_errno(handle)),
                                  QString::fromUtf8(archive_error_string(handle)));
    host_log_debug("%s", qUtf8Printable(line));
    return false;
}

bool archive_check_errno(int64_t result, const QString &what, const QString &archive_name)
{
    if (result >= 0)
        return true;
    // Saved first, because building the strings may change errno.
    const int error = errno;
    const QString line =
        QString("%1 failed.  Archive:%2 errno:%3 %4")
            .arg(what, archive_name, QString::number(error), QString::fromUtf8(strerror(error)));
    host_log_debug("%s", qUtf8Printable(line));
    return false;
}
