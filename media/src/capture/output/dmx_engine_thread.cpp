/*
 * Runs a worker on a thread of its own, whose timer starts an output pass every 50 milliseconds
 * until the thread is stopped.
 */
#include "media/src/capture/output/dmx_engine_thread.h"

#include "media/src/capture/output/dmx_output_engine.h"
#include "media/src/capture/output/dmx_outputs.h"

#include <QThread>
#include <QTimer>

namespace ScreenCapture
{

static QThread *dmx_thread;

void DMXEngineThread::timeout()
{
    DMXOutputEngine::outputAll();
}

void startDmxThread()
{
    constexpr int period = 50;
    dmx_thread = new QThread;
    dmx_thread->setObjectName("DMX Thread");
    auto *worker = new DMXEngineThread;
    worker->moveToThread(dmx_thread);
    QObject::connect(dmx_thread, &QThread::started, worker, [worker] {
        // Made here, in the new thread, because a QTimer must be started in the thread it belongs
        // to.
        auto *timer = new QTimer(worker);
        timer->setTimerType(Qt::PreciseTimer);
        QObject::connect(timer, &QTimer::timeout, worker, &DMXEngineThread::timeout);
        timer->start(period);
    });
    QObject::connect(dmx_thread, &QThread::finished, worker, &QObject::deleteLater);
    dmx_thread->start();
}

void stopDmxThread()
{
    if (!dmx_thread)
        return;
    dmx_thread->quit();
    dmx_thread->wait();
    delete std::exchange(dmx_thread, nullptr);
    // The thread has ended, so this caller may use the outputs; no universe counts as in use.
    darkenUniverses([](OutputType, int) { return false; });
}

} // namespace ScreenCapture
