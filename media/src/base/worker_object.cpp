/*
 * Moves the object to the thread before that starts, and ends the thread through its event loop.
 */
#include "media/src/base/worker_object.h"

#include "engine/foundation/host/logger.h"

void WorkerObject::start(QThread::Priority priority)
{
    if (!worker) {
        log_printf(LEVEL_FATAL, "Can't start worker '%s' with no QObject", name ? name : "");
        return;
    }
    thread.setObjectName(name);
    // Qt moves only an object without a parent, and the call has to come from the object's current
    // thread.
    worker->moveToThread(&thread);
    thread.start(priority);
}

void WorkerObject::stop()
{
    thread.quit();
    thread.wait();
}
