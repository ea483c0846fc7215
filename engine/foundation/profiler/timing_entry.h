// What the profiler knows of one named piece of code. Times are nanoseconds.
#pragma once

#include <QList>
#include <QLoggingCategory>
#include <QString>
#include <QVector>

Q_DECLARE_LOGGING_CATEGORY(profilerCategory)

struct TimingEntry {
    struct Lap {
        qint64 offset; // from the start
        QString label;
    };

    int window = 100; // of the running average
    int settle = 5;   // runs that are still to be left out: the first ones fill caches
    qint64 start = 0; // 0 = not running
    qint64 minimum = 0;
    qint64 maximum = 0;
    qint64 maxSinceReport = 0;
    qint64 average = 0;
    qint64 countSinceReport = 0;
    QList<int> history; // the counts of the last reports
    QString name;
    QString threadName;
    float low = 0; // the expected runs between two reports
    float high = 0;
    QVector<Lap> laps;

    qint64 stop(qint64 now);    // the time it took; warns of a long one
    QString reportLine() const; // empty when there is nothing to tell
    void beginInterval();
};
