#include "engine/dmxnet/rdm/controller/direct_ports.h"

#include <algorithm>

#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/direct_discovery.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/show/settings/setup.h"

std::vector<RdmPortHandler> rdm_port_handlers;

namespace
{
void send_discovery_command(const RdmDirectPort &port, uint64_t uid, int pid, const uint8_t *data, int size)
{
    uint8_t packet[RDM_PACKET_MAX];
    rdm_build_request(packet, rdm_controller_uid, uid, rdm_new_transaction(), RDM_DISCOVERY, pid);
    rdm_direct_port_send(port.interface_id, port.universe, packet, rdm_finish_packet(packet, data, size),
                         true);
}
} // namespace

void rdm_register_port_handler(int interface_id, RdmPortSender handler, int first_port, int last_port)
{
    const auto known = std::ranges::find(rdm_port_handlers, interface_id, &RdmPortHandler::interface_id);
    RdmPortHandler &entry = known != rdm_port_handlers.end() ? *known : rdm_port_handlers.emplace_back();
    entry = {interface_id, std::move(handler), first_port, last_port};
}

void rdm_clear_port_handlers()
{
    rdm_port_handlers.clear();
}

std::vector<RdmDirectPort> rdm_direct_ports()
{
    std::vector<RdmDirectPort> ports;
    for (const RdmPortHandler &entry : rdm_port_handlers)
        for (int port = entry.first_port; port <= std::min<int>(entry.last_port, setup_universe_count);
             ++port)
            if (entry.handler(port, nullptr, 0, 0))
                ports.push_back({entry.interface_id, port});
    return ports;
}

int rdm_direct_port_send(int interface_id, int universe, const uint8_t *packet, int length, bool discovery)
{
    if (!interface_id || (!discovery && rdm_direct_discovery_running({interface_id, universe})))
        return 0;
    for (const RdmPortHandler &entry : rdm_port_handlers)
        if (entry.interface_id == interface_id && universe >= entry.first_port && universe <= entry.last_port)
            return entry.handler(universe, packet, length, 1);
    return 0;
}

void rdm_direct_mute(int interface_id, int universe, uint64_t uid, bool unmute)
{
    RDM_LOG("RDM Direct port %i %s UID %04X-%08X", universe + 1, unmute ? "unmute" : "mute",
            RDM_UID_PARTS(uid));
    send_discovery_command({interface_id, universe}, uid, unmute ? PID_DISC_UN_MUTE : PID_DISC_MUTE, nullptr,
                           0);
}

void rdm_direct_disc_branch(int interface_id, int universe, uint64_t lower, uint64_t upper)
{
    RDM_LOG("RDM Direct port %i discover lower %04X-%08X upper %04X-%08X", universe + 1, RDM_UID_PARTS(lower),
            RDM_UID_PARTS(upper));
    uint8_t bounds[2 * RDM_UID_SIZE];
    rdm_uid_to_bytes(lower, bounds);
    rdm_uid_to_bytes(upper, bounds + RDM_UID_SIZE);
    send_discovery_command({interface_id, universe}, RDM_BROADCAST, PID_DISC_UNIQUE_BRANCH, bounds,
                           sizeof bounds);
}
