#include "engine/dmxnet/port_sockets.h"

#include <algorithm>
#include <iterator>

#include <arpa/inet.h>
#include <linux/filter.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/dmxnet/ipv4.h"
#include "engine/dmxnet/port_neighbours.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sockets.h"
#include "engine/dmxnet/universes.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
constexpr int UNIVERSES_PER_SOCKET = 40;
constexpr int UDP_HEADER = 8;
constexpr uint32_t WHOLE_PACKET = 0xFFFFFFFF;

// Universes often step by a power of two (one a sub-net), which an odd number of sockets still spreads
// evenly.
int odd_count(int items, int per_socket)
{
    int count = (items + per_socket - 1) / per_socket;
    return std::clamp(count > 1 ? count | 1 : 1, 1, PORT_SOCKETS_MAX);
}

// The kernel prefers sockets for IPv4 alone to those that take IPv6 as well.
int family_for(Levels levels)
{
    return levels == Levels::watched ? AF_INET6 : AF_INET;
}

int open_bound(const PortKind &kind, bool share_port, uint32_t ip, Levels levels)
{
    const SockSharing sharing = share_port ? SockSharing::ADDRESS_AND_PORT : SockSharing::ADDRESS;
    const int fd = levels == Levels::watched ? sock_open_bound_both(SOCK_DGRAM, ip, kind.port, sharing)
                                             : sock_open_bound(SOCK_DGRAM, ip, kind.port, sharing);
    if (fd)
        sock_set_buffers(fd);
    return fd;
}

std::vector<uint64_t> neighbours_of(const PortSockets &set)
{
    return port_neighbours(family_for(set.levels), set.ip, set.kind.port, {set.fds, size_t(set.count)});
}

// Too few sockets are better than none.
bool open_all(PortSockets *set, int count, uint32_t ip)
{
    set->ip = ip;
    set->before = set->nearby = neighbours_of(*set);
    while (set->count < count) {
        int fd = open_bound(set->kind, set->kind.share_port || count > 1, ip, set->levels);
        if (!fd)
            break;
        set->fds[set->count++] = fd;
    }
    return set->count > 0;
}

void attach(int fd, int option, sock_filter *code, int length)
{
    sock_fprog program = {uint16_t(length), code};
    setsockopt(fd, SOL_SOCKET, option, &program, sizeof program);
}

// Packets to this machine alone reach one socket of the group: the one whose number this program gives. The
// group begins with the sockets that were there first.
void deal_unicast(const PortSockets &set)
{
    const PortKind &kind = set.kind;
    const int first = int(set.before.size());
    const bool leaves_levels = first && set.levels == Levels::unwanted;
    // Each jump skips the line behind it, or nothing.
    sock_filter code[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_LEN, 0),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, uint32_t(kind.offset + 2), 1, 0),
        BPF_STMT(BPF_RET | BPF_K, uint32_t(first)),
        BPF_STMT(BPF_LD | BPF_H | BPF_ABS, uint32_t(kind.mark_offset)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, kind.mark, 1, 0),
        BPF_STMT(BPF_RET | BPF_K, uint32_t(first)),
        BPF_STMT(BPF_LD | BPF_H | BPF_ABS, uint32_t(kind.offset)),
        BPF_STMT(BPF_ALU | BPF_MOD | BPF_K, uint32_t(leaves_levels ? first : set.count)),
        BPF_STMT(BPF_ALU | BPF_ADD | BPF_K, uint32_t(leaves_levels ? 0 : first)),
        BPF_STMT(BPF_RET | BPF_A, 0),
    };
    attach(set.fds[0], SO_ATTACH_REUSEPORT_CBPF, code, int(std::size(code)));
}

// Lets socket `index` keep its share of the packets that all sockets get, and whatever came to it alone.
void keep_share(const PortSockets &set, int index, const PortKind &kind, Groups groups)
{
    constexpr uint32_t PACKET_TYPE = uint32_t(SKF_AD_OFF + SKF_AD_PKTTYPE);
    constexpr uint32_t FIRST_OCTET = uint32_t(SKF_NET_OFF + 16); // of the destination
    constexpr uint32_t LAST_OCTET = uint32_t(SKF_NET_OFF + 19);
    // Multicast groups are 224.x to 239.x; no octet reaches 256.
    const uint32_t own_groups = groups == Groups::own ? 224 : 256;
    const uint32_t without_universe = index ? 0 : WHOLE_PACKET;
    sock_filter code[] = {
        BPF_STMT(BPF_LD | BPF_B | BPF_ABS, FIRST_OCTET),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, own_groups, 0, 2),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, 240, 1, 0),
        BPF_STMT(BPF_RET | BPF_K, WHOLE_PACKET),
        // The loopback interface calls its broadcasts unicast, so the address is looked at too.
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, PACKET_TYPE),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, 0, 0, 2),
        BPF_STMT(BPF_LD | BPF_B | BPF_ABS, LAST_OCTET),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, 255, 0, 7),
        BPF_STMT(BPF_LD | BPF_W | BPF_LEN, 0),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, uint32_t(UDP_HEADER + kind.offset + 2), 0, 7),
        BPF_STMT(BPF_LD | BPF_H | BPF_ABS, uint32_t(UDP_HEADER + kind.mark_offset)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, kind.mark, 0, 5),
        BPF_STMT(BPF_LD | BPF_H | BPF_ABS, uint32_t(UDP_HEADER + kind.offset)),
        BPF_STMT(BPF_ALU | BPF_MOD | BPF_K, uint32_t(set.count)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, uint32_t(index), 0, 1),
        BPF_STMT(BPF_RET | BPF_K, WHOLE_PACKET),
        BPF_STMT(BPF_RET | BPF_K, 0),
        BPF_STMT(BPF_RET | BPF_K, without_universe),
    };
    attach(set.fds[index], SO_ATTACH_FILTER, code, int(std::size(code)));
}

// One batch of datagrams. Everything runs on the thread of the engine's pass, so one set of buffers is
// enough.
constexpr int BATCH = 32;
constexpr int BATCHES_PER_PASS = 128; // a flood must not hold up the pass for ever
struct Batch {
    uint8_t packets[BATCH][DATAGRAM_MAX];
    sockaddr_storage sources[BATCH];
    iovec parts[BATCH];
    mmsghdr messages[BATCH];
};
Batch batch;

unsigned network_choice;

void prepare_batch(int max_length)
{
    for (int i = 0; i < BATCH; ++i) {
        batch.parts[i] = {batch.packets[i], size_t(std::min(max_length, DATAGRAM_MAX))};
        batch.messages[i] = {};
        batch.messages[i].msg_hdr.msg_name = &batch.sources[i];
        batch.messages[i].msg_hdr.msg_namelen = sizeof batch.sources[i];
        batch.messages[i].msg_hdr.msg_iov = &batch.parts[i];
        batch.messages[i].msg_hdr.msg_iovlen = 1;
    }
}
} // namespace

NetSettings net_settings_in_use()
{
    return {net_console_ip, net_console_mask, net_host_flags, network_choice};
}

void net_settings_renew()
{
    ++network_choice;
}

int port_sockets_for_universes(int universes)
{
    return odd_count(universes, UNIVERSES_PER_SOCKET);
}

int port_sockets_for_groups(int groups)
{
    return odd_count(groups, GROUPS_PER_SOCKET);
}

bool port_sockets_open(PortSockets *set, const PortKind &kind, int count, uint32_t ip, Levels levels)
{
    *set = {};
    set->kind = kind;
    set->levels = dmxnet_program.only_watches ? Levels::watched : levels;
    bool open = open_all(set, count, ip);
    if (!open && net_host_flags & NET_HOST_LOOPBACK)
        open = open_all(set, count, htonl(INADDR_LOOPBACK));
    if (set->count > 1 || (set->count && !set->before.empty()))
        deal_unicast(*set);
    return open;
}

bool port_sockets_displaced(PortSockets *set)
{
    constexpr auto LOOK_TICKS = uint64_t(TICKS_PER_SECOND);
    if (!set->count || engine_tick < set->next_look)
        return false;
    set->next_look = engine_tick + LOOK_TICKS;
    const std::vector<uint64_t> nearby = neighbours_of(*set);
    if (nearby == set->nearby)
        return false;
    set->nearby = nearby;
    // Whoever came last deals the packets out, as it counts the sockets.
    if (!std::ranges::includes(set->before, nearby))
        return false;
    // When one of the first goes, the kernel puts another in its place: perhaps one of ours.
    if (!nearby.empty() && nearby != set->before)
        return true;
    set->before = nearby;
    deal_unicast(*set);
    return false;
}

void port_sockets_close(PortSockets *set)
{
    for (int i = 0; i < set->count; ++i)
        sock_close(&set->fds[i]);
    set->count = 0;
}

void port_sockets_share(const PortSockets &set, const PortKind &kind, Groups groups)
{
    for (int i = 0; i < set.count && set.count > 1; ++i)
        keep_share(set, i, kind, groups);
}

bool port_socket_join(int fd, uint32_t group, uint32_t iface)
{
    ip_mreq request = {};
    request.imr_multiaddr.s_addr = group;
    request.imr_interface.s_addr = iface;
    return !setsockopt(fd, IPPROTO_IP, IP_ADD_MEMBERSHIP, &request, sizeof request);
}

const char *port_socket_address(int fd)
{
    thread_local char text[16];
    sockaddr_in address = {};
    socklen_t length = sizeof address;
    getsockname(fd, reinterpret_cast<sockaddr *>(&address), &length);
    return ip_to_text(ntohl(address.sin_addr.s_addr), text);
}

void port_sockets_read(const PortSockets &set, int max_length, DatagramHandler handler, uint8_t *buffer)
{
    for (int i = 0; i < set.count; ++i) {
        for (int round = 0; round < BATCHES_PER_PASS; ++round) {
            prepare_batch(max_length);
            int count = recvmmsg(set.fds[i], batch.messages, BATCH, MSG_DONTWAIT, nullptr);
            for (int k = 0; k < count; ++k)
                handler(batch.packets[k], int(batch.messages[k].msg_len), sock_ipv4_of(batch.sources[k]),
                        buffer);
            if (count < BATCH)
                break;
        }
    }
}
