// Asks every device the same: whether it is still there, or the value of one parameter.

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
enum PollStep { POLL_AWAIT = 1, POLL_ASK = 2 };

// Asks one device in each pass. True once all have had time to answer.
bool poll_all(int (*ask)(const RdmDevice *, int), int argument)
{
    if (rdm_proc_step == POLL_AWAIT) {
        // Absent devices hold up the ring: those behind them haven't been asked yet.
        if (!rdm_pump_resting())
            rdm_proc_step_tick = engine_tick;
        return rdm_proc_waited(2 * TICKS_PER_SECOND);
    }
    const RdmDevice *device = rdm_proc_device();
    if (!device)
        rdm_proc_go_to(POLL_AWAIT);
    else if (!rdm_queued_msg_pending && ask(device, argument))
        rdm_proc_next_device();
    return false;
}
} // namespace

int rdm_start_check_status()
{
    if (rdm_proc_state != RDM_PROC_IDLE)
        return 0;
    rdm_proc_start(RDM_PROC_CHECK_STATUS, POLL_ASK);
    return 1;
}

void rdm_check_status_step()
{
    constexpr int STATUS_NONE = 0;
    if (!poll_all(rdm_get_status_messages, STATUS_NONE))
        return;
    for (RdmDevice &device : rdm_devices())
        if (device.last_seen < rdm_proc_start_tick)
            device.flags &= ~RDM_RESPONDING;
    rdm_proc_step = 0;
    if (rdm_option(RDM_OPTION_FAST_POLL))
        rdm_last_poll_tick = engine_tick;
}

int rdm_start_browse_read()
{
    if (rdm_proc_state != RDM_PROC_IDLE) {
        rdm_proc_deferred = 1;
        return 0;
    }
    if (rdm_browse_pid)
        rdm_proc_start(RDM_PROC_BROWSE, POLL_ASK);
    return rdm_browse_pid != 0;
}

void rdm_browse_step()
{
    if (!poll_all(rdm_get_pid, rdm_browse_pid))
        return;
    rdm_refresh_window();
    rdm_proc_step = 0;
}
