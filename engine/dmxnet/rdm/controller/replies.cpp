#include "engine/dmxnet/rdm/controller/replies.h"

#include "engine/dmxnet/rdm/controller/edits.h"
#include "engine/dmxnet/rdm/controller/numbering.h"
#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/net/llrp.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/patching/whose_head.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
// Whether the pump awaited a reply, and whether it was to fetch a queued message.
enum class Awaited { no, request, queued_message };

Awaited end_wait_for(uint64_t source)
{
    if (!source || source != rdm_wait_uid)
        return Awaited::no;
    const Awaited awaited = rdm_queued_msg_pending ? Awaited::queued_message : Awaited::request;
    rdm_await_reply(0, 0);
    return awaited;
}

// A device whose messages never end must leave the others their time.
bool may_tell_messages(RdmDevice *device, int count)
{
    constexpr int IN_A_ROW_MAX = 50;
    constexpr auto PAUSE_TICKS = uint64_t(60 * TICKS_PER_SECOND);
    if (!count)
        device->messages_in_a_row = 0;
    if (!count || engine_tick < device->messages_from)
        return false;
    if (device->messages_in_a_row++ < IN_A_ROW_MAX)
        return true;
    device->messages_in_a_row = 0;
    device->messages_from = engine_tick + PAUSE_TICKS;
    host_log_debug("RDM UID %04X-%08X has messages without end: the next ones wait for a minute",
                   RDM_UID_PARTS(device->uid));
    return false;
}

// The fetch must not take the place of a request to another device.
void fetch_announced_messages(RdmDevice *device, const RdmMessage &reply, bool logged)
{
    if ((rdm_wait_uid && rdm_wait_uid != reply.source) || !may_tell_messages(device, reply.message_count))
        return;
    if (logged)
        RDM_LOG("RDM UID %04X-%08X message count %i", RDM_UID_PARTS(reply.source), reply.message_count);
    rdm_fetch_queued_message(reply.source);
}

void take_nack(RdmDevice *device, const RdmMessage &reply, Awaited awaited)
{
    if (reply.pid == PID_RELAY_COUNT) {
        if (rdm_maker(reply.source) == RDM_MAKER_RELAY)
            rdm_dor_got_count(reply);
        return;
    }
    if (rdm_is_ftc_pid(reply.pid))
        return rdm_ftc_dispatch(reply);
    if (awaited != Awaited::queued_message)
        fetch_announced_messages(device, reply, false);
    if (reply.word(0) != RDM_NR_UNKNOWN_PID)
        return;
    if (reply.pid == PID_STATUS_MESSAGES)
        rdm_after_status_reply(device);
    if (reply.pid == PID_DEVICE_LABEL)
        if (RdmPersonalityDesc *desc = rdm_find_personality_desc(device, device->personality))
            desc->flags |= RDM_MODEL_HAS_NO_LABEL;
}

void take_ack_timer(RdmDevice *device, const RdmMessage &reply, Awaited awaited)
{
    // An ACK_TIMER that answers no request of ours is ignored: with forged ones anybody could keep us from
    // the device.
    if (awaited == Awaited::no)
        return;
    rdm_await_ack_timer(reply.source, reply.word(0));
    RDM_LOG("RDM UID %04X-%08X rx ACK TIMER %i", RDM_UID_PARTS(reply.source), reply.word(0) / 10);
    if (awaited != Awaited::queued_message)
        fetch_announced_messages(device, reply, true);
}

void take_ack(RdmDevice *device, const RdmMessage &reply)
{
    if (reply.response_type == RDM_ACK_OVERFLOW)
        RDM_LOG("RDM UID %04X-%08X rx ACK OVERFLOW", RDM_UID_PARTS(reply.source));
    if (reply.command_class == RDM_GET_RESPONSE) {
        const QByteArray value = rdm_take_get_reply(device, reply);
        RDM_LOG("RDM UID %04X-%08X rx COMMAND RESPONSE %04X %s %s", RDM_UID_PARTS(reply.source), reply.pid,
                rdm_pid_name(reply.pid), rdm_is_secret_pid(reply.pid) ? "" : value.constData());
    } else {
        rdm_take_set_reply(device, reply);
    }
    if (rdm_proc_state != RDM_PROC_RELAY_ORDER)
        fetch_announced_messages(device, reply, reply.command_class == RDM_SET_RESPONSE);
}

void take_response(RdmDevice *device, const RdmMessage &reply, Awaited awaited)
{
    device->flags |= RDM_RESPONDING;
    device->last_seen = engine_tick;
    // A reply that is fetched as a queued message bears the number of the fetch, not of its own request.
    if (awaited != Awaited::queued_message)
        rdm_note_number_heard(device, reply);
    if (awaited == Awaited::queued_message && reply.response_type != RDM_ACK_TIMER)
        rdm_end_ack_timer(reply.source);
    // A sub-device, such as one dimmer of a rack, has an address of its own: its replies don't concern the
    // device itself.
    if (reply.sub_device)
        return fetch_announced_messages(device, reply, false);
    if (reply.command_class == RDM_SET_RESPONSE)
        rdm_edit_answered(reply.source, reply.pid);
    if (reply.response_type == RDM_NACK)
        take_nack(device, reply, awaited);
    else if (reply.response_type == RDM_ACK_TIMER)
        take_ack_timer(device, reply, awaited);
    else
        take_ack(device, reply);
}

void read_back_addresses(const RdmDevice *device)
{
    for (uint32_t iface : device->iface_id)
        if (iface)
            rdm_get_iface_address(device, iface);
    llrp_probe_start();
}
} // namespace

int rdm_receive(uint32_t route_flags, int universe, int net_universe, const uint8_t *packet, int length)
{
    return length >= RDM_PACKET_MIN &&
           rdm_parse_response(route_flags, universe, net_universe, packet, length);
}

int rdm_parse_response(uint32_t route_flags, int universe, int net_universe, const uint8_t *packet,
                       int length)
{
    RdmMessage reply;
    if (!rdm_read_message(packet, length, &reply))
        return 0;
    if (rdm_option(RDM_OPTION_LOG) && rdm_option(RDM_OPTION_DUMP))
        RDM_LOG("RDM rx size %i data %s", length, rdm_dump_text(packet, length).constData());
    if (reply.command_class == RDM_DISCOVERY_RESPONSE) {
        end_wait_for(reply.source);
        RDM_LOG("RDM UID %04X-%08X rx %04X DISC COMMAND RESPONSE %s", RDM_UID_PARTS(reply.source), reply.pid,
                rdm_pid_name(reply.pid));
    }
    if ((reply.command_class != RDM_GET_RESPONSE && reply.command_class != RDM_SET_RESPONSE) ||
        reply.response_type > RDM_ACK_OVERFLOW || rdm_is_broadcast(reply.source))
        return 1;

    const Awaited awaited = end_wait_for(reply.source);
    if (rdm_maker(reply.source) == RDM_MAKER_SPLITTER &&
        (reply.response_type != RDM_ACK || rdm_dor_receive(route_flags, universe, net_universe, reply)))
        return 1;
    if (RdmDevice *device = rdm_find_or_add_device(route_flags, reply.source, universe, net_universe))
        take_response(device, reply, awaited);
    return 1;
}

// The new value is read back, since a device may have taken another one.
void rdm_take_set_reply(RdmDevice *device, const RdmMessage &reply)
{
    switch (reply.pid) {
    case PID_DEVICE_LABEL:
    case PID_FACTORY_DEFAULTS:
    case PID_CURVE:
    case PID_MODULATION_FREQUENCY:
        rdm_get_pid(device, reply.pid);
        return;
    case PID_DMX_START_ADDRESS: // rdm_edit_answered has asked for both already
    case PID_DMX_PERSONALITY:
        return;
    case PID_SENSOR_VALUE:
        return rdm_store_sensor_value(reply);
    case PID_IPV4_DHCP_MODE:
    case PID_IPV4_STATIC_ADDRESS:
        return;
    case PID_INTERFACE_APPLY_CONFIGURATION:
        return read_back_addresses(device);
    }
    if (rdm_is_ftc_pid(reply.pid))
        return rdm_ftc_dispatch(reply);
    if (reply.pid == PID_RELAY && rdm_maker(reply.source) == RDM_MAKER_RELAY)
        return;
    if (rdm_is_maker_pid(reply.pid) || rdm_param_has_value(rdm_find_param_desc(reply.pid)))
        rdm_get_pid(device, reply.pid);
}

void rdm_after_status_reply(RdmDevice *device)
{
    if (rdm_option(RDM_OPTION_FAST_POLL) && !device->personality_count)
        rdm_start_get_info(RDM_ALL_UNIVERSES);
    rdm_link_head(device);
}
