// Sends a device's settings and ports, and edits them as a whole.
#include "engine/dmxnet/devices/tnet_config.h"

#include <algorithm>

#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_firmware.h"
#include "engine/dmxnet/devices/tnet_internal.h"
#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/foundation/host/host.h"

TolvNetDevice tnet_edit_copy;

namespace
{

NetPort edited_ports[TNET_MOST_PORTS];

// True for a record whose device hasn't come, while another device with the same id is there and has a set-up
// of its own. That device would take over this record's ports, and put out other universes until its own are
// sent again.
bool would_tell_another(const TolvNetDevice &device)
{
    return !device.ip && std::ranges::any_of(tnet_device_table, [&device](const TolvNetDevice &other) {
        return &other != &device && other.id == device.id && other.flags & TD_ONLINE &&
               other.flags & TD_TOLVNET_MODE &&
               (other.flags & TD_PENDING || tnet_device_is_store_or_node(&other));
    });
}

bool may_configure(const TolvNetDevice *device)
{
    return device->flags & TD_TOLVNET_MODE && !tnet_firmware_busy() && !would_tell_another(*device);
}

void send_port_record(const TolvNetDevice *device, const NetPort &port, uint32_t destination)
{
    uint8_t record[TNET_PORT_RECORD_SIZE];
    tnet_write_port(record, port);
    tnet_send(record, sizeof record, OPCODE_SET_PORT_INFO, device->id, destination);
}

void send_device_settings(const TolvNetDevice *device, uint32_t destination)
{
    uint8_t settings[8 + TNET_NAME_FIELD + 4] = {};
    put_le32(settings, device->ip);
    put_le32(settings + 4, device->mask);
    tnet_write_text(settings + 8, TNET_NAME_FIELD, device->name);
    put_le32(settings + 8 + TNET_NAME_FIELD, device->mode_word);
    tnet_send(settings, sizeof settings, OPCODE_SET_DEVICE_INFO, device->id, destination);
}

void send_config(const TolvNetDevice *device, uint32_t address)
{
    const uint32_t destination = tnet_has_node_block(device) || tnet_duplicate_id(device) ? address : 0;
    if (device->ip) // else a device with this id would take the address 0.0.0.0
        send_device_settings(device, destination);
    for (int k = 0; k < device->port_count; ++k) {
        const NetPort &port = device->ports[k];
        if (!tnet_port_is_set_up(port))
            continue;
        send_port_record(device, port, destination);
        host_log_debug("TX %s port %i: Type %i Uni %i Status %i", device->name, k + 1, port.protocol,
                       port.universe, port.direction);
    }
}

} // namespace

int tnet_send_device_config(TolvNetDevice *device)
{
    if (tnet_device_is_store_or_node(device))
        device->echo_awaited = !(device->mode_word & TM_NO_ECHO_CHECK);
    tnet_restart_ages();
    send_config(device, device->ip);
    return 1;
}

void tnet_repeat_config(const TolvNetDevice *device, uint32_t address)
{
    if (may_configure(device))
        send_config(device, address);
}

int tnet_send_port_config(TolvNetDevice *device, int k)
{
    if (!may_configure(device) || k < 0 || k >= device->port_count)
        return 0;
    if (tnet_device_is_store_or_node(device))
        device->echo_awaited = true;
    tnet_restart_ages();
    const NetPort &port = device->ports[k];
    send_port_record(device, port, tnet_duplicate_id(device) ? device->ip : 0);
    host_log_debug("TX port %i, proto %i, uni %i, status %i", k + 1, port.protocol, port.universe,
                   port.direction);
    return 1;
}

int tnet_resend_config(TolvNetDevice *device)
{
    return may_configure(device) ? tnet_send_device_config(device) : 0;
}

bool tnet_set_mode_bits(bool on)
{
    const uint32_t bits = on ? uint32_t(TM_CONSOLE_ON) : 0;
    for (TolvNetDevice &device : tnet_device_table) {
        if (!(device.flags & TD_ONLINE) || (device.mode_word & TM_CONSOLE_BITS) == bits)
            continue;
        device.mode_word = (device.mode_word & ~TM_CONSOLE_BITS) | bits;
        if (!(device.flags & TD_DEVICE_OWNED))
            device.flags |= TD_PENDING;
        tnet_resend_config(&device);
    }
    return tnet_first_online();
}

int tnet_begin_edit(const TolvNetDevice *device)
{
    if (!device)
        return 0;
    tnet_edit_copy = *device;
    tnet_edit_copy.ports = edited_ports;
    tnet_edit_copy.port_count = std::min<uint16_t>(device->port_count, TNET_MOST_PORTS);
    std::copy_n(device->ports, tnet_edit_copy.port_count, edited_ports);
    return 1;
}

int tnet_apply_edit(TolvNetDevice *device)
{
    if (!device || !device->ip || !tnet_edit_copy.ip)
        return 0;
    const TolvNetDevice before = *device;
    *device = tnet_edit_copy;
    device->ports = before.ports;
    device->port_count = before.port_count;
    if (device->ports)
        std::copy_n(edited_ports, tnet_edit_copy.port_count, device->ports);

    // The device still has its old address: its settings are sent there, and then the new address.
    const uint32_t ip = device->ip, mask = device->mask;
    if (tnet_has_node_block(device) || tnet_duplicate_id(device)) {
        device->ip = before.ip;
        device->mask = before.mask;
    }
    tnet_resend_config(device);
    if (tnet_device_is_store_or_node(device))
        tnet_send_lorvex_info(device);
    device->ip = ip;
    device->mask = mask;
    if (ip != before.ip || mask != before.mask)
        tnet_set_device_address(device, before.ip);
    tnet_edit_copy.ip = 0;
    return 1;
}
