// When the "Media" thread has something to do.
#include <atomic>

#include "engine/citp/engine_view.h"
#include "engine/citp/media_thread.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/media_servers.h"

static std::atomic<bool> requested;

void media_request_task()
{
    requested = true;
}

void media_task_tick()
{
    static uint64_t last_run;
    engine_view_update();
    if (!requested.exchange(false) && double(engine_tick - last_run) < TICKS_PER_SECOND)
        return;
    last_run = engine_tick;
    media_worker_start_task();
}
