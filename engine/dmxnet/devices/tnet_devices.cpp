#include "engine/dmxnet/devices/tnet_devices.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <tuple>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/dmxnet/devices/tnet_wire.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/universes.h"

TolvNetDevice tnet_device_table[TNET_DEVICES];
bool tnet_address_anomaly;
bool tnet_running_flag_lost;
uint64_t tnet_ageing_tick;

namespace
{

constexpr double SILENT_TICKS = 333.333;

template <typename Test> TolvNetDevice *first_device(Test test)
{
    TolvNetDevice *found = std::ranges::find_if(tnet_device_table, test);
    return found == std::end(tnet_device_table) ? nullptr : found;
}

bool is_used(const TolvNetDevice &device)
{
    return device.flags & TD_USED;
}

bool is_online(const TolvNetDevice &device)
{
    return is_used(device) && device.flags & TD_ONLINE;
}

bool is_in_tolvnet_mode(const TolvNetDevice &device)
{
    return is_used(device) && device.flags & TD_TOLVNET_MODE;
}

void clear_device(TolvNetDevice &device)
{
    free_net_ports(device.ports);
    device = {};
}

bool tnet_device_compare(const TolvNetDevice &a, const TolvNetDevice &b)
{
    if (is_in_tolvnet_mode(a) != is_in_tolvnet_mode(b))
        return is_in_tolvnet_mode(a);
    if (is_in_tolvnet_mode(a))
        return a.id < b.id;
    return std::tie(a.other_mode, a.reported_id, a.ip) < std::tie(b.other_mode, b.reported_id, b.ip);
}

bool port_carries(const NetPort &port, int universe)
{
    const bool sacn = port.protocol == NET_PORT_SACN;
    const uint32_t flags = uni_setup_flags[universe];
    if (!sacn && port.protocol != NET_PORT_ARTNET)
        return false;
    if (tnet_port_is_output(port))
        return flags & (sacn ? UF_SACN_OUT : UF_ARTNET_OUT) &&
               univ_out_address(universe) + sacn == port.universe;
    const int without_net = univ_in_address(universe) % 256;
    return port.direction == NET_PORT_INPUT && flags & (sacn ? UF_SACN_IN : UF_ARTNET_IN) &&
           without_net + sacn == port.universe;
}

} // namespace

NetPort *alloc_net_ports(uint32_t count)
{
    return count && count <= UINT16_MAX ? new_array<NetPort>(count, "net port") : nullptr;
}

void free_net_ports(NetPort *ports)
{
    free(ports);
}

// ---- Changes of the table ----

TolvNetDevice *tnet_take_free_record()
{
    TolvNetDevice *device = first_device([](const TolvNetDevice &other) { return !is_used(other); });
    if (device)
        clear_device(*device);
    return device;
}

bool tnet_make_ports(TolvNetDevice *device)
{
    const int had = device->port_count, count = tnet_port_count(device->product);
    if (count && !device->ports)
        device->ports = alloc_net_ports(TNET_MOST_PORTS);
    device->port_count = uint16_t(device->ports ? count : 0);
    if (device->port_count > had)
        tnet_port_defaults(device);
    return device->port_count == count;
}

void tnet_age_devices()
{
    bool cleared = false;
    for (TolvNetDevice &device : tnet_device_table) {
        if (!is_used(device))
            continue;
        if (double(engine_tick) > double(device.last_seen) + SILENT_TICKS)
            device.flags &= ~TD_ONLINE;
        if (!(device.flags & (TD_ONLINE | TD_PENDING))) {
            clear_device(device);
            cleared = true;
        }
    }
    if (cleared)
        tnet_sort_devices();
    tnet_announce();
    if (dmxnet_program.announces_for_nodes && tnet_node_present())
        comms_announce(0);
}

void tnet_restart_ages()
{
    tnet_ageing_tick = engine_tick;
    for (TolvNetDevice &device : tnet_device_table)
        if (device.last_seen)
            device.last_seen = engine_tick;
}

void tnet_sort_devices()
{
    const bool more_than_two = std::any_of(tnet_device_table + 2, std::end(tnet_device_table), is_used);
    if (more_than_two && !std::ranges::is_sorted(tnet_device_table, tnet_device_compare))
        std::ranges::stable_sort(tnet_device_table, tnet_device_compare);
}

int tnet_remove_device(TolvNetDevice *device)
{
    if (!device || !is_used(*device))
        return 0;
    if (!is_in_tolvnet_mode(*device)) {
        net_set_status("Device not in TolvNet mode");
        return 0;
    }
    clear_device(*device);
    tnet_sort_devices();
    return 1;
}

// ---- Queries ----

TolvNetDevice *tnet_device_at_address(uint32_t ip)
{
    return first_device([ip](const TolvNetDevice &device) { return is_used(device) && device.ip == ip; });
}

TolvNetDevice *tnet_device_with_mac(const uint8_t *mac)
{
    return first_device([mac](const TolvNetDevice &device) {
        return is_used(device) && !memcmp(device.mac, mac, sizeof device.mac);
    });
}

int tnet_snapshot_count(const TolvNetDevice *device)
{
    return get_le16(device->node_block + NODE_SNAPSHOT_COUNT);
}

NetPort *tnet_port_at(int device, int port)
{
    if (device < 0 || device >= TNET_DEVICES || port < 0 || port >= tnet_device_table[device].port_count)
        return nullptr;
    return &tnet_device_table[device].ports[port];
}

bool tnet_port_is_output(const NetPort &port)
{
    return port.direction == NET_PORT_OUTPUT || port.direction == NET_PORT_OUTPUT_3;
}

bool tnet_port_is_set_up(const NetPort &port)
{
    return port.direction || port.protocol;
}

int tnet_port_universe(const NetPort *port)
{
    for (int universe = 0; universe < universes_in_use(); ++universe)
        if (port_carries(*port, universe))
            return universe;
    return TNET_NO_UNIVERSE;
}

int tnet_port_console_universe(const NetPort *port)
{
    return port ? tnet_port_universe(port) : TNET_NO_UNIVERSE;
}

TolvNetDevice *tnet_first_online()
{
    return first_device(is_online);
}

TolvNetDevice *tnet_find_online_product(int code)
{
    return first_device(
        [code](const TolvNetDevice &device) { return is_online(device) && device.product == code; });
}

int tnet_first_online_product()
{
    const TolvNetDevice *device = tnet_first_online();
    return device ? device->product : 0;
}

int tnet_online_count()
{
    return int(std::ranges::count_if(tnet_device_table, is_online));
}

bool tnet_any_pending()
{
    return first_device([](const TolvNetDevice &device) { return device.flags & TD_PENDING; });
}

bool tnet_any_mode_state2()
{
    return first_device([](const TolvNetDevice &device) {
        return is_online(device) && (device.mode_word & TM_STATE) == TM_STATE_WANTS_SYNC;
    });
}

bool tnet_duplicate_id(const TolvNetDevice *device)
{
    return first_device([device](const TolvNetDevice &other) {
        return &other != device && is_in_tolvnet_mode(other) && other.reported_id == device->reported_id;
    });
}

// Doesn't rely on the table's order, since a table of two isn't sorted.
int tnet_next_free_id()
{
    int id = 0;
    while (first_device(
        [&id](const TolvNetDevice &device) { return is_in_tolvnet_mode(device) && device.id == id; }))
        ++id;
    return id;
}

bool tnet_node_acknowledged()
{
    return first_device([](const TolvNetDevice &device) {
        return is_online(device) && device.acknowledged &&
               double(engine_tick - device.acknowledged) < SILENT_TICKS &&
               tnet_product(device.product).traits & TP_UNLOCKS;
    });
}

bool tnet_node_present()
{
    return !tnet_address_anomaly && tnet_node_acknowledged();
}

bool tnet_output_node_online()
{
    return !tnet_running_flag_lost &&
           first_device([](const TolvNetDevice &device) { return tnet_is_output_node(&device); });
}
