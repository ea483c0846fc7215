#include "engine/dmxnet/sacn/sacn.h"

#include <cstring>
#include <string>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/ipv4.h"
#include "engine/dmxnet/output_round.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"

uint8_t sacn_sequence[MAX_UNIVERSES];

namespace
{
constexpr char SOURCE_NAME[] = "Tolvane Ardova";
constexpr uint8_t TEST_START_CODE = 0xCC;
constexpr int NO_UNIVERSE = 0xFFFF;

int sync_universe = NO_UNIVERSE; // the universe whose address synchronises all others in this round
uint8_t sync_sequence;

int send_to(uint32_t ip, const void *packet, int length)
{
    const int sent = sock_sendto(sacn_socket, ip, SACN_PORT, packet, length);
    if (sent < 1) {
        char address[16];
        sock_log_error(("sACN can't be sent to " + std::string(ip_to_text(ntohl(ip), address))).c_str());
    }
    return sent;
}

void set_multicast_iface(int index)
{
    const uint32_t address = net_iface_table[index].address;
    setsockopt(sacn_socket, IPPROTO_IP, IP_MULTICAST_IF, &address, sizeof address);
}

int send_to_group(int universe, const void *packet, int length, int iface)
{
    const uint32_t group = sacn_group(universe);
    if (!group)
        return 0;
    if (iface != NET_IFACE_PRIMARY)
        set_multicast_iface(iface);
    int sent = send_to(htonl(group), packet, length);
    if (iface != NET_IFACE_PRIMARY)
        set_multicast_iface(NET_IFACE_PRIMARY);
    return sent;
}

void send_visualiser_copy(int u, const uint8_t *out_buffer)
{
    if (!(universe_nets[u] & UN_VISUALISER) || !option_visualiser_ip)
        return;
    const uint32_t kind = option_visualiser_type & VIS_KIND;
    // An enabled multicast universe reaches the visualiser as it is.
    const bool missed =
        universe_flags[u] & UF_SACN_OUT && (!(universe_flags[u] & UF_ENABLED) || universe_is_unicast(u));
    if (kind != VIS_SACN && !(option_visualiser_type == VIS_AS_OUTPUT && missed))
        return;
    if (!universe_send_due(u))
        return;
    uint8_t packet[SACN_DATA_SIZE];
    int length = sacn_build_data(packet, u, visualiser_address(u), visualiser_levels(out_buffer));
    send_to(visualiser_ip(u), packet, length);
}

void send_data(int u, const uint8_t *out_buffer)
{
    const int address = universe_out_address(u);
    uint8_t packet[SACN_DATA_SIZE];
    const int length = sacn_build_data(packet, u, address, out_buffer);

    if (uni_unicast_ip[u])
        dmx_count_sent(send_to(uni_unicast_ip[u], packet, length));
    if (uni_unicast_ip2[u])
        dmx_count_sent(send_to(uni_unicast_ip2[u], packet, length));
    if (!universe_is_unicast(u)) {
        int iface =
            net_host_flags & NET_HOST_SACN_ON_CONTROL ? NET_IFACE_CONTROL : sacn_iface_for_universe(u);
        dmx_count_sent(send_to_group(address + 1, packet, length, iface));
    }

    if (!(universe_flags[u] & UF_HOT_TAKEOVER && universe_subnets[u] & US_SEPARATE_INPUT))
        sacn_note_output(address + 1);
}

} // namespace

const uint8_t *sacn_cid()
{
    static uint8_t cid[SACN_CID_SIZE] = {'T', 'o', 'l', 'v', 'a', 'n', 0x40, 0, 0x80, 0};
    memcpy(cid + 10, &net_console_ip, 4);
    return cid;
}

int sacn_iface_for_universe(int universe)
{
    if (universe < 0 || universe >= MAX_UNIVERSES)
        return NET_IFACE_PRIMARY;
    return net_iface_for_port(int(uni_setup_nets[universe] & UN_ZONE) + 1);
}

int sacn_build_data(uint8_t *packet, int universe, int address, const uint8_t *out_buffer)
{
    const int priority = option_sacn_priority;
    const bool sync = option_sacn_type & SACN_SYNC;
    const int sync_address =
        sync && sync_universe != NO_UNIVERSE ? universe_out_address(sync_universe) + 1 : 0;
    sacn_init_packet(packet, sacn_cid(), SOURCE_NAME,
                     priority >= 1 && priority <= 200 ? priority : SACN_DEFAULT_PRIORITY, address + 1,
                     UNIVERSE_SLOTS, sync ? SACN_OPTION_FORCE_SYNC : 0, sync_address);
    sacn_set_sequence(packet, sacn_sequence[universe]++);
    packet[SACN_HEADER_SIZE - 1] = option_sacn_type & SACN_NONZERO_START ? TEST_START_CODE : 0;
    memcpy(packet + SACN_HEADER_SIZE, out_buffer + universe * UNIVERSE_SLOTS, UNIVERSE_SLOTS);
    return SACN_DATA_SIZE;
}

int sacn_send_universe(int universe, const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate)
{
    if (universe < 0 || universe >= MAX_UNIVERSES)
        return 0;
    send_visualiser_copy(universe, out_buffer);
    if (!universe_goes_out(universe, UF_SACN_OUT, UF_SACN_IN, in_buffer))
        return 1;
    if (option_sacn_type & SACN_SYNC && sync_universe == NO_UNIVERSE)
        sync_universe = universe;
    if (!(reduced_rate & RATE_CHANGES_ONLY) || universe_send_due(universe))
        send_data(universe, out_buffer);
    return 1;
}

int sacn_send_universe_checked(int universe, const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate)
{
    if (net_tx_inhibit || !sacn_socket)
        return 0;
    return sacn_send_universe(universe, out_buffer, in_buffer, reduced_rate);
}

void sacn_send_sync(int universe)
{
    if (universe < 0 || universe >= MAX_UNIVERSES)
        return;
    const int sync_address = universe_out_address(universe) + 1;
    uint8_t packet[SACN_SYNC_SIZE];
    sacn_build_sync(packet, sacn_cid(), sync_sequence++, sync_address);
    if (uni_unicast_ip[universe])
        send_to(uni_unicast_ip[universe], packet, sizeof packet);
    else
        send_to_group(sync_address, packet, sizeof packet, NET_IFACE_PRIMARY);
    if (uni_unicast_ip2[universe])
        send_to(uni_unicast_ip2[universe], packet, sizeof packet);
}

void sacn_send_sync_checked(int universe)
{
    if (!net_tx_inhibit && sacn_socket)
        sacn_send_sync(universe);
}

void sacn_send_all(const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate)
{
    static uint64_t round;
    const int count = universes_in_use();
    const int first = first_universe_of_round(round, count, reduced_rate);
    sync_universe = NO_UNIVERSE;
    for (int i = 0; i < count; ++i)
        sacn_send_universe_checked((first + i) % count, out_buffer, in_buffer, reduced_rate);
    if (option_sacn_type & SACN_SYNC && sync_universe != NO_UNIVERSE)
        sacn_send_sync_checked(sync_universe);
    sync_universe = NO_UNIVERSE;
    sacn_poll_input(in_buffer);
    ++round;
}
