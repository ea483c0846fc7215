/*
 * Has the ticks started and stopped on the clock's thread while the caller, on another thread,
 * waits for it.
 */
#include "media/src/playback/clock/timing_engine.h"

void TimingEngine::start()
{
    worker.start(QThread::TimeCriticalPriority);
    QMetaObject::invokeMethod(&clock, &Engine::startTicking, Qt::BlockingQueuedConnection);
    ticks = true;
}

void TimingEngine::stop()
{
    if (ticks)
        QMetaObject::invokeMethod(&clock, &Engine::stopTicking, Qt::BlockingQueuedConnection);
    ticks = false;
}
