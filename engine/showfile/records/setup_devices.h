// The network devices in the console's set-up.
#pragma once

#include <algorithm>
#include <cstring>

#include "engine/dmxnet/devices/tnet_devices.h"
#include "engine/showfile/records/chosen_fields.h"
#include "engine/showfile/records/setup_record.h"

constexpr uint16_t TNET_STORED_PRODUCT = 0x334A; // other nodes report their product themselves

inline bool tnet_is_stored(const TolvNetDevice &device)
{
    constexpr uint32_t set_up_here = TD_USED | TD_PENDING;
    return (device.flags & set_up_here) == set_up_here;
}

template <typename Fields> void device_fields(Fields &fields, TolvNetDevice &device)
{
    fields.hex(device.id);
    fields.text(device.name);
    fields.words(device.port_count, device.flags, device.port_mode, device.product);
    fields.line_end();
    fields.words(device.ip, device.mask);
    for (uint8_t &byte : device.mac)
        fields.shortest_hex(byte);
    fields.line_end();
}

template <typename Fields> void device_port_fields(Fields &fields, NetPort &port)
{
    fields.hex(port.number, 4);
    fields.text(port.name);
    fields.hex(port.direction, 8);
    fields.hex(port.protocol, 4);
    fields.words(port.param_e, port.universe, port.param_a, port.param_b, port.param_c, port.param_d);
    fields.line_end();
}

inline void device_table_fields(ChosenWriter &fields)
{
    const auto count =
        uint16_t(std::count_if(tnet_device_table, std::end(tnet_device_table), tnet_is_stored));
    fields.hex(count);
    fields.line_end();
    for (TolvNetDevice &device : tnet_device_table) {
        if (!tnet_is_stored(device))
            continue;
        device_fields(fields, device);
        NetPort none = {};
        for (int i = 0; i < device.port_count; ++i)
            device_port_fields(fields, device.ports ? device.ports[i] : none);
    }
    for (const TolvNetDevice &device : tnet_device_table)
        if (tnet_is_stored(device))
            fields.hex(device.mode_word);
}

inline void read_device(ChosenReader &fields, TolvNetDevice &device)
{
    device_fields(fields, device);
    device.flags &= ~uint32_t(TD_ONLINE);
    NetPort ports[TNET_MOST_PORTS] = {}, dropped;
    for (int i = 0; i < device.port_count && fields.more(); ++i)
        device_port_fields(fields, i < TNET_MOST_PORTS ? ports[i] : dropped);

    if (device.product != TNET_STORED_PRODUCT || !(device.flags & TD_PENDING)) {
        device = {};
        return;
    }
    device.port_count = std::min<uint16_t>(device.port_count, TNET_MOST_PORTS);
    device.ports = alloc_net_ports(TNET_MOST_PORTS);
    if (device.ports)
        std::copy_n(ports, device.port_count, device.ports);
    else
        device.port_count = 0;
    tnet_port_defaults(&device);
}

inline void device_table_fields(ChosenReader &fields)
{
    fields.in(SETUP_DEVICES);
    const bool wanted = fields.taking();
    if (wanted) {
        for (TolvNetDevice &device : tnet_device_table) {
            free_net_ports(device.ports);
            device = {};
        }
    }
    fields.in(EVERY_GROUP);
    uint16_t count = 0;
    fields.hex(count);
    for (int i = 0; i < count && fields.more(); ++i) {
        TolvNetDevice device = {};
        read_device(fields, device);
        if (wanted && i < TNET_DEVICES)
            tnet_device_table[i] = device;
        else
            free_net_ports(device.ports);
    }
    for (int i = 0; i < count && fields.more(); ++i) {
        uint32_t mode_word = 0;
        fields.hex(mode_word);
        if (wanted && i < TNET_DEVICES && tnet_device_table[i].flags)
            tnet_device_table[i].mode_word = mode_word;
    }
}
