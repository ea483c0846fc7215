// Runs an object on a named thread of its own.
#pragma once

#include <QThread>

class WorkerObject : public QObject
{
    Q_OBJECT

public:
    // The name isn't copied. A derived class that passes no object sets `worker` before the start.
    WorkerObject(QObject *worker, const char *name) : worker(worker), name(name) {}
    explicit WorkerObject(const char *name) : WorkerObject(nullptr, name) {}
    ~WorkerObject() override { stop(); }

    void start(QThread::Priority priority);
    bool isRunning() const { return thread.isRunning(); }
    void stop(); // waits until the object returns to the event loop

protected:
    QObject *worker; // not owned
    const char *name;
    QThread thread;
};
