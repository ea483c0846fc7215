/*
 * Readies the splitters by broadcast before a discovery, and holds what the device order
 * procedures share. rdm_request_device_order only sets the first step; rdm_prepare_discovery must
 * then be called again and again, and does one step per call. The shared part marks one device per
 * universe, hands these out one by one and keeps the line being worked on in the dor_ globals.
 * Waits are counted in rdm_proc_wait, which the steps have in common.
 */
#include "engine/dmxnet/rdm/procedures/device_order.h"

#include <cstdio>
#include <vector>

#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/rdm/controller/direct_ports.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/foundation/time/engine_tick.h"

uint32_t dor_node_ip;
uint8_t dor_node_port;
int dor_interface;
int dor_retries;

namespace
{
// The numbers don't give the order: the steps run from PREPARE_SEND (6) over PREPARE_AWAIT (2) to
// PREPARE_DISCOVER (1).
enum PrepareStep { PREPARE_DISCOVER = 1, PREPARE_AWAIT = 2, PREPARE_SEND = 6 };

void broadcast_to_splitters(int pid, const std::vector<uint8_t> &data = {})
{
    // Not a device of the table: it only carries the route for rdm_transmit. The packet is built
    // once, so every port gets the same transaction number.
    RdmDevice route = {};
    route.uid = rdm_maker_broadcast(RDM_MAKER_SPLITTER);
    route.route = RDM_ROUTE_ARTNET;
    uint8_t packet[RDM_PACKET_MAX];
    rdm_build_request(packet, rdm_controller_uid, route.uid, rdm_new_transaction(), RDM_SET, pid);
    const int length = rdm_finish_packet(packet, data.data(), int(data.size()));

    for (int node = 0; node < ARTNET_NODES; ++node) {
        const ArtNode *entry = artnet_node_entry(node);
        if (!entry || !(entry->status1 & ARTNODE_STATUS1_RDM))
            continue;
        route.node_ip = artnet_get_node(node, nullptr, nullptr);
        for (int port = 0; port < artnet_node_port_count(node); ++port) {
            route.net_universe = artnet_node_port_address(node, port);
            RDM_LOG("RDM UID %04X-%08X tx SET COMMAND %04X %s %i", RDM_UID_PARTS(route.uid), pid,
                    rdm_pid_name(pid), data.empty() ? 0 : data[0]);
            rdm_transmit(&route, packet, length);
        }
    }
    for (const RdmDirectPort &port : rdm_direct_ports())
        rdm_direct_port_send(port.interface_id, port.universe, packet, length, false);
}
} // namespace

void rdm_nano_prepare()
{
    broadcast_to_splitters(PID_NANO_PREPARE);
}

void rdm_nano_expose(int variant)
{
    broadcast_to_splitters(PID_NANO_EXPOSE, {0x00, 0x24, uint8_t(variant ? 0x00 : 0x80), 0x00, 0x00, 0x03});
}

void rdm_nano_isolate(int isolate)
{
    broadcast_to_splitters(isolate ? PID_NANO_ISOLATE : PID_NANO_CONNECT);
}

void rdm_start_prepare_discovery()
{
    rdm_proc_start(RDM_PROC_PREPARE_DISCOVERY, PREPARE_SEND);
}

const char *rdm_request_device_order(int universe)
{
    // `universe` only changes the text, where 0 reads as "Uni 1". The splitters are readied on all
    // ports in either case.
    if (!rdm_option(RDM_OPTION_DEVICE_ORDER))
        return nullptr;
    rdm_start_prepare_discovery();
    if (universe == RDM_ALL_UNIVERSES)
        return "Requested nodes to perform RDM Device Order discovery";
    // Static storage keeps the text valid after the return, until the next call on the same thread
    // overwrites it.
    thread_local char text[80];
    snprintf(text, sizeof text, "Requested nodes to perform RDM Device Order discovery Uni %i", universe + 1);
    return text;
}

void rdm_prepare_discovery()
{
    if (rdm_proc_step == PREPARE_SEND) {
        rdm_nano_prepare();
        rdm_proc_step = PREPARE_AWAIT;
    } else if (rdm_proc_step == PREPARE_DISCOVER) {
        rdm_begin_discovery();
    } else if (rdm_dor_waited()) {
        // Discovery begins on the next call, not on this one.
        rdm_proc_step = PREPARE_DISCOVER;
    }
}

int rdm_chauvet_devices_found()
{
    return 0;
}

int rdm_request_relay_order()
{
    return rdm_count_devices_of_maker(RDM_ALL_UNIVERSES) ? rdm_chauvet_devices_found() : 0;
}

void rdm_dor_mark_first_devices(uint16_t maker, int universe)
{
    // Only the last marked universe is remembered, so the table must keep the devices of a
    // universe together. Universes 0, 0, 1 mark the first and third device, but 0, 1, 0 would mark
    // all three.
    int marked_universe = -1;
    for (RdmDevice &device : rdm_devices()) {
        device.transfer_flags &= ~(RDM_ORDER_FIRST | RDM_ORDER_DONE);
        if (rdm_maker(device.uid) == maker && device.universe != marked_universe &&
            rdm_on_universe(device, universe)) {
            device.transfer_flags |= RDM_ORDER_FIRST;
            marked_universe = device.universe;
        }
    }
    RDM_LOG("RDM Starting Device Order");
}

RdmDevice *rdm_dor_next_first_device()
{
    rdm_proc_wait = 0;
    for (RdmDevice &device : rdm_devices()) {
        if (device.transfer_flags & RDM_ORDER_FIRST) {
            // Clearing the mark is what moves the next call on to the next device.
            device.transfer_flags &= ~RDM_ORDER_FIRST;
            return &device;
        }
    }
    return nullptr;
}

void rdm_dor_take_line(const RdmDevice &device)
{
    dor_node_ip = device.node_ip;
    dor_node_port = device.node_port;
    dor_interface = device.interface_id;
    // DOR_LINE_PARTS reads the globals, so they must be set before this.
    RDM_LOG("RDM Starting Dev Order on IP %i.%i.%i.%i port %i", DOR_LINE_PARTS);
}

void rdm_dor_forget_line()
{
    dor_node_ip = dor_node_port = dor_interface = 0;
}

bool rdm_dor_waited()
{
    // Counts calls, not time: from 0, 33 calls give false and the 34th gives true and starts over.
    // rdm_dor_next_first_device also resets the count.
    constexpr int PASSES = 34;
    if (++rdm_proc_wait < PASSES)
        return false;
    rdm_proc_wait = 0;
    return true;
}

void rdm_dor_finish()
{
    rdm_sort_devices();
    RDM_LOG("RDM Done Device Order");
    rdm_last_poll_tick = engine_tick;
    rdm_begin_get_info();
}
