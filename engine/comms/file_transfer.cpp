/*
 * Does both sides of a file transfer between consoles over TCP. The serving thread accepts one
 * linked caller at a time: serve() reads the name, then sends eight bytes of length and the
 * content. kftp_get_file() does the opposite on its caller's thread and blocks until it is done or
 * the other side stays silent. Both use wait_for(), which cuts each wait into steps.
 * kftp_keep_running() must be called repeatedly: it refreshes the callers and starts the thread,
 * and kftp_stop() ends and deletes it.
 */
#include "engine/comms/file_transfer.h"

#include <QFile>
#include <QFileInfo>
#include <QMutexLocker>
#include <QSaveFile>
#include <algorithm>
#include <cstring>

#include <netinet/in.h>
#include <poll.h>

#include "engine/comms/comms.h"
#include "engine/comms/file_requests.h"
#include "engine/comms/links.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/showfile/data_dir.h"

namespace
{

constexpr int STOP_CHECK_MS = 200;
constexpr int CONNECT_MS = 2000;
constexpr int SILENCE_MS = 5000;
constexpr unsigned long STOP_WAIT_MS = 1000;
constexpr double RESTART_TICKS = 333.333;

KFTPThread *server;
bool marked_running;
uint64_t start_tick;

sockaddr_in socket_address(uint32_t ip)
{
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(KFTP_PORT);
    address.sin_addr.s_addr = ip;
    return address;
}

// In steps, so that a thread that is to end doesn't wait for a silent console.
bool wait_for(int fd, short events, int milliseconds = SILENCE_MS)
{
    pollfd waiting = {fd, events, 0};
    // SILENCE_MS gives 25 polls of 200 ms. A poll that fails counts as not ready.
    for (int passed = 0; passed < milliseconds; passed += STOP_CHECK_MS) {
        if (QThread::currentThread()->isInterruptionRequested())
            return false;
        if (const int ready = poll(&waiting, 1, STOP_CHECK_MS))
            return ready > 0;
    }
    return false;
}

bool connect_to(int fd, uint32_t ip)
{
    const sockaddr_in console = socket_address(ip);
    const int state =
        sock_connect_timeout(fd, reinterpret_cast<const sockaddr *>(&console), sizeof console, 0);
    // A positive state is a connection still under way. The socket also turns writable when the
    // connection fails, so sock_connect_wait() has the last word.
    return !state || (state > 0 && wait_for(fd, POLLOUT, CONNECT_MS) && !sock_connect_wait(fd, 0));
}

bool send_all(int fd, const char *data, qint64 length)
{
    while (length > 0) {
        if (!wait_for(fd, POLLOUT))
            return false;
        // The socket may take just a part, so the loop goes on with the rest, and each piece gets
        // a new SILENCE_MS. MSG_NOSIGNAL turns a closed connection into an error instead of a
        // SIGPIPE, which by default ends the program.
        const ssize_t sent = send(fd, data, size_t(length), MSG_NOSIGNAL | MSG_DONTWAIT);
        if (sent <= 0)
            return false;
        data += sent;
        length -= sent;
    }
    return true;
}

// What is there, at most `size` bytes; 0 when the other side is silent or gone.
int receive_some(int fd, char *data, size_t size)
{
    return wait_for(fd, POLLIN) ? std::max(0, int(recv(fd, data, size, 0))) : 0;
}

bool receive_all(int fd, char *data, int length)
{
    while (length > 0) {
        const int received = receive_some(fd, data, size_t(length));
        if (!received)
            return false;
        data += received;
        length -= received;
    }
    return true;
}

// Links within the folders may lead out of them, so only where a file really lies counts.
bool may_be_served(const QString &path)
{
    const QFileInfo file(path);
    const QString real = file.canonicalFilePath();
    if (!file.isFile() || real.isEmpty())
        return false;
    for (const char *name : {"show", "models"}) {
        const QString folder = QFileInfo(datadir_file_path(name)).canonicalFilePath();
        // Without the slash, a folder beside it such as showold would pass for show.
        if (!folder.isEmpty() && real.startsWith(folder + '/'))
            return true;
    }
    return false;
}

// The name that a caller asks for, empty when it is none.
QString receive_name(int fd)
{
    char name[KFTP_NAME_SIZE];
    for (int length = 0; length < KFTP_NAME_SIZE;) {
        const int received = receive_some(fd, name + length, size_t(KFTP_NAME_SIZE - length));
        if (!received)
            break;
        length += received;
        // The zero may come in a later piece than the start of the name, so all that is there is
        // searched. 160 bytes without a zero give an empty name.
        if (memchr(name, 0, size_t(length)))
            return QString::fromUtf8(name);
    }
    return {};
}

bool receive_file(int fd, const QString &target)
{
    uint8_t header[8];
    if (!receive_all(fd, reinterpret_cast<char *>(header), sizeof header))
        return false;
    // The low half comes first: halves of 2 and 1 make 1 << 32 | 2 = 4294967298 bytes.
    uint64_t left = uint64_t(get_le32(header + 4)) << 32 | get_le32(header);
    // Writes to a temporary file and replaces the target only in commit(); a return before that
    // leaves the old target as it was.
    QSaveFile file(target);
    if (left == KFTP_REFUSED || !file.open(QIODevice::WriteOnly))
        return false;
    std::vector<char> part(0x10000);
    while (left) {
        const int received = receive_some(fd, part.data(), size_t(std::min<uint64_t>(left, part.size())));
        if (!received || file.write(part.data(), received) != received)
            return false;
        left -= uint64_t(received);
    }
    return file.commit();
}

} // namespace

// ---- Serving ---------------------------------------------------------------------------------------------

KFTPThread::KFTPThread()
{
    setObjectName("KFTP");
}

void KFTPThread::setCallers(std::vector<uint32_t> ips)
{
    const QMutexLocker lock(&mutex);
    callers = std::move(ips);
}

bool KFTPThread::isCaller(uint32_t ip)
{
    const QMutexLocker lock(&mutex);
    return std::find(callers.begin(), callers.end(), ip) != callers.end();
}

// Lets stop() reach the socket that serve() is waiting on; 0 stands for none.
void KFTPThread::setConnection(int fd)
{
    const QMutexLocker lock(&mutex);
    connection = fd;
}

void KFTPThread::stop()
{
    stopping = true;
    {
        const QMutexLocker lock(&mutex);
        if (connection)
            shutdown(connection, SHUT_RDWR); // else a silent caller would hold it up
    }
    if (!wait(STOP_WAIT_MS)) {
        terminate();
        wait(STOP_WAIT_MS);
    }
}

void KFTPThread::serve(int fd)
{
    const QString name = receive_name(fd);
    const QString path = datadir_file_path(name);
    QFile file(path);
    const bool served = !name.isEmpty() && may_be_served(path) && file.open(QIODevice::ReadOnly);
    // A refusal is sent as the length ~0, so the caller can tell it from an empty file with length
    // 0.
    uint64_t left = served ? uint64_t(file.size()) : KFTP_REFUSED;
    uint8_t header[8];
    put_le32(header, uint32_t(left));
    put_le32(header + 4, uint32_t(left >> 32));
    if (!send_all(fd, reinterpret_cast<const char *>(header), sizeof header) || !served)
        return;
    while (left && !stopping) {
        const QByteArray part = file.read(qint64(std::min<uint64_t>(left, 0x10000)));
        // A file that has become shorter ends the connection early; the caller then misses bytes
        // and drops what it got.
        if (part.isEmpty() || !send_all(fd, part.constData(), part.size()))
            return;
        left -= uint64_t(part.size());
    }
}

void KFTPThread::run()
{
    int listener = sock_open(AF_INET, SOCK_STREAM, 0);
    if (listener <= 0)
        return;
    sock_set_reuseaddr(listener);
    const sockaddr_in own = socket_address(htonl(INADDR_ANY));
    const bool open =
        !bind(listener, reinterpret_cast<const sockaddr *>(&own), sizeof own) && !listen(listener, 5);
    while (open && !stopping) {
        pollfd waiting = {listener, POLLIN, 0};
        // Comes back every 200 ms to look at `stopping`.
        if (poll(&waiting, 1, STOP_CHECK_MS) <= 0)
            continue;
        sockaddr_in caller = {};
        socklen_t size = sizeof caller;
        int fd = accept4(listener, reinterpret_cast<sockaddr *>(&caller), &size, SOCK_CLOEXEC);
        if (fd > 0 && isCaller(caller.sin_addr.s_addr)) {
            setConnection(fd);
            serve(fd);
            // Cleared before the close, or stop() could shut down a descriptor whose number is in
            // use again.
            setConnection(0);
        }
        sock_close(&fd);
    }
    sock_close(&listener);
}

void kftp_keep_running()
{
    if (!server)
        server = new KFTPThread;
    std::vector<uint32_t> linked;
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_open(link))
            linked.push_back(comms_links[link].peer_ip);
    server->setCallers(std::move(linked));

    // With start_tick at 0, the first start comes at tick 334 at the earliest; after that, a
    // thread that has ended is started again no sooner than 334 ticks after its last start.
    if (double(start_tick) + RESTART_TICKS >= double(engine_tick))
        return;
    if (marked_running && server->isFinished())
        marked_running = false;
    if (marked_running)
        return;
    marked_running = true;
    server->start();
    start_tick = engine_tick;
}

void kftp_stop()
{
    // The fetching thread is ended first, whether or not a server was ever made.
    kftp_stop_requests();
    if (!server)
        return;
    server->stop();
    delete server;
    server = nullptr;
    marked_running = false;
}

// ---- Fetching --------------------------------------------------------------------------------------------

int kftp_get_file(const QString &path, uint32_t console_ip, const QString &target)
{
    const QByteArray name = datadir_relative_path(path).toUtf8();
    // The zero must fit, too: 159 bytes and the zero fill KFTP_NAME_SIZE, and 160 would leave no
    // room for it.
    if (name.size() >= KFTP_NAME_SIZE)
        return 0;
    int fd = sock_open(AF_INET, SOCK_STREAM, 0);
    if (fd <= 0)
        return 0;
    const bool got = connect_to(fd, console_ip) && send_all(fd, name.constData(), name.size() + 1) &&
                     receive_file(fd, target);
    sock_close(&fd);
    return got;
}
