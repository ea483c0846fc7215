// The TolvNet devices that the console knows: heard on the network, or set up before they were there.
#pragma once

#include <cstdint>

#include "engine/dmxnet/devices/net_port.h"

constexpr int TNET_DEVICES = 128;
constexpr int TNET_MOST_PORTS = 10;

enum TolvNetDeviceFlag : uint32_t {
    TD_USED = 0x1,
    TD_TOLVNET_MODE = 0x2,
    TD_PENDING = 0x4, // set up at the console
    TD_ONLINE = 0x8,
    TD_DEVICE_OWNED = 0x10, // keeps its own set-up
};

struct TolvNetDevice {
    uint16_t id;
    uint16_t port_count;
    NetPort *ports; // see alloc_net_ports
    uint32_t flags; // TolvNetDeviceFlag
    uint16_t port_mode;
    uint32_t ip;
    uint32_t mask;
    uint8_t mac[6];
    uint32_t mode_word;
    uint16_t product;
    char name[50];
};
extern TolvNetDevice tnet_device_table[TNET_DEVICES];

void tnet_port_defaults(TolvNetDevice *device); // the class of each port, by the product
