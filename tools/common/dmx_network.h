// For tools that send or receive DMX: opens every protocol on this machine's network.
#pragma once

#include <arpa/inet.h>
#include <chrono>
#include <ifaddrs.h>
#include <thread>
#include <vector>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/inputs.h"
#include "engine/dmxnet/pathport/pathport.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/shownet/shownet.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"
#include "tools/common/local_copy.h"

// The first address that isn't this machine's own loopback.
inline NetAddress local_address()
{
    NetAddress found = {0, htonl(INADDR_LOOPBACK), htonl(0xFF000000)};
    ifaddrs *list = nullptr;
    if (getifaddrs(&list))
        return found;
    for (const ifaddrs *entry = list; entry; entry = entry->ifa_next) {
        // An interface has one entry per address, of any family, and an entry may have no address
        // at all.
        if (!entry->ifa_addr || !entry->ifa_netmask || entry->ifa_addr->sa_family != AF_INET)
            continue;
        uint32_t ip = reinterpret_cast<const sockaddr_in *>(entry->ifa_addr)->sin_addr.s_addr;
        if (ip == htonl(INADDR_LOOPBACK))
            continue;
        found = {0, ip, reinterpret_cast<const sockaddr_in *>(entry->ifa_netmask)->sin_addr.s_addr};
        break;
    }
    freeifaddrs(list);
    return found;
}

inline void open_network()
{
    // The address is in place, in both settings, before the inputs are opened.
    const NetAddress own = local_address();
    net_console_ip = own.address;
    net_console_mask = own.mask;
    net_iface_table[NET_IFACE_PRIMARY].address = own.address;
    net_iface_table[NET_IFACE_PRIMARY].mask = own.mask;
    dmx_open_inputs();
}

// By all the protocols that the universes are set to. 0 ticks: until the program is stopped.
inline void send_levels(const std::vector<uint8_t> &levels, uint64_t ticks)
{
    // Zeros, as long as `levels`; nothing here fills them.
    std::vector<uint8_t> heard(levels.size());
    open_network();
    LocalCopy local;
    auto next = std::chrono::steady_clock::now();
    // The end is fixed before the first round: from tick 5 with 100 ticks it runs until 105. With
    // 0 ticks the first test alone keeps it going.
    for (const uint64_t end = engine_tick + ticks; !ticks || engine_tick < end; ++engine_tick) {
        sacn_send_all(levels.data(), heard.data(), 0);
        artnet_send_all(levels.data(), heard.data(), 0);
        pathport_send_all(levels.data(), heard.data());
        shownet_send_all(levels.data(), heard.data());
        local.send(levels.data());
        // Counted from the last deadline, not from now, so the time spent on sending doesn't add
        // up: 100 ticks take about 3 seconds.
        next += std::chrono::milliseconds(30);
        std::this_thread::sleep_until(next);
    }
}
