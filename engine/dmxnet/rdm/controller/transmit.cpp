#include "engine/dmxnet/rdm/controller/transmit.h"

#include <QByteArray>
#include <QList>

#include "engine/dmxnet/artnet/artnet_rdm.h"
#include "engine/dmxnet/rdm/controller/direct_ports.h"
#include "engine/dmxnet/rdm/controller/numbering.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/net/llrp.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/show/settings/universes.h"

uint64_t rdm_controller_uid;

namespace
{
constexpr int REPLY_TICKS = 3;
constexpr int LLRP_REPLY_TICKS = 66;

void log_transmitted(const RdmMessage &request, const uint8_t *packet, int length)
{
    if (!rdm_option(RDM_OPTION_LOG))
        return;
    const char *format = nullptr;
    if (request.command_class == RDM_GET)
        format = "RDM UID %04X-%08X tx GET COMMAND %04X %s%s";
    else if (request.command_class == RDM_SET)
        format = "RDM UID %04X-%08X tx SET COMMAND %04X %s%s";
    else if (request.command_class == RDM_DISCOVERY)
        format = "RDM UID %04X-%08X tx DISC COMMAND %04X %s%s";
    if (format)
        RDM_LOG(format, RDM_UID_PARTS(request.destination), request.pid, rdm_pid_name(request.pid),
                rdm_data_text(request).constData());
    if (rdm_option(RDM_OPTION_DUMP))
        RDM_LOG("RDM tx size %i data %s", length, rdm_dump_text(packet, length).constData());
}

// The broadcast address of the console's network when the node is in it, else of Art-Net's usual /8.
uint32_t node_broadcast_address(uint32_t node_ip)
{
    constexpr uint32_t FIRST_OCTET = 0x000000FF;
    const bool own_network = net_console_mask && !((node_ip ^ net_console_ip) & net_console_mask);
    return node_ip | ~(own_network ? net_console_mask : FIRST_OCTET);
}

int send_to_node(const RdmDevice &route, const uint8_t *packet, int length)
{
    const bool broadcast = rdm_is_broadcast(rdm_uid_from_bytes(packet + RDM_AT_DESTINATION));
    return artnet_send_rdm(broadcast ? node_broadcast_address(route.node_ip) : route.node_ip,
                           route.net_universe, packet, length);
}
} // namespace

int rdm_transmit(const RdmDevice *route, const uint8_t *packet, int length)
{
    if (!route || !packet || length < RDM_PACKET_MIN)
        return 0;
    if (RdmMessage request; rdm_read_message(packet, length, &request)) {
        log_transmitted(request, packet, length);
        rdm_note_number_sent(route->uid, request);
    }
    int result = 0;
    int wait = REPLY_TICKS;
    switch (rdm_route(*route)) {
    case RDM_ROUTE_DIRECT:
        rdm_direct_port_send(route->interface_id, route->universe, packet, length, false);
        break;
    case RDM_ROUTE_ARTNET:
        if (!route->node_ip)
            return 0;
        result = send_to_node(*route, packet, length);
        break;
    case RDM_ROUTE_RDMNET:
        result = rdmnet_send_rdm(packet, length, route->gateway, route->endpoint);
        if (!result)
            return 0;
        break;
    case RDM_ROUTE_LLRP:
        llrp_send_rdm(packet, length, route->uid);
        wait = LLRP_REPLY_TICKS;
        break;
    case RDM_ROUTE_RESPONDER:
        rdmresp_queue_request(packet, length, 0);
        break;
    default:
        return 0;
    }
    rdm_await_reply(rdm_is_broadcast(route->uid) ? 0 : route->uid, wait);
    return result;
}

int rdm_send(const RdmDevice *device, uint8_t transaction, int command_class, int pid, const uint8_t *data,
             int size, uint64_t destination)
{
    if (!device || size < 0 || size > RDM_DATA_MAX)
        return 0;
    RdmDevice route = *device;
    if (destination)
        route.uid = destination;
    uint8_t packet[RDM_PACKET_MAX];
    rdm_build_request(packet, rdm_controller_uid, route.uid, transaction, command_class, pid);
    if (rdm_route(route) == RDM_ROUTE_ARTNET && route.node_port)
        packet[RDM_AT_PORT_ID] = route.node_port;
    rdm_transmit(&route, packet, rdm_finish_packet(packet, data, size));
    return 1;
}

int rdm_send_text_command(const char *text)
{
    const QByteArray line = QByteArray(text).simplified();
    const QList<QByteArray> fields = line.split(line.contains(',') ? ',' : ' ');
    const auto number = [&fields](int field, int otherwise) -> int {
        const QByteArray digits = fields.value(field).trimmed();
        return digits.isEmpty() ? otherwise : digits.toUShort(nullptr, 16);
    };
    const int command_class = number(0, RDM_GET);
    const int pid = number(1, PID_DEVICE_INFO);
    if (!rdm_device_count || !command_class || !pid)
        return 0;
    const QByteArray data = QByteArray::fromHex(fields.mid(2).join()); // fromHex skips dashes and blanks
    return rdm_send(rdm_device_table, rdm_new_transaction(), command_class, pid,
                    reinterpret_cast<const uint8_t *>(data.constData()), data.size());
}
