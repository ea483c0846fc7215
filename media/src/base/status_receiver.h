// The receiver of reports from work that takes long.
#pragma once

#include <QString>
#include <cstddef>

class IStatusReceiver
{
public:
    virtual ~IStatusReceiver() = default;
    virtual void error(const QString &) {}
    virtual void status(const QString &) {}
    virtual void progress(size_t /*done*/, size_t /*total*/, const QString &) {}
    // Progress of a part of the work, such as one file of many. The speed is in units a second.
    virtual void partProgress(size_t /*done*/, size_t /*total*/, const QString &) {}
    virtual void partProgressSpeed(size_t /*done*/, size_t /*total*/, const QString &, float /*speed*/) {}
};
