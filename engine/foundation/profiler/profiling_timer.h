// A profiler for developers: put calls round the code in question and read the logging category
// "ardova.profiler.debug". Times are nanoseconds. It has no lock, so one thread at a time may use it.
#pragma once

#include "engine/foundation/profiler/timing_entry.h"

#include <QElapsedTimer>
#include <QHash>
#include <QTimer>

class ProfilingTimer : public QObject
{
public:
    ProfilingTimer();

    void startThread(QThread *thread); // moves this timer to the thread, and counts seconds while that runs

    // Nested scopes, a line for each step.
    void traceLine(const QString &text) const;
    qint64 traceBegin(const QString &label);
    qint64 traceEnd();
    qint64 traceMark(const QString &label); // the time since the last mark, with a bar
    qint64 resetMark();

    // Named timers with statistics.
    void beginTiming(const QString &name);
    void lapTiming(const QString &name, const QString &label);
    qint64 endTiming(const QString &name);
    void setRateRange(const QString &name, float centre, float tolerance);
    void report(); // the columns' headings expect it once a second

private:
    TimingEntry &entry(const QString &name);

    QElapsedTimer clock;
    QVector<qint64> scopeStack;
    qint64 lastMark = 0;
    qint64 scopeStart = 0;
    QHash<QString, TimingEntry> timers;
    QTimer *secondTimer;
    int seconds = 0;
};

extern ProfilingTimer profiling_timer;

// A plain stopwatch that prints to standard output.
void tick_start();
void tick_print(const char *text, int number);
