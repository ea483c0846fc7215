#include "media/src/playback/clock/timing_engine.h"
#include "tests/support/media_files.h"

#include <gtest/gtest.h>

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
    WorkerObject("idle").start(QThread::NormalPriority);
}

TEST(TimingEngine, TicksAgainAfterAStop)
{
    TimingEngine timing;
    const auto ticks = [&timing] {
        const QObject receiver;
        bool ticked = false;
        QObject::connect(timing.engine(), &Engine::readDmx, &receiver, [&ticked] { ticked = true; });
        return waitFor([&ticked] { return ticked; });
    };
    timing.start();
    timing.start();
    EXPECT_TRUE(ticks());
    timing.stop();
    timing.start();
    EXPECT_TRUE(ticks());
}
