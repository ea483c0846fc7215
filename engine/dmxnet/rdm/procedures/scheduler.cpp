/*
 * Drives the long RDM procedures as one state machine: rdm_tick calls the step function that
 * PROCEDURES holds for rdm_proc_state, then pumps the requests and polls the responders. Once
 * rdm_proc_step reads 0 after a step, the state falls back to idle, whose own step starts
 * automatic discovery, patch checks and status polls. rdm_proc_start sets up the shared rdm_proc_
 * globals for a new procedure and copies the list of devices, which rdm_proc_device and
 * rdm_proc_next_device then walk.
 */
#include "engine/dmxnet/rdm/procedures/scheduler.h"

#include <cstdio>
#include <utility>
#include <vector>

#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/universes.h"

int rdm_proc_state;
int rdm_proc_step;
uint16_t rdm_proc_universe = RDM_ALL_UNIVERSES;
uint64_t rdm_proc_start_tick;
uint64_t rdm_proc_step_tick;
uint64_t rdm_last_poll_tick;
int rdm_check_patch_pending;
int rdm_proc_wait;
uint8_t rdm_proc_deferred;

namespace
{
std::vector<uint64_t> devices_to_visit;
size_t devices_visited;

constexpr double DISCOVERY_PERIOD = 30 * TICKS_PER_SECOND;
constexpr double POLL_PERIOD = 999;
constexpr double FAST_POLL_PERIOD = 333;
constexpr double SILENCE_LIMIT = 120 * TICKS_PER_SECOND;

// True when the next poll is due. Devices that have long been silent then count as not responding.
bool automatic_poll_due(double period)
{
    if (double(engine_tick - rdm_last_poll_tick) <= period)
        return false;
    // Tick 0 means that polling has just come on. Devices may not have been asked for long, so
    // this round marks none as silent.
    if (rdm_last_poll_tick)
        for (RdmDevice &device : rdm_devices())
            if (double(engine_tick - device.last_seen) > SILENCE_LIMIT)
                device.flags &= ~RDM_RESPONDING;
    rdm_last_poll_tick = engine_tick;
    return true;
}

void idle_step()
{
    if (rdm_option(RDM_OPTION_CONTINUOUS)) {
        // A pending patch check goes first and leaves rdm_last_poll_tick alone, so a discovery
        // that is due stays due.
        if (rdm_check_patch_pending)
            rdm_begin_check_patch();
        else if (automatic_poll_due(DISCOVERY_PERIOD))
            rdm_start_discovery_all();
    } else if (rdm_option(RDM_OPTION_POLL | RDM_OPTION_FAST_POLL)) {
        if (automatic_poll_due(rdm_option(RDM_OPTION_FAST_POLL) ? FAST_POLL_PERIOD : POLL_PERIOD))
            rdm_start_check_status();
    } else {
        // With 0 here, polling that is switched on again is due as soon as engine_tick itself
        // exceeds the period.
        rdm_last_poll_tick = 0;
    }
    // The flag is cleared before the call, so that a refusal can raise it again for a later tick.
    if (std::exchange(rdm_proc_deferred, 0))
        rdm_start_browse_read();
}

struct Procedure {
    void (*step)();
    const char *text = nullptr;
    void (*write_text)(char *text, size_t size) = nullptr; // for a text that depends on the step
};

// Indexed by RdmProcedure.
const Procedure PROCEDURES[] = {
    {idle_step},
    {rdm_discovery_step, " Discovery"},
    {rdm_get_info_step, " Get Device Info"},
    {rdm_personality_info_step, " Get Personality Info"},
    {rdm_check_patch_step, " Check Patch"},
    {rdm_check_status_step, " Check Status"},
    {rdm_prepare_discovery, " Prepare Discovery"},
    {rdm_nano_order_step, " Check Cable Order"},
    {rdm_browse_step},
    {rdm_param_copy_step},
    {rdm_ftc_upload_step, nullptr, rdm_ftc_upload_text},
    {rdm_relay_order_step, " Check Cable Order"},
    {rdm_ftc_download_step, nullptr, rdm_ftc_download_text},
    {rdm_ftc_broadcast_step, nullptr, rdm_ftc_broadcast_text},
};

const Procedure &running_procedure()
{
    // The cast turns a negative state into a huge number, so one comparison sends everything out
    // of range to idle.
    return PROCEDURES[size_t(rdm_proc_state) < std::size(PROCEDURES) ? rdm_proc_state : RDM_PROC_IDLE];
}

void go_idle()
{
    rdm_proc_state = RDM_PROC_IDLE;
    rdm_proc_universe = RDM_ALL_UNIVERSES;
}
} // namespace

void rdm_tick()
{
    rdm_controller_uid = rdm_make_uid(dmxnet_program.artnet_esta, net_console_ip);
    const int step = rdm_proc_step;
    running_procedure().step();
    // A procedure ends in the same tick in which its step reaches 0. One that starts another
    // leaves a step above 0 and so keeps the new state.
    if (!rdm_proc_step)
        go_idle();
    rdm_request_pump();
    if (rdm_proc_step != step)
        rdm_refresh_window();
    rdmresp_poll();
}

// Replaces whatever runs without asking, and leaves rdm_proc_universe as it is: the caller sets
// that.
void rdm_proc_start(RdmProcedure procedure, int step)
{
    rdm_proc_state = procedure;
    rdm_proc_wait = 0;
    rdm_proc_rewind();
    rdm_proc_start_tick = engine_tick;
    rdm_proc_go_to(step);
}

void rdm_proc_go_to(int step)
{
    rdm_proc_step = step;
    rdm_proc_step_tick = engine_tick;
}

bool rdm_proc_waited(double ticks)
{
    return double(engine_tick - rdm_proc_step_tick) > ticks;
}

void rdm_proc_rewind()
{
    devices_visited = 0;
    devices_to_visit.clear();
    for (const RdmDevice &device : rdm_devices())
        devices_to_visit.push_back(device.uid);
}

RdmDevice *rdm_proc_device()
{
    // Devices that have left the table are passed over. A found one is given again on every call
    // until rdm_proc_next_device moves on.
    for (; devices_visited < devices_to_visit.size(); ++devices_visited)
        if (RdmDevice *device = rdm_find_device(devices_to_visit[devices_visited]))
            return device;
    return nullptr;
}

void rdm_proc_next_device()
{
    devices_visited += devices_visited < devices_to_visit.size();
}

bool rdm_proc_replies_in()
{
    constexpr int PATIENCE = 333; // passes
    // Passes count only while the pump rests without being idle. The 334th gives up, and the
    // answer then stays true until rdm_proc_wait is reset.
    return rdm_pump_idle() || (rdm_pump_resting() && ++rdm_proc_wait > PATIENCE);
}

void rdm_proc_abort()
{
    // This comes before go_idle, while state and step still tell which procedure is running.
    rdm_ftc_cancel_running();
    go_idle();
    rdm_proc_step = rdm_copy_count = 0;
    rdm_dor_forget_line();
    rdm_ftc_reset();
}

int rdm_proc_state_get()
{
    return rdm_proc_state;
}

int rdm_proc_step_get()
{
    return rdm_proc_step;
}

int rdm_proc_is_discovering()
{
    return rdm_proc_state == RDM_PROC_DISCOVERY || rdm_proc_state == RDM_PROC_PREPARE_DISCOVERY ||
           rdm_proc_state == RDM_PROC_SPLITTER_ORDER || rdm_proc_state == RDM_PROC_RELAY_ORDER;
}

int rdm_status_polling_active()
{
    // Gives the option's own bit rather than 1. Fast polling alone does not count.
    return rdm_last_poll_tick && rdm_option(RDM_OPTION_POLL) ? int(RDM_OPTION_POLL) : 0;
}

const char *rdm_proc_status_text()
{
    thread_local char text[64];
    const Procedure &procedure = running_procedure();
    // A procedure without a text leaves the buffer alone, so each thread keeps the last text it
    // wrote here.
    if (procedure.text)
        snprintf(text, sizeof text, "%s", procedure.text);
    else if (procedure.write_text)
        procedure.write_text(text, sizeof text);
    return text;
}
