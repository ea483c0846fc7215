#include "engine/dmxnet/rdm/controller/pump.h"

#include <algorithm>
#include <map>
#include <utility>

#include "engine/dmxnet/rdm/controller/edits.h"
#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/procedures/direct_discovery.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/foundation/time/engine_tick.h"

uint64_t rdm_wait_uid;
uint64_t rdm_wait_deadline;
int rdm_queued_msg_pending;

namespace
{
// The longest that a device can put off its answer by asking for more time again and again.
constexpr auto ACK_TIMERS_TICKS_MAX = uint64_t(10 * TICKS_PER_SECOND);
constexpr auto SILENCE_TICKS = uint64_t(60 * TICKS_PER_SECOND);

struct AckTimer {
    uint64_t first; // when the device first asked for time
    uint64_t due;
    bool silent = false; // requests to the device are dropped until `due`
};
std::map<uint64_t, AckTimer> ack_timers; // by UID

// The last request of the ring that went out.
RdmRequest sent;

bool is_silent(uint64_t uid)
{
    const auto timer = ack_timers.find(uid);
    return timer != ack_timers.end() && timer->second.silent;
}

// Requests to a silent device are taken from the queue, too, and dropped unsent.
bool may_go_out(const RdmRequest &request)
{
    const auto timer = ack_timers.find(request.uid);
    if (timer != ack_timers.end())
        return timer->second.silent;
    const RdmDevice *device = rdm_find_device(request.uid);
    return !device || rdm_route(*device) != RDM_ROUTE_DIRECT ||
           !rdm_direct_discovery_running({device->interface_id, device->universe});
}

void give_up_request()
{
    const auto give_up = sent.command_class == RDM_SET ? rdm_edit_answered : rdm_report_lost;
    give_up(sent.uid, std::exchange(sent.pid, 0));
}

// True when the device was asked for its queued messages, in case the reply went there.
bool give_up_waiting()
{
    const uint64_t uid = rdm_wait_uid;
    const bool was_fetch = rdm_queued_msg_pending;
    rdm_await_reply(0, 0);
    rdm_end_ack_timer(uid);
    if (rdm_proc_state == RDM_PROC_RELAY_ORDER) {
        rdm_dor_timeout();
        return false;
    }
    if (was_fetch || !uid)
        return false;
    RDM_LOG("RDM UID %04X-%08X Timeout waiting for RDM response", RDM_UID_PARTS(uid));
    if (uid == sent.uid)
        give_up_request();
    rdm_fetch_queued_message(uid);
    return true;
}

// Fetches the answer of a device that asked for time, once that time is over. False = no answer is due.
bool fetch_late_answer()
{
    const auto due =
        std::ranges::find_if(ack_timers, [](const auto &timer) { return engine_tick >= timer.second.due; });
    if (due == ack_timers.end())
        return false;
    const auto [uid, timer] = *due;
    if (timer.silent) {
        ack_timers.erase(due);
        return false;
    }
    rdm_fetch_queued_message(uid);
    if (!rdm_queued_msg_pending)
        rdm_end_ack_timer(uid);
    return true;
}
} // namespace

void rdm_request_pump()
{
    if (rdm_wait_deadline && (engine_tick < rdm_wait_deadline || give_up_waiting()))
        return;
    if (rdm_wait_deadline || fetch_late_answer())
        return;
    while (rdm_queue_take(&sent, may_go_out)) {
        const uint8_t transaction = rdm_new_transaction();
        rdm_note_sent(sent, transaction);
        const bool dropped = is_silent(sent.uid);
        if (!dropped)
            rdm_send_request(&sent, transaction);
        if (!rdm_wait_deadline)
            give_up_request();
        if (!dropped)
            return;
    }
}

bool rdm_has_ack_timer(uint64_t uid)
{
    const auto timer = ack_timers.find(uid);
    return timer != ack_timers.end() && !timer->second.silent;
}

bool rdm_pump_idle()
{
    return rdm_queue_is_empty() && !rdm_wait_deadline && !rdm_ack_timer_runs();
}

bool rdm_pump_resting()
{
    return !rdm_wait_deadline && !rdm_queue_has(may_go_out);
}

void rdm_await_reply(uint64_t uid, int ticks)
{
    rdm_wait_uid = uid;
    rdm_wait_deadline = uid ? engine_tick + uint64_t(ticks) : 0;
    rdm_queued_msg_pending = 0;
}

void rdm_await_ack_timer(uint64_t uid, int tenths_of_seconds)
{
    const auto ticks = std::max(uint64_t(tenths_of_seconds * TICKS_PER_SECOND / 10), uint64_t(1));
    AckTimer &timer = ack_timers.try_emplace(uid, AckTimer{engine_tick, 0}).first->second;
    const uint64_t last = timer.first + ACK_TIMERS_TICKS_MAX;
    timer.due = std::min(engine_tick + ticks, last);
    if (engine_tick < last)
        return;
    timer = {engine_tick, engine_tick + SILENCE_TICKS, true};
    if (RdmDevice *device = rdm_find_device(uid))
        device->flags &= ~RDM_RESPONDING;
    host_log_debug("RDM UID %04X-%08X only asks for more time, and is left alone for a minute",
                   RDM_UID_PARTS(uid));
}

void rdm_end_ack_timer(uint64_t uid)
{
    const auto timer = ack_timers.find(uid);
    if (timer != ack_timers.end() && !timer->second.silent && engine_tick >= timer->second.due)
        ack_timers.erase(timer);
}

bool rdm_ack_timer_runs()
{
    return std::ranges::any_of(ack_timers, [](const auto &timer) { return !timer.second.silent; });
}

void rdm_fetch_queued_message(uint64_t uid)
{
    constexpr uint32_t STATUS_ERROR = 4;
    rdm_await_reply(0, 0);
    const RdmRequest request = {uid, RDM_GET, PID_QUEUED_MESSAGE, {STATUS_ERROR}, 0, {}};
    rdm_send_request(&request, rdm_new_transaction());
    rdm_queued_msg_pending = rdm_wait_uid != 0;
    if (!rdm_queued_msg_pending)
        RDM_LOG("Queued message not sent");
}
