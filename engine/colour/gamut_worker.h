#pragma once
// Builds gamut solvers on a thread of their own.

#include <QByteArray>
#include <QObject>

#include "engine/colour/gamut.h"

Q_DECLARE_METATYPE(CIEGamutSolver::Ptr)
Q_DECLARE_METATYPE(GamutEmittersPtr)

// Connect requests to createSolver, and solverCreated to whoever waits; both then cross the threads in a
// queue. Requests are served in order, also two with the same key: ask once for each set of emitters.
class GamutWorker : public QObject
{
    Q_OBJECT

signals:
    void solverCreated(QByteArray key, CIEGamutSolver::Ptr solver);

public slots:
    void createSolver(QByteArray key, GamutEmittersPtr, QByteArray personName);
};

// Starts "GamutThread" with a worker on it, which goes when the thread ends. None when the thread runs
// already.
GamutWorker *gamut_thread_start();
// For the end of the program, before the logger stops.
void gamut_thread_stop(bool wait); // waits 2 seconds at most
void gamut_thread_stop_wait(unsigned ms);
