// Turns the DMX levels of a layer into calls on it, on the layer's thread.
#pragma once

#include "media/src/base/time_source.h"

#include <QByteArray>
#include <QObject>
#include <atomic>

class ILayerController
{
public:
    virtual ~ILayerController() = default;
    virtual void receiveDmx(const QByteArray &levels, TimeSource::TimeMs time) = 0;
};

// A controller starts disabled, and levels that it receives then are lost. Its time is when the levels that
// it handles came, however long they waited for its thread: movements are smoothed by that time.
class LayerController : public QObject, public ILayerController, public TimeSource
{
    Q_OBJECT

public:
    LayerController() = default;

    void receiveDmx(const QByteArray &levels, TimeMs time) override; // from any thread
    TimeMs time() override { return lastDmxTime; }
    virtual void setEnabled(bool on);
    virtual void dmxChanged(const QByteArray &levels) = 0;
    virtual void libraryChanged() {} // a file's folder may come later than its cue, or have another name now

signals:
    void dmxChangedSignal(const QByteArray &levels, qint64 time);

private:
    void passOn(const QByteArray &levels, qint64 time);

    std::atomic<TimeMs> lastDmxTime{0};
    std::atomic<bool> enabled{false};
};
