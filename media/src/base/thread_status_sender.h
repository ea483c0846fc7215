// Carries the reports of a worker thread to whoever connects to its signals.
#pragma once

#include "media/src/base/status_receiver.h"

#include <QObject>

// Turns the calls of IStatusReceiver into signals with the same arguments, so that the work needs
// to know only the plain interface. With Qt's default connection the emitting thread counts, not
// the one this object lives on: a receiver on another thread gets copies of the arguments through
// its event loop. fileGone has no function in the interface and has to be emitted on this class.
class ThreadStatusSender : public QObject, public IStatusReceiver
{
    Q_OBJECT

public:
    ThreadStatusSender();

    void error(const QString &text) override { emit errorSignal(text); }
    void status(const QString &text) override { emit statusSignal(text); }
    void progress(size_t done, size_t total, const QString &text) override
    {
        emit progressSignal(done, total, text);
    }
    void partProgress(size_t done, size_t total, const QString &text) override
    {
        emit partProgressSignal(done, total, text);
    }
    void partProgressSpeed(size_t done, size_t total, const QString &text, float speed) override
    {
        emit partProgressSpeedSignal(done, total, text, speed);
    }

signals:
    void errorSignal(const QString &text);
    void statusSignal(const QString &text);
    void fileGone(const QString &path); // receivers drop the errors that name this file
    void progressSignal(size_t done, size_t total, const QString &text);
    void partProgressSignal(size_t done, size_t total, const QString &text);
    void partProgressSpeedSignal(size_t done, size_t total, const QString &text, float speed);
};
