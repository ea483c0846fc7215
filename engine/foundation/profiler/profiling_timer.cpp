/*
 * Measures code in three separate ways: nested scopes that are logged at once, named timers whose
 * figures gather until report() prints a table, and a stopwatch on the time of day. The first two
 * read one clock, which the constructor starts. Traces share a stack of scope starts and a last
 * mark, while a named timer goes from beginTiming over lapTiming to endTiming, which leaves the
 * arithmetic to its TimingEntry.
 */
#include "engine/foundation/profiler/profiling_timer.h"

#include <QThread>
#include <cstdio>
#include <sys/time.h>

ProfilingTimer profiling_timer;

ProfilingTimer::ProfilingTimer() : secondTimer(new QTimer(this))
{
    clock.start();
    connect(secondTimer, &QTimer::timeout, this, [this] { ++seconds; });
}

void ProfilingTimer::startThread(QThread *thread)
{
    // secondTimer is a child and moves along. A QTimer must be started and stopped in its own
    // thread, so the thread's signals do both.
    moveToThread(thread);
    thread->setObjectName("Profiler");
    connect(thread, &QThread::started, this, [this] { secondTimer->start(1000); });
    connect(thread, &QThread::finished, secondTimer, &QTimer::stop);
    thread->start(QThread::InheritPriority);
}

// ---- Traces ----

void ProfilingTimer::traceLine(const QString &text) const
{
    qCDebug(profilerCategory).noquote() << QString("%1+-- %2").arg(QString(2 * scopeStack.size(), ' '), text);
}

qint64 ProfilingTimer::traceBegin(const QString &label)
{
    traceLine(label);
    // Read after the line is logged, so that the cost of logging isn't counted in the scope.
    scopeStart = resetMark();
    scopeStack.append(scopeStart);
    return scopeStart;
}

qint64 ProfilingTimer::traceEnd()
{
    if (scopeStack.isEmpty())
        return 0;
    // The scope leaves the stack before its line is written, which gives that line the indent of
    // the opening one.
    const qint64 elapsed = clock.nsecsElapsed() - scopeStack.takeLast();
    traceLine(QString::number(elapsed).rightJustified(10));
    return resetMark();
}

qint64 ProfilingTimer::traceMark(const QString &label)
{
    constexpr qint64 bar_time = 50'000'000, most_bars = 100;
    if (scopeStack.isEmpty())
        return 0;
    const qint64 elapsed = clock.nsecsElapsed() - lastMark;
    // 120 ms shows as 120000 microseconds and "==|"; 6 s would be 120 bars and shows 100 with
    // ">>>".
    const qint64 bars = elapsed / bar_time;
    traceLine(label.leftJustified(30) + QString::asprintf("(%10lld) ", elapsed / 1000) +
              QString(int(std::min(bars, most_bars)), '=') + (bars > most_bars ? ">>>" : "|"));
    return resetMark();
}

qint64 ProfilingTimer::resetMark()
{
    return lastMark = clock.nsecsElapsed();
}

// ---- Named timers ----

TimingEntry &ProfilingTimer::entry(const QString &name)
{
    // Creates the timer on first use. The key keeps its spaces and only the shown name is trimmed.
    TimingEntry &timer = timers[name];
    timer.name = name.trimmed();
    return timer;
}

void ProfilingTimer::beginTiming(const QString &name)
{
    TimingEntry &timer = entry(name);
    timer.threadName = QThread::currentThread()->objectName();
    if (timer.start) {
        qDebug() << "Starting an already started timer" << name;
        return;
    }
    timer.laps.clear();
    timer.start = clock.nsecsElapsed();
}

void ProfilingTimer::lapTiming(const QString &name, const QString &label)
{
    TimingEntry &timer = entry(name);
    timer.laps.append({clock.nsecsElapsed() - timer.start, label});
}

qint64 ProfilingTimer::endTiming(const QString &name)
{
    // Read before the lookup, which would otherwise be timed too.
    const qint64 now = clock.nsecsElapsed();
    return entry(name).stop(now);
}

void ProfilingTimer::setRateRange(const QString &name, float centre, float tolerance)
{
    TimingEntry &timer = entry(name);
    timer.low = centre - tolerance;
    timer.high = centre + tolerance;
}

void ProfilingTimer::report()
{
    QString text = "\n\nAverage timers: \n"
                   "=============== \n"
                   "\033[4m\033[1m"
                   "Function Name           Thread Name                G.Min     Avg    Max (1s)     G.Max   "
                   "Count (1s)  "
                   "Rate (/s)\n\033[m";
    for (TimingEntry &timer : timers) {
        text += timer.reportLine();
        // Idle timers need this too: their zero counts lower the rate.
        timer.beginInterval();
    }
    qCDebug(profilerCategory).noquote() << text;
}

// ---- The stopwatch ----

static timeval tick_started;

void tick_start()
{
    gettimeofday(&tick_started, nullptr);
}

void tick_print(const char *text, int number)
{
    timeval now;
    gettimeofday(&now, nullptr);
    // The microseconds may differ by a negative amount: from 1.9 s to 2.1 s gives 1000 - 800 = 200
    // ms.
    const double ms =
        double(now.tv_sec - tick_started.tv_sec) * 1000 + double(now.tv_usec - tick_started.tv_usec) / 1000;
    printf("TICK: %f\t %d - %s\n", ms, number, text);
}
