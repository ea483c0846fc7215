/*
 * Starts the shared threads when somebody asks for them and ends them in an orderly way. The count
 * of open views decides when the prepare and render threads stop; the import thread stops only in
 * vis_worker_threads_stop().
 */
#include "sceniva/scene/engine/worker_threads.h"

#include <QThread>

#include "engine/foundation/host/host.h"

namespace
{

constexpr unsigned long STOP_MS = 1000;

QThread prepare_thread, render_thread, import_thread;
int open_views;

QThread *running(QThread &thread, const char *name)
{
    if (!thread.isRunning()) {
        // Named before the start, since QThread hands the name to the system when it starts.
        thread.setObjectName(name);
        thread.start();
    }
    return &thread;
}

// Threads that are slow to end are still waited for: the next view would get a thread that is about to end,
// and hang.
void stop(std::initializer_list<QThread *> threads)
{
    // All are told to quit before the first wait, so they wind down at the same time.
    for (QThread *thread : threads)
        thread->quit();
    for (QThread *thread : threads) {
        if (thread->wait(STOP_MS))
            continue;
        host_log_file_error("%s timed out", qPrintable(thread->objectName().replace("Thread", " thread")));
        thread->wait();
    }
}

} // namespace

QThread *vis_prepare_thread()
{
    return running(prepare_thread, "PrepareThread");
}

QThread *vis_render_thread()
{
    return running(render_thread, "RenderThread");
}

QThread *vis_import_thread()
{
    return running(import_thread, "ImportThread");
}

void vis_view_opened()
{
    ++open_views;
}

void vis_view_closed()
{
    // A surplus call is logged and leaves the count at 0, so it can't go negative and upset later
    // views.
    if (open_views == 0)
        host_log_file_error("View count is already 0.");
    else
        --open_views;
    if (!open_views)
        stop({&prepare_thread, &render_thread});
}

bool vis_views_open()
{
    return open_views > 0;
}

void vis_worker_threads_stop()
{
    stop({&prepare_thread, &render_thread, &import_thread});
}
