#include "engine/citp/media_thread.h"

#include <QMutex>
#include <QThread>
#include <csignal>

static QMutex worker_mutex; // held for each use of `worker`
static MediaThreadWorker *worker;
static QThread *thread;
static bool poll_waits;

static void run_task()
{
    {
        const QMutexLocker lock(&worker_mutex);
        poll_waits = false;
    }
    worker->poll(); // it goes on this very thread
}

static void delete_worker()
{
    const QMutexLocker lock(&worker_mutex);
    delete std::exchange(worker, nullptr);
    poll_waits = false;
}

void media_thread_start(MediaThreadWorker *new_worker)
{
    Q_ASSERT(!thread);
    signal(SIGPIPE, SIG_IGN); // sending to a peer that has gone is an error, not the end of the program
    thread = new QThread;
    thread->setObjectName("Media");
    worker = new_worker;
    worker->moveToThread(thread);
    QObject::connect(thread, &QThread::started, worker, [] { worker->begin(); });
    QObject::connect(thread, &QThread::finished, thread, delete_worker, Qt::DirectConnection);
    thread->start();
}

bool media_thread_runs()
{
    return thread;
}

void media_worker_start_task()
{
    const QMutexLocker lock(&worker_mutex);
    if (worker && !std::exchange(poll_waits, true))
        QMetaObject::invokeMethod(worker, run_task, Qt::QueuedConnection);
}

void media_thread_stop(bool wait)
{
    if (!thread)
        return;
    thread->quit();
    if (!wait)
        return;
    thread->wait();
    delete std::exchange(thread, nullptr);
}
