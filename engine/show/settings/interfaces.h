#pragma once
// The console's six network interfaces and which traffic each carries. Addresses are in network byte order.

#include <cstdint>
#include <vector>

constexpr int NET_IFACE_COUNT = 6;
constexpr int NET_IFACE_PRIMARY = 0; // 0 to 3 are ports of the built-in switch
constexpr int NET_IFACE_CONTROL = 4;
constexpr int NET_IFACE_WIRELESS = 5;

enum NetIfaceFlags : uint32_t {
    NIF_ALL_DMX = 0x1,     // carries every DMX protocol
    NIF_CONTROL = 0x2,     // the control net
    NIF_USED_DMX = 0x4,    // carries the DMX protocols that its universes use
    NIF_SWITCH_PORT = 0x8, // a port of the managed switch
    NIF_HAS_DMX = 0x100,
    NIF_NET_MODE_2 = 0x400, // the two choices of "Control net mode" beside normal and disabled
    NIF_NET_MODE_4 = 0x800,
    // Bits 12 to 17 carry the service kinds 5, 4, 7, 8, 9 and 10.
};

enum NetIfaceUsage : uint32_t {
    NIU_ENABLED = 0x1,
    NIU_ARTNET = 0x10,
    NIU_SACN = 0x20,
    NIU_PATHPORT = 0x40,
    NIU_SHOWNET = 0x80,
};

// Kinds of traffic for net_iface_list.
enum NetTraffic {
    NET_ARTNET = 0,
    NET_SACN = 1,
    NET_PATHPORT = 2,
    NET_SHOWNET = 3,
    NET_SYNC_AND_REMOTE = 4,
    NET_TOLVNET = 5,
};

struct NetIface {
    uint32_t flags; // NetIfaceFlags
    uint32_t usage; // NetIfaceUsage
    uint32_t switch_port;
    uint32_t stored_word; // kept with the set-up
    uint32_t address;     // 0 = unset
    uint32_t mask;
    uint32_t gateway;
    uint16_t port; // the network port it serves, from 1; 0 = none
    uint16_t link;
    uint32_t stored_words[4];
    char name[16];
};

extern NetIface net_iface_table[NET_IFACE_COUNT];

struct NetAddress {
    int index; // in net_iface_table
    uint32_t address;
    uint32_t mask;
};

// The usable interfaces that carry a kind of traffic.
std::vector<NetAddress> net_iface_list(int kind);
// Whether `ip` is 127.0.0.1 or an address of an interface that carries this kind of traffic.
bool net_is_own_address(uint32_t ip, int kind);
bool net_is_iface_address(uint32_t ip);

// The interface that serves a network port; 0, the primary one, when none does.
int net_iface_for_port(int port);
uint32_t net_iface_broadcast_for_port(int port);
// Notes on each interface which protocols its universes use.
void net_iface_usage_update();

// Sets the primary interface, with the usual mask for 2.x, 10.x and 192.x.
int net_set_primary(uint32_t ip, uint32_t mask, uint32_t gateway);

// The operating system's addresses in the network of `ip`; 0 unless one of them is exactly this.
int net_os_address_count(uint32_t ip, uint32_t mask);
