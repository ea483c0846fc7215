// Gets files from other consoles. The size that a console names isn't trusted.

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QStorageInfo>
#include <QtEndian>
#include <algorithm>

#include <poll.h>

#include "engine/comms/comms.h"
#include "engine/comms/file_transfer.h"
#include "engine/comms/ports.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/data_dir.h"

namespace
{

constexpr int CONNECT_MS = 2000;

// Waits in short steps, so that a thread that is to end isn't held up by a silent console.
bool wait_for(int fd, short events, const QDeadlineTimer &patience)
{
    pollfd waiting = {fd, events, 0};
    while (!patience.hasExpired() && !QThread::currentThread()->isInterruptionRequested())
        if (const int ready = poll(&waiting, 1, KFTP_STOP_CHECK_MS))
            return ready > 0;
    return false;
}

bool ask_for(int fd, uint32_t ip, const QByteArray &name)
{
    const int state = comms_start_call(fd, ip, KFTP_PORT);
    if (state < 0 ||
        (state && (!wait_for(fd, POLLOUT, QDeadlineTimer(CONNECT_MS)) || sock_connect_wait(fd, 0))))
        return false;
    return send(fd, name.constData(), size_t(name.size()) + 1, MSG_NOSIGNAL | MSG_DONTWAIT) ==
           name.size() + 1;
}

// The timeout counts for the whole part, so a console that drips single bytes is given up, too.
bool receive_part(int fd, char *data, size_t length)
{
    for (const QDeadlineTimer patience(KFTP_SILENCE_MS); length;) {
        const ssize_t received = wait_for(fd, POLLIN, patience) ? recv(fd, data, length, 0) : 0;
        if (received <= 0)
            return false;
        data += received;
        length -= size_t(received);
    }
    return true;
}

// True when a file of this size leaves at least as much disk space free: the user's own files must still be
// saved.
bool has_room(const QString &target, uint64_t size)
{
    const qint64 free_bytes = QStorageInfo(QFileInfo(target).absolutePath()).bytesAvailable();
    return size <= KFTP_LARGEST_FILE && (free_bytes < 0 || size <= uint64_t(free_bytes) / 2);
}

bool receive_file(int fd, const QString &target, bool &unsaved)
{
    std::vector<char> part(KFTP_PART_SIZE);
    if (!receive_part(fd, part.data(), sizeof KFTP_REFUSED))
        return false;
    uint64_t left = qFromLittleEndian<quint64>(part.data());
    if (left == KFTP_REFUSED)
        return false;
    ReplaceFile file(target);
    if (!has_room(target, left)) {
        host_log_debug("No room for %s: %llu bytes", qUtf8Printable(target), qulonglong(left));
        unsaved = left <= KFTP_LARGEST_FILE;
        return false;
    }
    unsaved = !file.stream();
    while (left && !unsaved) {
        const size_t length = std::min<uint64_t>(left, part.size());
        if (!receive_part(fd, part.data(), length))
            return false;
        unsaved = fwrite(part.data(), 1, length, file.stream()) != length;
        left -= length;
    }
    unsaved = unsaved || !file.finish();
    return !unsaved;
}

} // namespace

int kftp_get_file(const QString &path, uint32_t console_ip, const QString &target, bool *unsaved)
{
    const QByteArray name = datadir_relative_path(path).toUtf8();
    if (name.size() >= KFTP_NAME_SIZE)
        return 0;
    int fd = sock_open(AF_INET, SOCK_STREAM, 0);
    if (fd <= 0)
        return 0;
    bool is_unsaved = false;
    const bool got = ask_for(fd, console_ip, name) && receive_file(fd, target, is_unsaved);
    if (unsaved)
        *unsaved = is_unsaved;
    sock_close(&fd);
    return got;
}
