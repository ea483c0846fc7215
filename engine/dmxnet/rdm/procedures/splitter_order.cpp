// The order on a cable by segment splitters: each names the next one, its lamp, and what else is between.

#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
// The reply that a step awaits moves on to the step below it.
enum SplitterStep {
    // The numbers matter, as step_down subtracts 1. A line normally runs from 9 down to 3 and
    // returns to 9; when no line is left, 9 leads to 2 and 1 instead.
    NANO_FINISH = 1,
    NANO_ALL_LINES_DONE = 2,
    NANO_LINE_DONE = 3,
    NANO_AWAIT_CHAIN = 4,
    NANO_CHAIN_STARTED = 5,
    NANO_AWAIT_SEGMENT = 6,
    NANO_AWAIT_REPORT = 7,
    NANO_AWAIT_LAMPS = 8,
    NANO_NEXT_LINE = 9,
    NANO_MARK_LINES = 10,
    // Has to be one above NANO_MARK_LINES, because step_down leads from the one to the other.
    NANO_SETTLE = RDM_SPLITTER_ORDER_FIRST_STEP,
};

// Devices that are added without a change of this number between them share it, which is how a
// splitter and its lamp get the same place.
int dor_order;         // the next order to give to a device
uint64_t dor_last_uid; // the splitter that was last asked

// A reply, and the way on which it came.
struct SplitterReply {
    // Only a reference, so a SplitterReply must not outlive the call of rdm_dor_receive that made
    // it.
    const RdmMessage &message;
    uint32_t route_flags;
    int universe;
    int net_universe;

    RdmDevice *add(uint64_t uid) const
    {
        // Node address, port and interface come from the line being ordered, not from the reply.
        // rdm_dor_take_line must have chosen that line before.
        return rdm_add_device(route_flags | RDM_RESPONDING, universe, net_universe, uid, dor_node_ip,
                              dor_node_port, dor_order, dor_interface);
    }

    void add_segment_device(uint64_t uid) const
    {
        add(uid);
        RDM_LOG("RDM UID %04X-%08X rx Finalize Seg UID %04X-%08X", RDM_UID_PARTS(message.source),
                RDM_UID_PARTS(uid));
    }
};

void ask_splitter(uint64_t uid, int pid, uint32_t value = 0)
{
    // There may be no request to fill. dor_last_uid is set all the same, so that a step which
    // times out knows whom to ask again.
    if (RdmRequest *request = rdm_queue_request(uid, RDM_SET, pid))
        request->data[0] = value;
    dor_last_uid = uid;
}

void step_down()
{
    // Never goes below 0, and does not note the tick: rdm_proc_waited goes on counting from the
    // last rdm_proc_go_to.
    rdm_proc_step -= rdm_proc_step > 0;
}

// Asks the next splitter, or ends the chain when there is none.
void follow_chain(const RdmMessage &reply, uint64_t splitter, uint64_t lamp)
{
    // A zero UID marks the end of the chain. Only then does the step change, so a single step
    // covers a chain of any length.
    if (!splitter) {
        RDM_LOG("RDM UID %04X-%08X rx Finalize - no more devices on segment", RDM_UID_PARTS(reply.source));
        return step_down();
    }
    RDM_LOG("RDM Finalize Nano UID %04X-%08X and Lamp UID %04X-%08X", RDM_UID_PARTS(splitter),
            RDM_UID_PARTS(lamp));
    // Repeating the reply's PID keeps the chain to its kind of request, PID_NANO_FINALIZE or
    // PID_NANO_FINALIZE_LAMP.
    ask_splitter(splitter, reply.pid);
}

void take_report(const SplitterReply &reply)
{
    constexpr int CHAIN_BLOCK = 1024; // each chain of a line has its own block of numbers
    const uint64_t splitter = reply.message.uid(0), lamp = reply.message.uid(RDM_UID_SIZE);
    const int highest = rdm_max_order(dor_interface, dor_node_ip, dor_node_port);
    // Starts the block after the highest order in use on this line: with none it gives 1, with 5
    // it gives 1025, and with 1030 it gives 2049.
    dor_order = highest ? (highest / CHAIN_BLOCK + 1) * CHAIN_BLOCK + 1 : 1;
    // Both get the same order. A device that is in the table already only has its order and its
    // responding flag changed.
    for (uint64_t uid : {splitter, lamp}) {
        if (RdmDevice *device = rdm_find_device(uid)) {
            device->flags |= RDM_RESPONDING;
            device->order = uint16_t(dor_order);
        } else {
            reply.add(uid);
        }
    }
    ++dor_order;
    rdm_proc_wait = dor_retries = 0;
    step_down();
    RDM_LOG("RDM UID %04X-%08X rx Nano UID %04X-%08X and Lamp UID %04X-%08X",
            RDM_UID_PARTS(reply.message.source), RDM_UID_PARTS(splitter), RDM_UID_PARTS(lamp));
    // The answer to this is what NANO_AWAIT_SEGMENT waits for, the step that step_down has just
    // reached.
    ask_splitter(splitter, PID_NANO_SET_SEGMENT, 1);
}

int take_segment_reply(const SplitterReply &reply)
{
    // The step stays where it is when the sender has no place in the table, and the 0 goes back to
    // the caller of rdm_dor_receive.
    if (!rdm_find_or_add_device(reply.route_flags, reply.message.source, reply.universe, reply.net_universe))
        return 0;
    dor_retries = 0;
    step_down();
    RDM_LOG("RDM UID %04X-%08X rx set segment response", RDM_UID_PARTS(reply.message.source));
    dor_last_uid = reply.message.source;
    return 1;
}

bool finalize_succeeded(const RdmMessage &reply)
{
    // On a bad status the wait and the retries are left running, so the step still times out and
    // decides there how to go on.
    if (reply.dword(0)) {
        RDM_LOG("RDM UID %04X-%08X rx Finalize - non zero status %08x", RDM_UID_PARTS(reply.source),
                reply.dword(0));
        return false;
    }
    rdm_proc_wait = dor_retries = 0;
    return true;
}

// The reply holds a status, the next splitter, its lamp, then the devices before them.
void take_finalized_splitter(const SplitterReply &reply)
{
    constexpr int SPLITTER_AT = 4, LAMP_AT = 10, OTHERS_AT = 16;
    const uint64_t splitter = reply.message.uid(SPLITTER_AT), lamp = reply.message.uid(LAMP_AT);
    bool others = false;
    // Takes whole UIDs only. A reply of 28 bytes holds two, at 16 and 22; a shorter rest at the
    // end is ignored.
    for (int at = OTHERS_AT; at + RDM_UID_SIZE <= reply.message.size; at += RDM_UID_SIZE) {
        const uint64_t uid = reply.message.uid(at);
        reply.add_segment_device(uid);
        others |= uid != splitter && uid != lamp;
    }
    // The devices in between share one number, and it is used up only if one of them is neither
    // the splitter nor its lamp. From order 2, a fixture gets 2, the splitter and lamp get 3, and
    // the next reply starts at 4.
    dor_order += others;
    if (splitter) {
        reply.add(splitter);
        reply.add(lamp);
        ++dor_order;
    }
    follow_chain(reply.message, splitter, lamp);
}

// The reply holds a status, the lamp, then the devices behind it.
void take_finalized_lamp(const SplitterReply &reply)
{
    constexpr int LAMP_AT = 4, OTHERS_AT = 10, ENTRY_SIZE = 8;
    const uint64_t lamp = reply.message.uid(LAMP_AT);
    reply.add(lamp);
    ++dor_order;
    RDM_LOG("RDM UID %04X-%08X rx Finalize Lamp UID %04X-%08X", RDM_UID_PARTS(reply.message.source),
            RDM_UID_PARTS(lamp));

    // An entry is 8 bytes, of which the UID is read. A reply of 26 bytes has two entries; one that
    // ends before the list gives 0 or less, and both loops are skipped.
    const int entries = (reply.message.size - OTHERS_AT) / ENTRY_SIZE;
    const auto entry = [&reply](int i) { return reply.message.uid(OTHERS_AT + i * ENTRY_SIZE); };
    // Other devices go first, as they share the current number, while splitters come after them.
    for (int i = 0; i < entries; ++i)
        if (rdm_maker(entry(i)) != RDM_MAKER_SPLITTER)
            reply.add_segment_device(entry(i));
    uint64_t splitter = 0;
    for (int i = 0; i < entries; ++i) {
        if (rdm_maker(entry(i)) != RDM_MAKER_SPLITTER)
            continue;
        splitter = entry(i);
        // A splitter that is alone in the list takes the current number, otherwise a new one. The
        // number is not advanced afterwards, so the lamp in that splitter's own reply gets the
        // same. After a lamp with 1, a fixture gets 2, and the splitter and its lamp get 3.
        dor_order += entries > 1;
        reply.add_segment_device(splitter);
    }
    // With several splitters in the list, the chain goes on from the last one.
    follow_chain(reply.message, splitter, lamp);
}

void start_next_splitter_line()
{
    const RdmDevice *first = rdm_dor_next_first_device();
    // Jumps past the steps for a single line when there is none left to order.
    rdm_proc_step = first ? NANO_AWAIT_LAMPS : NANO_ALL_LINES_DONE;
    if (!first)
        return;
    rdm_dor_take_line(*first);
    dor_order = 1;
    dor_retries = 0;
    ask_splitter(first->uid, PID_NANO_FINALIZE_LAMP);
}

// Goes on from a step that has waited for its reply in vain.
void splitter_step_timed_out()
{
    constexpr int RESENDS = 4;
    switch (rdm_proc_step) {
    case NANO_AWAIT_LAMPS:
        RDM_LOG("RDM No Nano found on IP %i.%i.%i.%i port %i", DOR_LINE_PARTS);
        break;
    case NANO_AWAIT_REPORT:
        RDM_LOG("RDM No response to start disco nano on IP %i.%i.%i.%i port %i", DOR_LINE_PARTS);
        break;
    case NANO_AWAIT_SEGMENT:
        // Without an answer to the segment request the chain is tried anyway, from the splitter
        // that was asked last.
        rdm_proc_step = NANO_CHAIN_STARTED;
        return ask_splitter(dor_last_uid, PID_NANO_FINALIZE);
    case NANO_AWAIT_CHAIN:
        // After a segment reply the first time-out sends the first finalize request, as no earlier
        // step does. Four time-outs in a row ask, the fifth gives up the line; each good reply
        // starts the count anew.
        if (++dor_retries <= RESENDS)
            return ask_splitter(dor_last_uid, PID_NANO_FINALIZE);
        RDM_LOG("RDM No response to finalize directory on IP %i.%i.%i.%i port %i", DOR_LINE_PARTS);
        break;
    default:
        // NANO_FINISH ends up here: it has no reply to wait for, only a last pause before the
        // order is finished.
        return rdm_dor_finish();
    }
    // A failed line does not stop the procedure. NANO_LINE_DONE leads on to the next one.
    rdm_proc_step = NANO_LINE_DONE;
}
} // namespace

void rdm_nano_order_step()
{
    switch (rdm_proc_step) {
    case NANO_SETTLE:
        if (rdm_proc_waited(TICKS_PER_SECOND))
            step_down();
        return;
    case NANO_MARK_LINES:
        rdm_dor_mark_first_devices(RDM_MAKER_SPLITTER, RDM_ALL_UNIVERSES);
        return step_down();
    case NANO_NEXT_LINE:
        return start_next_splitter_line();
    case NANO_CHAIN_STARTED:
    case NANO_ALL_LINES_DONE:
        return step_down();
    case NANO_LINE_DONE:
        // The only move upwards, which makes the steps a loop over the lines.
        rdm_proc_step = NANO_NEXT_LINE;
        return;
    default:
        // The steps that await a reply do nothing here but watch the time; rdm_dor_receive moves
        // them on.
        if (rdm_dor_waited())
            splitter_step_timed_out();
    }
}

int rdm_dor_receive(uint32_t route_flags, int universe, int net_universe, const RdmMessage &message)
{
    // Gives 1 for a message that belongs to the splitters, even when no ordering runs. It then
    // changes nothing, so late replies do no more than get logged.
    const SplitterReply reply = {message, route_flags, universe, net_universe};
    const bool ordering = rdm_proc_state == RDM_PROC_SPLITTER_ORDER;
    if (message.command_class == RDM_GET_RESPONSE) {
        if (message.pid == PID_NANO_REPORT && ordering)
            take_report(reply);
        return message.pid == PID_NANO_REPORT;
    }
    switch (message.pid) {
    case PID_NANO_EXPOSE:
        RDM_LOG("RDM UID %04X-%08X rx expose response", RDM_UID_PARTS(message.source));
        return 1;
    case PID_NANO_ISOLATE:
        RDM_LOG("RDM UID %04X-%08X rx isolate nano segments response", RDM_UID_PARTS(message.source));
        return 1;
    case PID_NANO_CONNECT:
        RDM_LOG("RDM UID %04X-%08X rx connect nano segments response", RDM_UID_PARTS(message.source));
        return 1;
    case PID_NANO_SET_SEGMENT:
        return !ordering || take_segment_reply(reply);
    case PID_NANO_FINALIZE:
        if (ordering && finalize_succeeded(message))
            take_finalized_splitter(reply);
        return 1;
    case PID_NANO_FINALIZE_LAMP:
        if (ordering && finalize_succeeded(message))
            take_finalized_lamp(reply);
        return 1;
    }
    return 0;
}
