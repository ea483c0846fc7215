// The harmless least of RDM and network-settings calls that aren't built yet.

#include <vector>

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/rdm/responder.h"
#include "engine/dmxnet/universes.h"

// Found devices are only kept, so that a show doesn't lose them.

static std::vector<RdmDevice> rdm_devices;
// Points at the storage of rdm_devices, and is null until the first device is added. Read no
// further than rdm_device_count.
RdmDevice *rdm_device_table;
int rdm_device_count;

// Goes through the list in order. A uid of 0 matches nothing, and the pointer is good only until a
// later add or clear.
RdmDevice *rdm_find_device(uint64_t uid)
{
    for (RdmDevice &device : rdm_devices)
        if (uid && device.uid == uid)
            return &device;
    return nullptr;
}

// Keeps one entry per uid: a known device is overwritten in place, a new one goes to the end, and
// a uid of 0 gives null without touching the list.
RdmDevice *rdm_add_device(uint32_t route_flags, int universe, int net_universe, uint64_t uid,
                          uint32_t node_ip, int node_port, int order, int interface_id)
{
    if (!uid)
        return nullptr;
    RdmDevice *device = rdm_find_device(uid);
    if (!device)
        device = &rdm_devices.emplace_back();
    // Growing the vector can move its storage, so the table pointer and the count are set again
    // after each add.
    rdm_device_table = rdm_devices.data();
    rdm_device_count = int(rdm_devices.size());
    device->uid = uid;
    device->flags = route_flags;
    device->universe = universe;
    device->net_universe = net_universe;
    device->node_ip = node_ip;
    device->node_port = uint8_t(node_port);
    device->order = uint16_t(order);
    device->interface_id = interface_id;
    return device;
}

// The table pointer keeps its address, so readers must go by the count.
void rdm_clear_table()
{
    rdm_devices.clear();
    rdm_device_count = 0;
}

void rdm_reset_head_links() {}

int rdm_set_personality(RdmDevice *, int, int)
{
    return 0;
}

int rdm_set_dmx_address(RdmDevice *, int)
{
    return 0;
}

static std::vector<RdmResponderDevice> rdmresp_devices;

void rdmresp_clear()
{
    rdmresp_devices.clear();
}

int rdmresp_device_count()
{
    return int(rdmresp_devices.size());
}

// An index outside the list gives null. The pointer lasts only until the list next grows or is
// cleared.
RdmResponderDevice *rdmresp_device_at(int index)
{
    return index >= 0 && index < rdmresp_device_count() ? &rdmresp_devices[size_t(index)] : nullptr;
}

RdmResponderDevice *rdmresp_add_device(uint64_t uid, int universe)
{
    // Both uid and universe must match, so one uid can have an entry on each of two universes.
    for (RdmResponderDevice &device : rdmresp_devices)
        if (device.uid == uid && device.universe == universe)
            return &device;
    if (!uid)
        return nullptr;
    RdmResponderDevice &device = rdmresp_devices.emplace_back();
    device.uid = uid;
    device.universe = uint16_t(universe);
    return &device;
}

void rdm_sort_devices() {}

int rdm_receive(uint32_t, int, int, const uint8_t *, int)
{
    return 0;
}

int rdm_cable_position(uint64_t)
{
    return 0;
}

int rdm_proc_state_get()
{
    return 0;
}

int rdm_start_get_info(int)
{
    return 0;
}

int rdmresp_has_devices()
{
    return !rdmresp_devices.empty();
}

int rdmresp_list_uids(int, uint64_t *)
{
    return 0;
}

void rdmresp_queue_request(const uint8_t *, int, uint32_t) {}

int rdm_get_address_mode()
{
    return 0;
}

int rdm_readdress_to_head()
{
    return 0;
}

int rdm_propose_repatch()
{
    return 0;
}
