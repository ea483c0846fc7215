/*
 * Serves files to linked consoles from one thread, which polls the listening socket and all
 * transfers together. run() accepts a caller and makes a Transfer; each step() reads a bit of the
 * name or sends a bit of the answer, until the transfer is over or out of time and its destructor
 * closes the socket. From outside the thread, kftp_keep_running() starts it and refreshes the list
 * of callers, which a mutex guards, and kftp_stop() ends and deletes it.
 */
#include "engine/comms/file_transfer.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QMutexLocker>
#include <QtEndian>
#include <algorithm>
#include <list>

#include <netinet/in.h>
#include <poll.h>

#include "engine/comms/comms.h"
#include "engine/comms/file_requests.h"
#include "engine/comms/links.h"
#include "engine/comms/ports.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/own_files.h"

namespace
{

constexpr unsigned long STOP_WAIT_MS = 1000;
constexpr double RESTART_TICKS = 333.333;
constexpr int TRANSFERS_A_CALLER = 4;

KFTPThread *server;
bool marked_running;
uint64_t start_tick;

// Symbolic links within the folders may lead out of them, so the file's real place is tested.
bool may_be_served(const QString &path)
{
    const QFileInfo file(path);
    const QString real = file.canonicalFilePath();
    if (!file.isFile() || real.isEmpty())
        return false;
    for (const char *name : {"show", "models"}) {
        const QString folder = QFileInfo(datadir_file_path(name)).canonicalFilePath();
        // The slash keeps out neighbours: /data/showold/a doesn't begin with /data/show/.
        if (!folder.isEmpty() && real.startsWith(folder + '/'))
            return true;
    }
    return false;
}

// One caller's transfer, from the name of the file to its last byte. No step blocks.
class Transfer
{
public:
    Transfer(int socket, uint32_t caller) : socket(socket), caller(caller) {}
    ~Transfer() { sock_close(&socket); }
    Transfer(const Transfer &) = delete;

    pollfd awaited() const { return {socket, short(answering ? POLLOUT : POLLIN), 0}; }
    bool isFrom(uint32_t ip) const { return caller == ip; }
    bool isOver() const { return over || patience.hasExpired(); }
    void step() { answering ? sendSome() : receiveName(); }

private:
    void receiveName()
    {
        char part[KFTP_NAME_SIZE];
        const ssize_t length = recv(socket, part, size_t(KFTP_NAME_SIZE - name.size()), MSG_DONTWAIT);
        // 0 means that the caller has closed, -1 an error; either ends the transfer.
        over = length <= 0;
        name.append(part, int(std::max<ssize_t>(length, 0)));
        // A name may come in pieces. When 160 bytes hold no zero, the answer is a refusal.
        if (name.contains('\0') || name.size() == KFTP_NAME_SIZE)
            beginAnswer();
    }

    void beginAnswer()
    {
        file.setFileName(file_in_use(datadir_file_path(QString::fromUtf8(name.constData()))));
        const bool served =
            name.contains('\0') && may_be_served(file.fileName()) && file.open(QIODevice::ReadOnly);
        // A refusal leaves nothing to send after the eight bytes of KFTP_REFUSED; an empty file
        // sends a length of 0 and ends likewise.
        left = served ? file.size() : 0;
        unsent.resize(sizeof KFTP_REFUSED);
        qToLittleEndian(served ? quint64(left) : quint64(KFTP_REFUSED), unsent.data());
        answering = true;
    }

    void sendSome()
    {
        const ssize_t sent =
            send(socket, unsent.constData(), size_t(unsent.size()), MSG_NOSIGNAL | MSG_DONTWAIT);
        unsent.remove(0, int(std::max<ssize_t>(sent, 0)));
        // The next part is read only when the last one is gone, so a transfer holds at most
        // KFTP_PART_SIZE bytes.
        if (unsent.isEmpty() && left) {
            unsent = file.read(std::min<qint64>(left, KFTP_PART_SIZE));
            left -= unsent.size();
        }
        // Nothing left to send, or a file that can't be read further, ends it.
        over = sent <= 0 || unsent.isEmpty();
        patience.setRemainingTime(KFTP_SILENCE_MS);
    }

    int socket;
    const uint32_t caller;
    // The timeout for the whole name, then for each part of the file.
    QDeadlineTimer patience{KFTP_SILENCE_MS};
    QByteArray name;
    bool answering = false;
    bool over = false;
    QFile file;
    qint64 left = 0;
    QByteArray unsent;
};

// Waits a moment for callers, and serves those that are ready. True when a new caller waits to be accepted.
bool step_transfers(int listener, std::list<Transfer> &transfers)
{
    std::vector<pollfd> awaited = {{listener, POLLIN, 0}};
    for (const Transfer &transfer : transfers)
        awaited.push_back(transfer.awaited());
    poll(awaited.data(), awaited.size(), KFTP_STOP_CHECK_MS);
    auto result = awaited.begin();
    // The sockets were added in the order of the list, behind the listener, so the iterator moves
    // on before each look.
    for (Transfer &transfer : transfers)
        if ((++result)->revents)
            transfer.step();
    transfers.remove_if([](const Transfer &transfer) { return transfer.isOver(); });
    return awaited[0].revents;
}

} // namespace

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

void KFTPThread::stop()
{
    stopping = true;
    // The thread sees the flag after its current poll, which lasts at most 200 ms; terminate() is
    // for one that hangs.
    if (!wait(STOP_WAIT_MS)) {
        terminate();
        wait(STOP_WAIT_MS);
    }
}

void KFTPThread::run()
{
    int listener = comms_open_port(SOCK_STREAM, KFTP_PORT);
    std::list<Transfer> transfers;
    while (listener && !stopping) {
        if (!step_transfers(listener, transfers))
            continue;
        uint32_t ip;
        int fd = comms_accept(listener, &ip);
        const auto is_its = [&ip](const Transfer &transfer) { return transfer.isFrom(ip); };
        // A fifth transfer at once from one address is closed, as is a caller that isn't linked.
        if (fd && isCaller(ip) && std::ranges::count_if(transfers, is_its) < TRANSFERS_A_CALLER)
            transfers.emplace_back(fd, ip);
        else
            sock_close(&fd);
    }
    sock_close(&listener);
}

void kftp_note_callers()
{
    if (!server)
        return;
    std::vector<uint32_t> linked;
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_greeted(link))
            linked.push_back(comms_links[link].peer_ip);
    server->setCallers(std::move(linked));
}

void kftp_keep_running()
{
    const bool isNew = !server;
    if (isNew)
        server = new KFTPThread;
    kftp_note_callers();

    // Started at tick 1000, the server is looked at again from tick 1334, so a port that can't be
    // opened isn't tried at every tick. A new server starts at once.
    if (!isNew && double(start_tick) + RESTART_TICKS >= double(engine_tick))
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
    // Comes before the test of `server`, as fetches may run without one.
    kftp_stop_requests();
    if (!server)
        return;
    server->stop();
    delete server;
    server = nullptr;
    marked_running = false;
}
