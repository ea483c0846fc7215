#include "engine/dmxnet/rdm/controller/pump.h"

#include <algorithm>
#include <utility>

#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/foundation/time/engine_tick.h"

uint64_t rdm_wait_uid;
uint64_t rdm_wait_deadline;
uint64_t rdm_ack_timer_due;
int rdm_queued_msg_pending;

namespace
{
// Kept apart from rdm_wait_uid, which every request past the ring replaces.
uint64_t ack_timer_uid;

// True when the device was asked for its queued messages, in case the reply went there.
bool give_up_waiting()
{
    const uint64_t uid = rdm_wait_uid;
    const bool was_fetch = rdm_queued_msg_pending;
    rdm_await_reply(0, 0);
    if (rdm_proc_state == RDM_PROC_RELAY_ORDER) {
        rdm_dor_timeout();
        return false;
    }
    if (was_fetch || !uid)
        return false;
    RDM_LOG("RDM UID %04X-%08X Timeout waiting for RDM response", RDM_UID_PARTS(uid));
    rdm_fetch_queued_message(uid);
    return true;
}
} // namespace

void rdm_request_pump()
{
    if (rdm_ack_timer_due) {
        if (engine_tick >= rdm_ack_timer_due) {
            rdm_ack_timer_due = 0;
            rdm_fetch_queued_message(ack_timer_uid);
        }
        return;
    }
    if (rdm_wait_deadline && (engine_tick < rdm_wait_deadline || give_up_waiting()))
        return;
    if (rdm_wait_deadline || rdm_queue_is_empty())
        return;
    const RdmRequest request = rdm_queue_take();
    rdm_send_request(&request);
}

bool rdm_pump_idle()
{
    return rdm_queue_is_empty() && !rdm_wait_deadline && !rdm_ack_timer_due;
}

void rdm_await_reply(uint64_t uid, int ticks)
{
    rdm_wait_uid = uid;
    rdm_wait_deadline = uid ? engine_tick + uint64_t(ticks) : 0;
    rdm_queued_msg_pending = 0;
}

void rdm_await_ack_timer(uint64_t uid, int tenths_of_seconds)
{
    const auto ticks = uint64_t(tenths_of_seconds * TICKS_PER_SECOND / 10);
    rdm_ack_timer_due = std::max<uint64_t>(engine_tick + ticks, 1);
    rdm_wait_uid = ack_timer_uid = uid;
}

void rdm_fetch_queued_message(uint64_t uid)
{
    constexpr uint32_t STATUS_ERROR = 4;
    rdm_await_reply(0, 0);
    const RdmRequest request = {uid, RDM_GET, PID_QUEUED_MESSAGE, {STATUS_ERROR}, {}};
    rdm_send_request(&request);
    rdm_queued_msg_pending = rdm_wait_uid != 0;
    if (!rdm_queued_msg_pending)
        RDM_LOG("Queued message not sent");
}
