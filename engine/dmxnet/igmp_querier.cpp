#include "engine/dmxnet/igmp_querier.h"

#include <algorithm>
#include <optional>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sacn/sacn_packet.h"
#include "engine/dmxnet/sockets.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"

std::vector<IgmpMember> igmp_members;

namespace
{
// Option "IGMP Querier".
constexpr uint32_t QUERIER_DISABLED = 0x01;
constexpr uint32_t QUERIER_ON = 0x02;
constexpr uint32_t NO_ROUTER_ALERT = 0x04;
constexpr uint32_t DETECT_OTHERS = 0x08;
constexpr uint32_t MONITOR_GROUPS = 0x10;

constexpr uint8_t IGMP_QUERY = 0x11;
constexpr uint8_t IGMP_V2_REPORT = 0x16;
constexpr uint32_t ALL_HOSTS = 0xE0000001;
constexpr uint32_t TOLVNET_TX = 0xEFE5DFC5; // 239.229.223.197
constexpr uint32_t TOLVNET_RX = 0xEFE5DFC7; // 239.229.223.199

constexpr double ROBUSTNESS = 2;
constexpr double QUERY_SECONDS = 60;
constexpr double STARTUP_QUERY_SECONDS = 15;
constexpr double FIRST_QUERY_SECONDS = 5;
constexpr double OTHER_QUERIER_SECONDS = ROBUSTNESS * QUERY_SECONDS + 5;
constexpr double RETRY_TICKS = 333.333;
constexpr double MEMBER_TICKS = 3999.996;

int querier_socket;
std::optional<uint64_t> attempt_tick;
uint32_t last_option;
uint64_t lower_querier_tick; // 0 = none heard
double next_query_tick = FIRST_QUERY_SECONDS * TICKS_PER_SECOND;

uint32_t primary_address()
{
    return net_iface_table[NET_IFACE_PRIMARY].address;
}

bool join(uint32_t group)
{
    return port_socket_join(querier_socket, htonl(group), primary_address());
}

void join_sacn(int universe)
{
    if (sacn_group(universe) && join(sacn_group(universe)))
        host_log_debug("IGMP Monitoring sACN %i", universe);
}

// Joins the groups that matter to us: their members send their reports to the group itself.
void monitor_groups()
{
    if (join(TOLVNET_TX))
        host_log_debug("IGMP Monitoring TolvNet TX");
    if (join(TOLVNET_RX))
        host_log_debug("IGMP Monitoring TolvNet RX");
    for (int u = 0; u < MAX_UNIVERSES; ++u) {
        const int in = universe_flags[u] & UF_SACN_IN ? universe_in_address(u) + 1 : 0;
        const int out = universe_flags[u] & UF_SACN_OUT ? universe_out_address(u) + 1 : 0;
        join_sacn(in);
        if (out != in)
            join_sacn(out);
    }
}

void listen_to_others()
{
    if (!sock_bind(querier_socket, INADDR_ANY, 0)) {
        host_log_debug("IGMP Querier: Unable to bind socket");
        return;
    }
    const uint32_t iface = primary_address();
    if (setsockopt(querier_socket, IPPROTO_IP, IP_MULTICAST_IF, &iface, sizeof iface))
        host_log_debug("IGMP Querier: Unable to join multicast");
    else if (join(ALL_HOSTS))
        host_log_debug("IGMP Querier: Joined 224.0.0.1");
    else
        host_log_debug("IGMP Querier: Unable to add membership");
    if (option_igmp_querier & MONITOR_GROUPS)
        monitor_groups();
}

void receive_report(uint32_t source, uint32_t group)
{
    uint32_t bit = 0;
    if (group == TOLVNET_TX)
        bit = IGMP_TOLVNET_TX;
    else if (group == TOLVNET_RX)
        bit = IGMP_TOLVNET_RX;
    else if (group >> 16 == 0xEFFF)
        bit = IGMP_SACN;

    auto member = std::find_if(igmp_members.begin(), igmp_members.end(),
                               [=](const IgmpMember &entry) { return entry.address == source; });
    if (member == igmp_members.end()) {
        if (igmp_members.size() >= IGMP_MEMBERS_MAX)
            return;
        member = igmp_members.insert(member, {source, 0, 0});
    }
    member->groups |= bit;
    member->tick = engine_tick;
}

void receive_query(uint32_t source)
{
    // The querier with the lowest address does the asking.
    if (ntohl(source) >= ntohl(primary_address()))
        return;
    const double silence = double(engine_tick - lower_querier_tick) / TICKS_PER_SECOND;
    if (!lower_querier_tick || silence > OTHER_QUERIER_SECONDS) {
        const uint32_t ip = ntohl(source);
        host_log_debug("IGMP : Lower IP Querier on network IP %u.%u.%u.%u", ip >> 24, ip >> 16 & 0xFF,
                       ip >> 8 & 0xFF, ip & 0xFF);
    }
    lower_querier_tick = std::max<uint64_t>(engine_tick, 1);
}

void receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *)
{
    const int header = length > 0 ? (packet[0] & 0xF) * 4 : 0;
    if (length < header + 8 || source == htonl(INADDR_LOOPBACK) || source == primary_address())
        return;
    if (packet[header] == IGMP_QUERY)
        receive_query(source);
    else if (packet[header] == IGMP_V2_REPORT)
        receive_report(source, get_be32(packet + header + 4));
}

void read_reports()
{
    constexpr int REPORT_MAX = 200;
    port_socket_read(querier_socket, REPORT_MAX, receive_packet, nullptr);
    std::erase_if(igmp_members,
                  [](const IgmpMember &member) { return double(engine_tick - member.tick) > MEMBER_TICKS; });
}

void query_when_due()
{
    const double now = double(engine_tick);
    if (next_query_tick >= now)
        return;
    if (lower_querier_tick && (now - double(lower_querier_tick)) / TICKS_PER_SECOND > OTHER_QUERIER_SECONDS) {
        host_log_debug("IGMP : Restarting Querier - Lower IP Querier gone from network");
        lower_querier_tick = 0;
    }
    if (!lower_querier_tick)
        igmp_query_now();
    const bool starting = now / TICKS_PER_SECOND < STARTUP_QUERY_SECONDS * ROBUSTNESS + FIRST_QUERY_SECONDS;
    next_query_tick = now + (starting ? STARTUP_QUERY_SECONDS : QUERY_SECONDS) * TICKS_PER_SECOND;
}

void stop_querier()
{
    if (!querier_socket)
        return;
    sock_close(&querier_socket);
    next_query_tick = 0;
    lower_querier_tick = 0;
    host_log_debug("IGMP : Closing socket");
}

// Whether the socket is open, after trying to open it where that's due.
bool querier_ready()
{
    const bool changed = option_igmp_querier != last_option;
    const bool tried = attempt_tick && double(engine_tick - *attempt_tick) < RETRY_TICKS;
    if (!changed && (querier_socket || tried))
        return querier_socket;
    igmp_querier_open();
    attempt_tick = engine_tick;
    return querier_socket;
}
} // namespace

void igmp_querier_open()
{
    sock_close(&querier_socket);
    const int fd = sock_open(AF_INET, SOCK_RAW, IPPROTO_IGMP);
    if (fd < 0) {
        host_log_debug("IGMP Querier: Invalid socket");
        return;
    }
    querier_socket = fd;
    constexpr uint8_t router_alert[] = {0x94, 0x04, 0x00, 0x00};
    if (!(option_igmp_querier & NO_ROUTER_ALERT) &&
        setsockopt(fd, IPPROTO_IP, IP_OPTIONS, router_alert, sizeof router_alert))
        host_log_debug("failed to set router alert option");
    sock_set_nonblocking(fd);
    if (option_igmp_querier & DETECT_OTHERS)
        listen_to_others();
    else
        host_log_debug("IGMP Querier: Started, no monitoring");
}

void igmp_querier_service()
{
    if (!(option_igmp_querier & QUERIER_ON)) {
        stop_querier();
    } else if (querier_ready()) {
        if (option_igmp_querier & DETECT_OTHERS)
            read_reports();
        query_when_due();
    }
    last_option = option_igmp_querier;
}

void igmp_send_query()
{
    constexpr uint8_t query[] = {IGMP_QUERY, 100, 0xEE, 0x9B, 0, 0, 0, 0}; // answers within 10 seconds
    for (int i = 0; i < 2; ++i)
        sock_sendto(querier_socket, htonl(ALL_HOSTS), 0, query, sizeof query);
}

void igmp_query_now()
{
    if (querier_socket)
        igmp_send_query();
}

bool igmp_querier_active()
{
    return querier_socket && !(option_igmp_querier & QUERIER_DISABLED);
}

bool igmp_querier_forced()
{
    return option_igmp_querier & QUERIER_ON;
}

void igmp_members_clear()
{
    igmp_members.clear();
}
