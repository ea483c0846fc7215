// Takes requests for the console's responders, and sends their answers back on the way that each came.

#include <utility>

#include "engine/dmxnet/artnet/artnet_rdm.h"
#include "engine/dmxnet/rdm/controller/replies.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/responder/file_transfer.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/show/settings/universes.h"

namespace
{
struct QueuedRequest {
    std::vector<uint8_t> packet;
    RdmMessage message;
    uint32_t reply_ip;
};
std::vector<QueuedRequest> rdmresp_queue;

bool is_meant_for(const RdmResponderDevice &device, const RdmMessage &request)
{
    const bool addressed = request.command_class == RDM_SET ? rdm_addresses(request.destination, device.uid)
                                                            : request.destination == device.uid;
    const bool busy = device.ftc_state != FTC_IDLE && device.ftc_flags & FTC_EXCLUSIVE;
    return addressed && device.head_personality && (!busy || rdm_is_ftc_pid(request.pid));
}

void log_request(const RdmResponderDevice &device, const QueuedRequest &request)
{
    const RdmMessage &message = request.message;
    const int length = int(request.packet.size());
    RDMRESP_LOG("RDM Resp rx size %i data %s", length,
                rdm_dump_text(request.packet.data(), length).constData());
    if (message.command_class == RDM_GET || message.command_class == RDM_SET)
        RDMRESP_LOG(message.command_class == RDM_GET
                        ? "RDM Resp UID %04X-%08X rx GET COMMAND %04X %s PDL size %i"
                        : "RDM Resp UID %04X-%08X rx SET COMMAND %04X %s PDL size %i",
                    RDM_UID_PARTS(device.uid), message.pid, rdm_pid_name(message.pid), message.size);
}

void log_answer(const uint8_t *packet, int length)
{
    RdmMessage reply;
    if (!rdm_option(RDM_OPTION_RESPONDER_LOG) || !rdm_read_message(packet, length, &reply))
        return;
    host_log_debug("RDM Resp tx size %i data %s", length, rdm_dump_text(packet, length).constData());
    const char *format = nullptr;
    if (reply.command_class == RDM_GET_RESPONSE)
        format = "RDM Resp UID %04X-%08X tx GET COMMAND RESP %04X %s%s";
    else if (reply.command_class == RDM_SET_RESPONSE)
        format = "RDM Resp UID %04X-%08X tx SET COMMAND RESP %04X %s%s";
    else if (reply.command_class == RDM_DISCOVERY_RESPONSE)
        format = "RDM Resp UID %04X-%08X tx DISC COMMAND RESP %04X %s%s";
    if (format)
        host_log_debug(format, RDM_UID_PARTS(reply.destination), reply.pid, rdm_pid_name(reply.pid),
                       rdm_data_text(reply).constData());
}

// A reply to the console's own controller can change the patch, and so the table that holds `device`.
void rdmresp_send(const RdmResponderDevice &device, const QueuedRequest &request, const RdmAnswer &answer)
{
    const RdmMessage &message = request.message;
    uint8_t packet[RDM_PACKET_MAX];
    rdm_build_request(packet, device.uid, message.source, message.transaction, message.command_class + 1,
                      answer.pid ? answer.pid : message.pid);
    packet[RDM_AT_RESPONSE_TYPE] = answer.type;
    const int length = rdm_finish_packet(packet, reinterpret_cast<const uint8_t *>(answer.data.constData()),
                                         answer.data.size());
    log_answer(packet, length);
    if (request.reply_ip && uni_setup_flags[device.universe] & UF_ARTNET_IN)
        artnet_send_rdm(request.reply_ip, univ_in_address(device.universe), packet, length);
    else
        rdm_receive(RDM_ROUTE_RESPONDER, device.universe, 0, packet, length);
}

// True when the request was this device's alone.
bool rdmresp_receive(RdmResponderDevice &device, const QueuedRequest &request)
{
    if (!is_meant_for(device, request.message))
        return false;
    log_request(device, request);
    const RdmAnswer answer = rdmresp_answer(&device, request.message);
    if (rdm_is_broadcast(request.message.destination))
        return false;
    if (!answer.silent && !rdm_is_broadcast(request.message.source))
        rdmresp_send(device, request, answer);
    return true;
}
} // namespace

void rdmresp_queue_request(const uint8_t *packet, int length, uint32_t reply_ip)
{
    constexpr int LENGTH_MAX = 260;
    RdmMessage message;
    if (length >= RDM_PACKET_MIN && length <= LENGTH_MAX && rdmresp_queue.size() < RDM_RESPONDER_QUEUE_MAX &&
        rdm_read_message(packet, length, &message))
        rdmresp_queue.push_back({{packet, packet + length}, message, reply_ip});
}

void rdmresp_poll()
{
    for (RdmResponderDevice &device : rdmresp_devices)
        rdmresp_expire_transfer(&device);
    // An answer can make the console's controller queue its next request.
    const std::vector<QueuedRequest> requests = std::exchange(rdmresp_queue, {});
    for (const QueuedRequest &request : requests)
        for (RdmResponderDevice &device : rdmresp_devices)
            if (rdmresp_receive(device, request))
                break;
    rdmresp_rebuild_if_pending();
}
