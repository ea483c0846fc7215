#pragma once
// "Media", the thread that talks to media servers, or to the clients of one.

#include <QObject>

// The worker that runs on the thread. Each program has its own.
class MediaThreadWorker : public QObject
{
public:
    virtual void begin() = 0; // once, on the thread
    virtual void poll() = 0;
};

// Moves the worker there, and deletes it at the thread's end. Not while the thread runs.
void media_thread_start(MediaThreadWorker *worker);
bool media_thread_runs();
void media_worker_start_task();    // polls soon. From any thread
void media_thread_stop(bool wait); // without a limit; nothing happens when it doesn't run
