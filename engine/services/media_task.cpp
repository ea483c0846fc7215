// When the "Media" thread has something to do, and what happens when it hangs.
#include <atomic>

#include "engine/citp/engine_view.h"
#include "engine/citp/media_thread.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/media_servers.h"

// Runs the media task from the engine's tick and restarts a worker that hangs. media_request_task
// only raises a flag; media_task_tick takes it, or goes ahead when a second has passed, and then
// compares the worker's last sign of life with the clock. The state shared between threads is
// atomic, while last_run belongs to the tick.
MediaThreadWorker *(*media_make_worker)();

static std::atomic<bool> requested;
static uint64_t last_run;
static std::atomic<uint64_t> last_activity; // 0 = idle
static std::atomic<int> worker_server, worker_state;

void media_request_task()
{
    requested = true;
}

void media_touch_activity()
{
    last_activity = engine_view().tick;
}

void media_set_activity(int server, int state)
{
    worker_server = server;
    worker_state = state;
}

void media_set_idle()
{
    last_activity = 0;
}

void media_task_reset()
{
    requested = false;
    last_run = 0;
    media_set_activity(0, 0);
    media_set_idle();
}

void media_start_task()
{
    // The thread is made only when none runs, but the worker is told to start its task every time.
    if (media_make_worker && !media_thread_runs()) {
        host_log_debug("Starting media task");
        media_thread_start(media_make_worker());
    }
    media_worker_start_task();
}

static void watch_media_thread()
{
    constexpr double locked_ticks = 666.666;
    const uint64_t activity = last_activity;
    // With a last activity at tick 1000, the thread counts as locked from tick 1667. Adding in
    // double instead of subtracting avoids a wrap when the activity is newer than engine_tick.
    if (!activity || double(engine_tick) <= double(activity) + locked_ticks)
        return;
    host_log_debug("Media thread locked, server %i, state %i", worker_server + 1, worker_state.load());
    media_set_activity(0, 0);
    media_reset_thread();
    // Without this the old time would trigger another reset at the next tick.
    media_set_idle();
}

void media_task_tick()
{
    engine_view_update();
    // The flag is cleared before the work, so a request that arrives meanwhile is kept for the
    // next tick.
    if (requested.exchange(false) || double(engine_tick - last_run) >= TICKS_PER_SECOND) {
        last_run = engine_tick;
        media_start_task();
    }
    watch_media_thread();
}

void media_request_refresh(int server)
{
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[server];
    entry.current_bank = MEDIA_BANK_ALL;
    entry.flags |= MEDIA_REQUEST_IN_PROGRESS | MEDIA_REFRESH_REQUESTED;
    entry.last_request = engine_tick;
    media_request_task();
}

void media_release_request(int server)
{
    // Closed before the lock is taken, so the lock covers only the change of the entry.
    media_close_connection(server);
    const std::lock_guard lock(media_preview_lock);
    media_servers[server].flags &= ~MEDIA_REQUEST_IN_PROGRESS;
    media_servers[server].current_bank = MEDIA_BANK_NONE;
}

void media_reset_thread()
{
    host_log_debug("Resetting media thread");
    media_thread_stop(true); // first, so that no socket is closed while it is in use
    for (int server = 0; server < MEDIA_SERVERS; ++server)
        media_release_request(server);
    host_log_debug("Finished resetting media thread");
}
