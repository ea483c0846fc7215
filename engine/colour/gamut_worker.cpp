/*
 * Runs the building of solvers away from the calling thread. One static thread is shared by the
 * start and stop functions; the worker moved onto it builds a solver for each request and emits it
 * with the request's key.
 */
#include "engine/colour/gamut_worker.h"

#include <QElapsedTimer>
#include <QLoggingCategory>
#include <QThread>

Q_LOGGING_CATEGORY(gamutWorkerLog, "ardova.colour.gamutworker")

namespace
{

// Qt ends the program with an error when a running thread is destroyed, so this one stops itself first.
struct GamutThread : QThread {
    ~GamutThread() override
    {
        quit();
        wait();
    }
};

GamutThread &gamutThread()
{
    static GamutThread thread;
    return thread;
}

} // namespace

void GamutWorker::createSolver(QByteArray key, GamutEmittersPtr emitters, QByteArray personName)
{
    QElapsedTimer timer;
    timer.start();
    auto solver = std::make_shared<const CIEGamutSolver>(*emitters);
    emit solverCreated(key, solver);
    qCInfo(gamutWorkerLog) << "Generated gamut for" << personName << " with" << emitters->size()
                           << "emitters in" << timer.elapsed() << "ms";
}

GamutWorker *gamut_thread_start()
{
    QThread &thread = gamutThread();
    if (thread.isRunning())
        return nullptr;
    // Queued signals can carry only types that Qt's meta-object system knows.
    qRegisterMetaType<CIEGamutSolver::Ptr>();
    thread.setObjectName("GamutThread");
    thread.start();
    auto *worker = new GamutWorker;
    worker->moveToThread(&thread);
    // The worker has no parent, so the end of its thread is what deletes it.
    QObject::connect(&thread, &QThread::finished, worker, &QObject::deleteLater);
    return worker;
}

void gamut_thread_stop(bool wait)
{
    QThread &thread = gamutThread();
    if (!thread.isRunning())
        return;
    thread.quit();
    if (wait)
        thread.wait(2000);
}

void gamut_thread_stop_wait(unsigned ms)
{
    QThread &thread = gamutThread();
    if (thread.isRunning())
        thread.quit();
    // Waits even if the thread wasn't running, in which case QThread returns at once.
    thread.wait(ms);
}
