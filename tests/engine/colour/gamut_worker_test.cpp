/*
 * Starts the gamut thread, posts requests to its worker and collects the solvers on the test's own
 * thread. The answers arrive through the event loop, so the test has to process events until all
 * three are there. After a stop the old worker isn't used again.
 */
#include "engine/colour/gamut_worker.h"

#include <QCoreApplication>
#include <QThread>

#include <gtest/gtest.h>

static const std::vector<XyYColour> RGB = {{0.64f, 0.33f, 20}, {0.30f, 0.60f, 70}, {0.15f, 0.06f, 10}};

static void request(GamutWorker *worker, const char *key, const std::vector<XyYColour> &emitters)
{
    auto shared = std::make_shared<const std::vector<XyYColour>>(emitters);
    // The call runs later on the worker's thread, so it holds its own share of the emitters. The
    // key is captured as a bare pointer and has to live as long; the callers pass literals.
    QMetaObject::invokeMethod(
        worker, [=] { worker->createSolver(key, shared, "fixture"); }, Qt::QueuedConnection);
}

TEST(GamutThread, BuildsInOrderOnItsOwnThread)
{
    GamutWorker *worker = gamut_thread_start();
    ASSERT_TRUE(worker);
    // While the thread runs, a second start gives null.
    EXPECT_FALSE(gamut_thread_start());
    EXPECT_EQ(worker->thread()->objectName(), "GamutThread");

    std::vector<std::pair<QByteArray, size_t>> arrived;
    QObject receiver;
    // The receiver lives on this thread, so the slot runs here and arrived needs no lock.
    QObject::connect(worker, &GamutWorker::solverCreated, &receiver,
                     [&](QByteArray key, CIEGamutSolver::Ptr solver) {
                         EXPECT_EQ(QThread::currentThread(), receiver.thread());
                         arrived.push_back({key, solver->emitters.size()});
                     });
    request(worker, "a", RGB);
    request(worker, "b", {});
    request(worker, "a", RGB);
    while (arrived.size() < 3)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(arrived, (decltype(arrived){{"a", 3}, {"b", 0}, {"a", 3}}));

    gamut_thread_stop(true);
    EXPECT_TRUE(gamut_thread_start()); // and again after a stop
    gamut_thread_stop_wait(2000);
}

TEST(GamutThreadDeathTest, AProgramEndsCleanlyWithWorkWaiting)
{
    // This style starts the program anew for the death test instead of going on from a fork, which
    // would be unsound with other threads about.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            GamutWorker *worker = gamut_thread_start();
            for (int i = 0; i < 1000; ++i)
                request(worker, "key", RGB);
            exit(0);
        },
        testing::ExitedWithCode(0), "");
}
