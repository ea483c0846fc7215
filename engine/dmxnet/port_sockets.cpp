#include "engine/dmxnet/port_sockets.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <span>
#include <utility>

#include <arpa/inet.h>
#include <linux/filter.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/dmxnet/ipv4.h"
#include "engine/dmxnet/port_neighbours.h"
#include "engine/dmxnet/port_sharing.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sockets.h"
#include "engine/dmxnet/universe_index.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/settings/universes.h"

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

int open_bound(int port, uint32_t ip)
{
    const int fd = sock_open_bound(SOCK_DGRAM, ip, port, SockSharing::ADDRESS_AND_PORT);
    if (!fd)
        return 0;
    sock_set_buffers(fd);
    const int on = 1; // tells what came to this machine alone
    setsockopt(fd, IPPROTO_IP, IP_PKTINFO, &on, sizeof on);
    return fd;
}

// Too few sockets are better than none.
bool open_all(PortSockets *set, int count, uint32_t ip)
{
    set->ip = ip;
    while (set->count < count) {
        const int fd = open_bound(set->kind.port, ip);
        if (!fd)
            break;
        set->fds[set->count++] = fd;
    }
    return set->count > 0;
}

// New sockets stand behind all the others.
void take_places(PortSockets *set)
{
    set->nearby = port_neighbours(set->ip, set->kind.port, {set->fds, size_t(set->count)});
    while (int(set->own.places.size()) < set->count)
        set->own.places.push_back(uint16_t(set->nearby.size() + set->own.places.size()));
    set->changed = true;
    port_agree(set);
}

void introduce(PortSockets *set)
{
    universe_index_refresh();
    set->own.inode = port_inode(set->fds[0]);
    set->own.opened = port_clock();
    set->own.watches = dmxnet_program.only_watches;
    if (!set->kind.in_flag)
        set->own.universes = {{0, UINT16_MAX}};
    take_places(set);
}

// Lets socket `index` keep its share of the packets that all sockets get, and whatever came to it alone.
void keep_share(const PortSockets &set, int index, Groups groups)
{
    const PortKind &kind = set.kind;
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
        BPF_STMT(BPF_ALU | BPF_MOD | BPF_K, uint32_t(set.sharers)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, uint32_t(index), 0, 1),
        BPF_STMT(BPF_RET | BPF_K, WHOLE_PACKET),
        BPF_STMT(BPF_RET | BPF_K, 0),
        BPF_STMT(BPF_RET | BPF_K, without_universe),
    };
    const sock_fprog program = {uint16_t(std::size(code)), code};
    setsockopt(set.fds[index], SOL_SOCKET, SO_ATTACH_FILTER, &program, sizeof program);
}

// One batch of datagrams. Everything runs on the thread of the engine's pass, so one set of buffers is
// enough.
constexpr int BATCH = 32;
constexpr int BATCHES_PER_PASS = 128; // a flood must not hold up the pass for ever
struct Batch {
    uint8_t packets[BATCH][DATAGRAM_MAX];
    sockaddr_in sources[BATCH];
    alignas(cmsghdr) uint8_t destinations[BATCH][CMSG_SPACE(sizeof(in_pktinfo))];
    iovec parts[BATCH];
    mmsghdr messages[BATCH];
};
Batch batch;

unsigned network_choice;
int datagram_adapter; // 0 = none

void prepare_batch(int max_length)
{
    for (int i = 0; i < BATCH; ++i) {
        batch.parts[i] = {batch.packets[i], size_t(std::min(max_length, DATAGRAM_MAX))};
        msghdr &header = batch.messages[i].msg_hdr;
        header = {};
        header.msg_name = &batch.sources[i];
        header.msg_namelen = sizeof batch.sources[i];
        header.msg_iov = &batch.parts[i];
        header.msg_iovlen = 1;
        header.msg_control = batch.destinations[i];
        header.msg_controllen = sizeof batch.destinations[i];
    }
}

// Gives each waiting datagram to `take` by its number in the batch.
template <typename Take> void empty_socket(int fd, int max_length, Take take)
{
    for (int round = 0; round < BATCHES_PER_PASS; ++round) {
        prepare_batch(max_length);
        const int count = recvmmsg(fd, batch.messages, BATCH, MSG_DONTWAIT, nullptr);
        for (int i = 0; i < count; ++i)
            take(i);
        if (count < BATCH)
            break;
    }
}

in_pktinfo way_of(msghdr *message)
{
    in_pktinfo info = {};
    const cmsghdr *header = CMSG_FIRSTHDR(message);
    if (header && header->cmsg_level == IPPROTO_IP && header->cmsg_type == IP_PKTINFO)
        memcpy(&info, CMSG_DATA(header), sizeof info);
    return info;
}

// True for a packet to this machine's own address. Broadcasts and multicast also reach the other programs by
// themselves.
bool came_to_us_alone(const in_pktinfo &way)
{
    return way.ipi_ifindex && way.ipi_addr.s_addr == way.ipi_spec_dst.s_addr;
}

int adapter_of(const in_pktinfo &way)
{
    constexpr int LOOPBACK = 1; // Linux always gives it this number
    return way.ipi_ifindex == LOOPBACK ? 0 : way.ipi_ifindex;
}

// Notes between the programs of this machine have a sender's address that no other machine can have.
bool is_note(const PortSockets &set, const PortDatagram &datagram)
{
    return datagram.bytes.size() >= PORT_NOTE_HEADER && get_be32(datagram.bytes.data()) == PORT_PLACE_MARK &&
           datagram.source == (set.ip ? set.ip : htonl(INADDR_LOOPBACK));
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

bool port_sockets_open(PortSockets *set, const PortKind &kind, int count, uint32_t ip)
{
    *set = {};
    set->kind = kind;
    bool open = open_all(set, count, ip);
    if (!open && net_host_flags & NET_HOST_LOOPBACK)
        open = open_all(set, count, htonl(INADDR_LOOPBACK));
    if (open)
        introduce(set);
    return open;
}

void port_sockets_add(PortSockets *set, int count)
{
    if (set->count >= count)
        return;
    open_all(set, count, set->ip);
    take_places(set);
}

void port_sockets_close(PortSockets *set)
{
    if (set->count)
        port_take_leave(*set);
    for (int i = 0; i < set->count; ++i)
        sock_close(&set->fds[i]);
    set->count = 0;
}

void port_sockets_share(PortSockets *set, Groups groups, int sharers)
{
    sharers = std::min(sharers, set->count);
    if (std::exchange(set->sharers, sharers) != sharers)
        set->filtered = 0;
    for (; set->filtered < set->count && set->count > 1; ++set->filtered)
        keep_share(*set, set->filtered, groups);
}

void port_sockets_hear_only_joined(const PortSockets &set)
{
    const int off = 0;
    for (int i = 0; i < set.count; ++i)
        setsockopt(set.fds[i], IPPROTO_IP, IP_MULTICAST_ALL, &off, sizeof off);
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

int port_datagram_adapter()
{
    return datagram_adapter;
}

void port_socket_read(int fd, int max_length, DatagramHandler handler, uint8_t *buffer)
{
    empty_socket(fd, max_length, [&](int i) {
        handler(batch.packets[i], int(batch.messages[i].msg_len), batch.sources[i].sin_addr.s_addr, buffer);
    });
}

void port_sockets_read(PortSockets *set, int max_length, DatagramHandler handler, uint8_t *buffer)
{
    if (!set->count)
        return;
    const bool replaced = port_was_replaced(*set);
    port_agree(set);
    for (int socket = 0; socket < set->count; ++socket)
        empty_socket(set->fds[socket], DATAGRAM_MAX, [&](int i) {
            const in_pktinfo way = way_of(&batch.messages[i].msg_hdr);
            PortDatagram datagram = {{batch.packets[i], batch.messages[i].msg_len},
                                     batch.sources[i].sin_addr.s_addr,
                                     adapter_of(way)};
            if (is_note(*set, datagram)) {
                if (!port_take_note(set, socket, &datagram))
                    return;
            } else if (!set->others.empty() && !replaced && came_to_us_alone(way)) {
                port_hand_on(*set, datagram);
            }
            datagram_adapter = datagram.adapter;
            handler(datagram.bytes.data(), std::min(int(datagram.bytes.size()), max_length), datagram.source,
                    buffer);
        });
    datagram_adapter = 0;
    if (set->changed)
        port_agree(set);
}
