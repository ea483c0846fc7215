/*
 * Queues file requests, fetches them one at a time on a worker thread and hands the results back
 * on the thread that asks for them. A request goes into `waiting`, the worker moves it to
 * `answered` once its fetch is over, and kftp_deliver_files() calls its `done`. That call also
 * starts the worker, which ends when the queue is empty. One mutex guards both queues and is free
 * during a fetch and during `done`.
 */
#include "engine/comms/file_requests.h"

#include <QMutexLocker>
#include <QThread>
#include <algorithm>
#include <deque>
#include <memory>
#include <vector>

#include "engine/comms/comms.h"
#include "engine/foundation/files/digest.h"

namespace
{

struct Request {
    QString path;
    uint32_t console_ip;
    QString target;
    KftpDone done;
    KftpResult result;
};

QMutex mutex;                // guards what follows
std::deque<Request> waiting; // the first request is under way
std::vector<Request> answered;

QByteArray fingerprint(const QString &path)
{
    return fs_file_digest(path, QCryptographicHash::Sha1);
}

KftpResult fetch(const Request &request)
{
    // Taken first, because the fetch replaces the target.
    const QByteArray before = fingerprint(request.target);
    bool unsaved = false;
    if (!kftp_get_file(request.path, request.console_ip, request.target, &unsaved))
        return unsaved ? KFTP_UNSAVED : KFTP_FAILED;
    // An empty digest from before counts as no file, so the result is KFTP_NEW.
    return !before.isEmpty() && before == fingerprint(request.target) ? KFTP_SAME : KFTP_NEW;
}

// Fetches files until no request waits. An interrupted thread leaves the queue alone: the requests in the
// queue are for the next thread by then.
class Fetcher : public QThread
{
public:
    Fetcher() { setObjectName("KFTPFetch"); }

protected:
    void run() override
    {
        for (;;) {
            Request request;
            {
                const QMutexLocker lock(&mutex);
                if (waiting.empty() || isInterruptionRequested())
                    return;
                // Copied and left in front, so kftp_request_file() still finds its target while
                // the fetch runs.
                request = waiting.front();
            }
            request.result = fetch(request);
            const QMutexLocker lock(&mutex);
            if (isInterruptionRequested())
                return;
            waiting.pop_front();
            answered.push_back(std::move(request));
        }
    }
};

std::unique_ptr<Fetcher> fetcher;

} // namespace

void kftp_request_file(const QString &path, uint32_t console_ip, const QString &target, KftpDone done)
{
    const QMutexLocker lock(&mutex);
    if (std::none_of(waiting.begin(), waiting.end(),
                     [&target](const Request &other) { return other.target == target; }))
        waiting.push_back({path, console_ip, target, std::move(done), KFTP_FAILED});
}

void kftp_deliver_files()
{
    std::vector<Request> ready;
    {
        const QMutexLocker lock(&mutex);
        // Swapped out under the lock and called without it, so a `done` may request the next file
        // without a deadlock.
        ready.swap(answered);
        if (!waiting.empty()) {
            if (!fetcher)
                fetcher = std::make_unique<Fetcher>();
            if (!fetcher->isRunning())
                fetcher->start();
        }
    }
    for (const Request &request : ready)
        request.done(request.result);
}

void kftp_forget_requests()
{
    const QMutexLocker lock(&mutex);
    waiting.clear();
    answered.clear();
    if (fetcher)
        fetcher->requestInterruption();
}

void kftp_stop_requests()
{
    kftp_forget_requests();
    // The mutex is free again here; the worker may need it to end.
    if (fetcher)
        fetcher->wait();
    fetcher.reset();
}
