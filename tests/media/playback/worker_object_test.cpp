/*
 * Checks that a worker thread and the timing engine can be stopped and started again, and that a
 * worker's object runs on the thread with its name.
 */
#include "media/src/playback/timing_engine.h"

#include <QEventLoop>
#include <QTimer>
#include <gtest/gtest.h>

// Blocks until the object's thread has run the lambda, so that thread needs a running event loop
// and must not be the caller's.
static QString thread_of(QObject *object)
{
    QString name;
    QMetaObject::invokeMethod(
        object, [&name] { name = QThread::currentThread()->objectName(); }, Qt::BlockingQueuedConnection);
    return name;
}

TEST(WorkerObject, RunsOnItsThreadAndStartsAgain)
{
    QObject object;
    WorkerObject worker(&object, "dmx");
    worker.stop(); // returns at once
    for (int i = 0; i < 2; ++i) {
        worker.start(QThread::NormalPriority);
        EXPECT_EQ(thread_of(&object), "dmx");
        worker.stop();
    }
    // The temporary is destroyed at once, while its thread may still be starting.
    WorkerObject("idle").start(QThread::NormalPriority);
}

TEST(TimingEngine, TicksAgainAfterAStop)
{
    TimingEngine timing;
    const auto ticks = [&timing] {
        QEventLoop loop;
        bool ticked = false;
        QObject::connect(timing.engine(), &Engine::readDmx, &loop, [&] {
            ticked = true;
            loop.quit();
        });
        // Without a tick the loop ends after two seconds and the result is false, instead of a
        // test that hangs.
        QTimer::singleShot(2000, &loop, &QEventLoop::quit);
        loop.exec();
        return ticked;
    };
    timing.start();
    timing.start();
    EXPECT_TRUE(ticks());
    timing.stop();
    timing.start();
    EXPECT_TRUE(ticks());
}
