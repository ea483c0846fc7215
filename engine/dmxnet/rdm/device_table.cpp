#include "engine/dmxnet/rdm/device_table.h"

#include <algorithm>
#include <random>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/foundation/host/host.h"

RdmDevice *rdm_device_table;
int rdm_device_count;

namespace
{
// The hash has a secret factor, so that a sender can't choose UIDs that all land in one bucket.
struct UidHash {
    size_t operator()(uint64_t uid) const noexcept { return uid * factor >> 32; }
    uint64_t factor = uint64_t(std::random_device()()) << 32 | std::random_device()() | 1;
};

std::vector<RdmDevice> device_store;
std::unordered_map<uint64_t, int, UidHash> device_places;
bool full_table_logged;

void publish_table()
{
    rdm_device_table = device_store.data();
    rdm_device_count = int(device_store.size());
}

void note_places(int from)
{
    for (int i = from; i < rdm_device_count; ++i)
        if (rdm_device_table[i].uid)
            device_places[rdm_device_table[i].uid] = i;
}

void note_found(RdmDevice *device, uint32_t route_flags)
{
    device->route = route_flags & RDM_FOUND_MASK;
    device->flags |= route_flags & ~RDM_FOUND_MASK;
}

struct SortKey {
    uint64_t node; // universe, then address
    uint64_t uid;
    uint32_t place; // port, then order on the cable
    int index;

    bool operator<(const SortKey &other) const
    {
        return std::tie(node, place, uid) < std::tie(other.node, other.place, other.uid);
    }
};

std::vector<SortKey> sort_keys()
{
    std::vector<SortKey> keys;
    keys.reserve(device_store.size());
    for (const RdmDevice &device : device_store)
        keys.push_back({uint64_t(device.universe) << 32 | device.node_ip, device.uid,
                        uint32_t(device.node_port) << 16 | device.order, int(keys.size())});
    return keys;
}

// Records are large, so each is moved only once: along the cycles of the permutation.
void arrange_by(std::vector<SortKey> &keys)
{
    for (int start = 0; start < rdm_device_count; ++start) {
        if (keys[start].index == start)
            continue;
        const RdmDevice first = rdm_device_table[start];
        int to = start;
        for (int from; (from = std::exchange(keys[to].index, to)) != start; to = from)
            rdm_device_table[to] = rdm_device_table[from];
        rdm_device_table[to] = first;
    }
}
} // namespace

RdmDevice *rdm_find_device(uint64_t uid)
{
    const auto place = device_places.find(uid);
    return place == device_places.end() ? nullptr : &rdm_device_table[place->second];
}

int rdm_append_device(uint64_t uid)
{
    if (rdm_device_count >= RDM_DEVICES_MAX) {
        if (!std::exchange(full_table_logged, true))
            host_log_debug("RDM The table is full: devices beyond %i are left out", RDM_DEVICES_MAX);
        return -1;
    }
    device_store.reserve(RDM_DEVICES_MAX);
    device_store.emplace_back().uid = uid;
    publish_table();
    note_places(rdm_device_count - 1);
    return rdm_device_count - 1;
}

RdmDevice *rdm_find_or_add_device(uint32_t route_flags, uint64_t uid, int universe, int net_universe)
{
    RdmDevice *device = rdm_find_device(uid);
    if (device || !uid)
        return device;
    device = rdm_device_at(rdm_append_device(uid));
    if (device) {
        note_found(device, route_flags);
        device->universe = universe;
        device->net_universe = net_universe;
    }
    return device;
}

RdmDevice *rdm_add_device(uint32_t route_flags, int universe, int net_universe, uint64_t uid,
                          uint32_t node_ip, int node_port, int order, int interface_id)
{
    RdmDevice *device = rdm_find_or_add_device(0, uid, universe, net_universe);
    if (!device)
        return nullptr;
    // LLRP only sets up a device's network: one that answers on its DMX line stays there.
    if ((route_flags & RDM_ROUTE_MASK) == RDM_ROUTE_LLRP && device->flags & RDM_RESPONDING && device->route &&
        rdm_route(*device) != RDM_ROUTE_LLRP)
        return device;
    if (route_flags & ~device->flags & RDM_RESPONDING)
        RDM_LOG("RDM Discovery got UID %04X-%08X", RDM_UID_PARTS(uid));
    note_found(device, route_flags);
    device->universe = universe;
    device->net_universe = net_universe;
    device->node_ip = node_ip;
    device->node_port = uint8_t(node_port);
    device->order = uint16_t(order);
    device->interface_id = interface_id;
    return device;
}

int rdm_remove_device(int index)
{
    if (!rdm_clear_device(index))
        return 0;
    device_store.erase(device_store.begin() + index);
    publish_table();
    note_places(index);
    return 1;
}

int rdm_clear_device(int index)
{
    RdmDevice *device = rdm_device_at(index);
    if (!device)
        return 0;
    device_places.erase(device->uid);
    *device = {};
    return 1;
}

void rdm_sort_devices()
{
    std::vector<SortKey> keys = sort_keys();
    if (std::is_sorted(keys.begin(), keys.end()))
        return;
    std::sort(keys.begin(), keys.end());
    arrange_by(keys);
    note_places(0);
}

void rdm_clear_table()
{
    rdm_proc_abort();
    device_store = std::vector<RdmDevice>();
    device_places.clear();
    full_table_logged = false;
    publish_table();
    rdm_clear_details();
    RDM_LOG("RDM Cleared RDM table");
}

int rdm_count_devices_of_maker(int universe)
{
    return int(std::ranges::count_if(rdm_devices(), [universe](const RdmDevice &device) {
        return rdm_maker(device.uid) == RDM_MAKER_RELAY && rdm_on_universe(device, universe);
    }));
}

int rdm_count_responding()
{
    return int(std::ranges::count_if(rdm_devices(),
                                     [](const RdmDevice &device) { return device.flags & RDM_RESPONDING; }));
}

int rdm_max_order(int interface_id, uint32_t node_ip, int node_port)
{
    int highest = 0;
    for (const RdmDevice &device : rdm_devices())
        if (device.interface_id == interface_id && device.node_ip == node_ip && device.node_port == node_port)
            highest = std::max<int>(highest, device.order);
    return highest;
}

int rdm_cable_position(uint64_t uid)
{
    const RdmDevice *device = rdm_find_device(uid);
    return device ? device->order : 0;
}

int rdm_devices_complete()
{
    return std::ranges::all_of(rdm_devices(), [](const RdmDevice &device) {
        return rdm_is_splitter(device) || (device.manufacturer_label[0] && device.model_description[0] &&
                                           device.personality_description[0] && device.footprint);
    });
}
