/*
 * Feeds a TimingEntry with made-up durations to check its statistics, then drives a ProfilingTimer
 * through misuse, traces and reports. Their messages arrive in one list through Qt's message
 * handler.
 */
#include "engine/foundation/profiler/profiling_timer.h"

#include <QThread>
#include <gmock/gmock.h>

using testing::HasSubstr;

// Static, because the handler is a plain function pointer and can't capture the fixture.
static QStringList logged;

class Profiler : public testing::Test
{
protected:
    Profiler()
    {
        QLoggingCategory::setFilterRules("*.debug=true\nqt.*=false");
        qInstallMessageHandler(
            [](QtMsgType, const QMessageLogContext &, const QString &text) { logged += text; });
    }

    qint64 run(qint64 ns)
    {
        entry.start = 1;
        return entry.stop(1 + ns);
    }

    TimingEntry entry;
};

TEST_F(Profiler, SettlesThenAveragesAndWarns)
{
    constexpr qint64 ms = 1'000'000;
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(run(99 * ms), 99 * ms);
    run(15 * ms);
    run(6000 * ms);
    EXPECT_TRUE(logged.isEmpty());
    entry.laps = {{6 * ms, "first"}, {7 * ms, "second"}};
    run(115 * ms);
    ASSERT_EQ(logged.size(), 3);
    EXPECT_TRUE(logged[0].startsWith("Long task:  115.000 "));
    // Laps are points in time: the second took 7 - 6 = 1 ms.
    EXPECT_EQ(logged[2], "\033[m second                      1.000 \033[m");

    const auto columns = [&] {
        return entry.reportLine().remove(QRegExp("\033[^m]*m")).simplified().toStdString();
    };
    // Eight runs are counted, but the five of 99 ms and the one of 6 s don't show in the times.
    // The average moves by a hundredth: 15 + (115 - 15) / 100 = 16.
    EXPECT_EQ(columns(), "15.000 16.000 115.000 115.000 8 0.0");
    entry.beginInterval();
    // The new interval has no maximum and no runs yet. The 8 runs before it move to the last
    // column.
    EXPECT_EQ(columns(), "15.000 16.000 -.--- 115.000 0 8.0");
    for (int i = 0; i < 10; ++i)
        entry.beginInterval();
    EXPECT_THAT(columns(), testing::EndsWith(" 0.0"));
}

TEST_F(Profiler, TracesReportsAndTellsOfMisuse)
{
    ProfilingTimer timer;
    EXPECT_EQ(timer.traceMark("outside") + timer.traceEnd() + timer.endTiming("draw"), 0);
    timer.beginTiming("draw");
    timer.beginTiming("draw");
    EXPECT_GT(timer.endTiming("draw"), 0);
    timer.traceBegin("frame");
    timer.traceMark("beams");
    timer.report();
    timer.report();
    ASSERT_EQ(logged.size(), 6);
    EXPECT_EQ(logged[0], "Stopping a non-started timer \"draw\"");
    EXPECT_EQ(logged[1], "Starting an already started timer \"draw\"");
    EXPECT_TRUE(logged[3].startsWith("  +-- beams "));
    EXPECT_FALSE(logged[4].contains("draw"));
    EXPECT_TRUE(logged[5].contains("Settling..."));
}
