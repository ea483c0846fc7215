#include "engine/show/settings/interfaces.h"

#include <algorithm>
#include <cstdio>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include "engine/dmxnet/devices/net_settings.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"

// A PC has one interface that carries everything.
NetIface net_iface_table[NET_IFACE_COUNT] = {
    {0x3FF100 | NIF_ALL_DMX, NIU_ENABLED, 0, 0, 0, 0, 0, 0, 0, {}, {}},
};

namespace
{
constexpr int DMX_KINDS = 4;

struct DmxKind {
    uint32_t usage;
    uint16_t control_option; // the option that puts it on the control net
    uint32_t universe_flags;
};
constexpr DmxKind dmx_kinds[DMX_KINDS] = {
    {NIU_ARTNET, NET_HOST_ARTNET_ON_CONTROL, UF_ARTNET_IN | UF_ARTNET_OUT},
    {NIU_SACN, NET_HOST_SACN_ON_CONTROL, UF_SACN_IN | UF_SACN_OUT},
    {NIU_PATHPORT, 0, UF_PATHPORT_IN | UF_PATHPORT_OUT},
    {NIU_SHOWNET, 0, UF_SHOWNET_IN | UF_SHOWNET_OUT},
};

// Service kinds 4 to 10 and the flag that carries each; kind 6 is never carried.
constexpr uint32_t service_flags[] = {1 << 13, 1 << 12, 0, 1 << 14, 1 << 15, 1 << 16, 1 << 17};

bool usable(const NetIface &iface)
{
    return iface.usage & NIU_ENABLED && iface.address && iface.mask && iface.flags & NIF_HAS_DMX;
}

bool carries_dmx(int index, const DmxKind &kind)
{
    const NetIface &iface = net_iface_table[index];
    bool used = iface.usage & kind.usage;
    if (iface.flags & NIF_ALL_DMX)
        return true;
    if (iface.flags & NIF_SWITCH_PORT)
        return used && (index == NET_IFACE_PRIMARY || iface.link);
    if (iface.flags & NIF_CONTROL)
        return used || option_net_host & kind.control_option;
    return iface.flags & NIF_USED_DMX && used;
}

bool carries(int index, int kind)
{
    if (!usable(net_iface_table[index]) || kind < 0)
        return false;
    if (kind < DMX_KINDS)
        return carries_dmx(index, dmx_kinds[kind]);
    kind -= DMX_KINDS;
    return kind < int(std::size(service_flags)) && net_iface_table[index].flags & service_flags[kind];
}
} // namespace

std::vector<NetAddress> net_iface_list(int kind)
{
    std::vector<NetAddress> list;
    for (int i = 0; i < NET_IFACE_COUNT; ++i)
        if (carries(i, kind))
            list.push_back({i, net_iface_table[i].address, net_iface_table[i].mask});
    return list;
}

bool net_is_own_address(uint32_t ip, int kind)
{
    if (ip == htonl(INADDR_LOOPBACK))
        return true;
    for (int i = 0; i < NET_IFACE_COUNT; ++i)
        if (net_iface_table[i].address == ip && carries(i, kind))
            return true;
    return false;
}

bool net_is_iface_address(uint32_t ip)
{
    return std::any_of(std::begin(net_iface_table), std::end(net_iface_table),
                       [ip](const NetIface &iface) { return iface.address == ip && usable(iface); });
}

int net_iface_for_port(int port)
{
    for (int i = 0; i < NET_IFACE_COUNT; ++i)
        if (usable(net_iface_table[i]) && net_iface_table[i].port == port)
            return i;
    return NET_IFACE_PRIMARY;
}

uint32_t net_iface_broadcast_for_port(int port)
{
    const NetIface &iface = net_iface_table[net_iface_for_port(port)];
    return iface.address | ~iface.mask;
}

void net_iface_usage_update()
{
    for (NetIface &iface : net_iface_table)
        iface.usage &= ~(NIU_ARTNET | NIU_SACN | NIU_PATHPORT | NIU_SHOWNET);
    for (int u = 0; u < universes_in_use(); ++u) {
        NetIface &iface = net_iface_table[net_iface_for_port(int(uni_setup_nets[u] & UN_ZONE) + 1)];
        for (const DmxKind &kind : dmx_kinds)
            if (uni_setup_flags[u] & kind.universe_flags)
                iface.usage |= kind.usage;
    }
}

int net_set_primary(uint32_t ip, uint32_t mask, uint32_t gateway)
{
    int first_octet = ip & 0xFF;
    if (first_octet == 2 || first_octet == 10)
        mask = htonl(0xFF000000);
    else if (first_octet == 192)
        mask = htonl(0xFFFFFF00);

    NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    primary.address = ip;
    primary.mask = mask;
    primary.gateway = gateway;
    host_universes_changed();
    net_settings_changed();
    net_settings_apply_os();
    return 1;
}

int net_os_address_count(uint32_t ip, uint32_t mask)
{
    ifaddrs *list = nullptr;
    if (getifaddrs(&list))
        return 0;
    int count = 0;
    bool exact = false;
    for (const ifaddrs *entry = list; entry; entry = entry->ifa_next) {
        if (!(entry->ifa_flags & IFF_UP) || !entry->ifa_addr || !entry->ifa_netmask ||
            entry->ifa_addr->sa_family != AF_INET)
            continue;
        uint32_t address = reinterpret_cast<const sockaddr_in *>(entry->ifa_addr)->sin_addr.s_addr;
        uint32_t address_mask = reinterpret_cast<const sockaddr_in *>(entry->ifa_netmask)->sin_addr.s_addr;
        if (!address || !address_mask || (address & address_mask) != (ip & mask))
            continue;
        ++count;
        exact = exact || (address == ip && address_mask == mask);
    }
    freeifaddrs(list);
    return exact ? count : 0;
}
