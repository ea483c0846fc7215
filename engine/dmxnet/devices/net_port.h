#pragma once
// One port of a TolvNet device, as the console keeps it.

#include <cstdint>

enum NetPortDirection : uint8_t {
    NET_PORT_OUTPUT = 1,
    NET_PORT_INPUT = 2,
    NET_PORT_OUTPUT_3 = 8,
};

enum NetPortProtocol : uint8_t {
    NET_PORT_ARTNET = 2,
    NET_PORT_SACN = 3,
};

struct NetPort {
    uint8_t number; // from 0
    uint8_t direction;
    uint16_t param_e;
    uint8_t protocol;
    uint8_t flags;     // bit 0 comes from the device
    uint16_t universe; // Art-Net port address or sACN universe
    uint8_t device_byte;
    uint16_t param_a;
    uint16_t param_b;
    uint16_t param_c;
    uint16_t param_d;
    uint32_t live1; // as last reported
    uint32_t live2;
    char name[16];
    uint32_t port_class; // port_class or other_class of the TolvNetProduct
};

NetPort *alloc_net_ports(uint32_t count); // null for none
void free_net_ports(NetPort *ports);
