/*
 * Finds the number of the network interface that has the console's primary address, and joins,
 * leaves and sends to multicast groups by such a number. net_adapter answers from last while that
 * is recent, and otherwise has net_adapter_find ask the system, which refreshes last and
 * missing_ip. last has no lock, while missing_ip is atomic because other threads may ask for the
 * trouble text.
 */
#include "engine/dmxnet/adapter.h"

#include <atomic>
#include <cstdint>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/dmxnet/ipv4.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/interfaces.h"

namespace
{
constexpr uint64_t LOOK_TICKS = 33;

struct {
    uint32_t ip;
    int number;
    uint64_t tick;
} last;
std::atomic<uint32_t> missing_ip; // 0 = none

int number_of(uint32_t ip)
{
    ifaddrs *list = nullptr;
    if (getifaddrs(&list))
        return 0;
    int number = 0;
    // Entries may come without an address, so that is tested before the family. The search goes on
    // if the name no longer has an index.
    for (const ifaddrs *entry = list; entry && !number; entry = entry->ifa_next)
        if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET &&
            reinterpret_cast<const sockaddr_in *>(entry->ifa_addr)->sin_addr.s_addr == ip)
            number = int(if_nametoindex(entry->ifa_name));
    freeifaddrs(list);
    return number;
}

bool exists(int number)
{
    char name[IF_NAMESIZE];
    return number && if_indextoname(unsigned(number), name);
}

// Logs when the missing address changes, not on every look. The exchange must come first, as
// net_adapter_trouble reads the new value.
void note(uint32_t missing)
{
    if (missing_ip.exchange(missing) != missing && missing)
        host_log_debug("%s", net_adapter_trouble().c_str());
}
} // namespace

int net_adapter_find()
{
    const uint32_t ip = net_iface_table[NET_IFACE_PRIMARY].address;
    int number = number_of(ip);
    // An adapter that lost its address is kept while it still exists and the console's address is
    // unchanged.
    if (!number && ip == last.ip && exists(last.number))
        number = last.number;
    last = {ip, number, engine_tick};
    note(number ? 0 : ip);
    return number;
}

int net_adapter()
{
    const bool recent = engine_tick - last.tick < LOOK_TICKS; // false when engine_tick was set back, too
    return recent && last.ip == net_iface_table[NET_IFACE_PRIMARY].address ? last.number : net_adapter_find();
}

std::string net_adapter_trouble()
{
    const uint32_t ip = missing_ip;
    char address[16];
    return ip ? std::string("Levels can't arrive: no network port has the address ") +
                    ip_to_text(ntohl(ip), address)
              : std::string();
}

void net_adapter_forget_trouble()
{
    missing_ip = 0;
    // Makes last just too old, so that the next net_adapter looks again. Unsigned wrap-around
    // keeps this right even when engine_tick is below 33.
    last.tick = engine_tick - LOOK_TICKS;
}

bool net_adapter_join(int fd, unsigned group, int adapter)
{
    const ip_mreqn request = {{group}, {}, adapter};
    return !setsockopt(fd, IPPROTO_IP, IP_ADD_MEMBERSHIP, &request, sizeof request);
}

void net_adapter_leave(int fd, unsigned group, int adapter)
{
    const ip_mreqn request = {{group}, {}, adapter};
    setsockopt(fd, IPPROTO_IP, IP_DROP_MEMBERSHIP, &request, sizeof request);
}

bool net_adapter_send_by(int fd, int adapter)
{
    // Packets bear the console's address as their sender, as long as the adapter has that address.
    const uint32_t ip = net_iface_table[NET_IFACE_PRIMARY].address;
    // Tried when the address is refused, as for an adapter that net_adapter_find kept after it
    // lost its address.
    const ip_mreqn request = {{}, {}, adapter};
    return !setsockopt(fd, IPPROTO_IP, IP_MULTICAST_IF, &ip, sizeof ip) ||
           !setsockopt(fd, IPPROTO_IP, IP_MULTICAST_IF, &request, sizeof request);
}
