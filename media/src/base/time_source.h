// A clock in milliseconds.
#pragma once

#include <QElapsedTimer>
#include <QMetaType>

class TimeSource
{
public:
    using TimeMs = qint64;

    virtual ~TimeSource() = default;
    virtual TimeMs time() = 0;
};

// Counts from its own construction, so times from two instances can't be compared with each other.
class ElapsedTimeSource : public TimeSource
{
public:
    ElapsedTimeSource() { timer.start(); }
    TimeMs time() override { return timer.elapsed(); }

private:
    QElapsedTimer timer;
};
