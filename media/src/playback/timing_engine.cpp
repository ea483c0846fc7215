/*
 * Drives the clock with a 1 ms timer. start() and stop() run their work on the clock's own thread,
 * as Qt timers demand, and wait for it.
 */
#include "media/src/playback/timing_engine.h"

void TimingEngine::start()
{
    worker.start(QThread::TimeCriticalPriority);
    QMetaObject::invokeMethod(
        &clock,
        [this] {
            if (!timer)
                timer = clock.startTimer(1, Qt::PreciseTimer);
            clock.reset();
        },
        Qt::BlockingQueuedConnection);
}

void TimingEngine::stop()
{
    if (!timer)
        return;
    QMetaObject::invokeMethod(
        &clock,
        [this] {
            clock.killTimer(timer);
            timer = 0;
        },
        Qt::BlockingQueuedConnection);
}
