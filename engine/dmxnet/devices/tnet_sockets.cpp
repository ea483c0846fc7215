// The sockets of TolvNet, one for each interface and one for the devices' group, and sending through them.
#include "engine/dmxnet/devices/tnet.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>

#include <QRandomGenerator>

#include "engine/dmxnet/devices/tnet_internal.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"

uint8_t tnet_session_id[TNET_SESSION_SIZE];
int tnet_sockets[NET_IFACE_COUNT];
int tnet_group_socket;

namespace
{

// Last octets of groups in 239.229.223.
constexpr int GROUP_FROM_DEVICES = 199;
constexpr int GROUP_TO_DEVICES = 197;

constexpr double RETRY_TICKS = 166.6665;
constexpr double REOPEN_TICKS = 666.666;

NetSettings opened_with;
bool iface_failed[NET_IFACE_COUNT];
uint64_t failed_tick; // 0 = none has failed
uint64_t attempt_tick;

uint32_t group_address(int last_octet)
{
    constexpr uint32_t first_group = 239u << 24 | 229 << 16 | 223 << 8;
    return htonl(first_group | uint8_t(last_octet));
}

void set_ttl(int fd)
{
    constexpr uint16_t sacn_ttl_1 = 0x2;
    constexpr int routed_ttl = 8;
    if (!(option_sacn_type & sacn_ttl_1))
        sock_set_multicast_ttl(fd, routed_ttl);
}

bool any_socket_open()
{
    return std::ranges::any_of(tnet_sockets, [](int fd) { return fd != 0; });
}

void close_sockets()
{
    for (int &fd : tnet_sockets)
        sock_close(&fd);
    sock_close(&tnet_group_socket);
}

// Binds a new socket and joins the groups on it. Closes a socket that can't be used.
void set_up_socket(int *fd, const NetAddress &iface)
{
    sock_set_reuseaddr(*fd);
    if (!sock_bind(*fd, iface.address, TNET_PORT)) {
        host_log_debug("TolvNet bind error %i", errno);
        return sock_close(fd);
    }
    sock_set_nonblocking(*fd);
    set_ttl(*fd);
    const auto *octet = reinterpret_cast<const uint8_t *>(&iface.address);
    host_log_debug("Setting multicast for TolvNet socket net port %i IP %02x.%02x.%02x.%02x", iface.index + 1,
                   octet[0], octet[1], octet[2], octet[3]);
    if (setsockopt(*fd, IPPROTO_IP, IP_MULTICAST_IF, &iface.address, sizeof iface.address)) {
        host_log_debug("Tolvnet socket failed to open");
        return sock_close(fd);
    }
    if (!port_socket_join(*fd, group_address(GROUP_FROM_DEVICES), iface.address))
        host_log_debug("TolvNet socket failed to set multicast Rx");
    if (!port_socket_join(*fd, group_address(GROUP_TO_DEVICES), iface.address))
        host_log_debug("TolvNet socket failed to set multicast Tx");
    host_log_debug("TolvNet socket opened ok net port %i", iface.index + 1);
}

// A socket that is bound to an interface's address gets no multicast, although it joins the groups.
bool open_group_socket()
{
    tnet_group_socket = sock_open_bound(SOCK_DGRAM, group_address(GROUP_FROM_DEVICES), TNET_PORT);
    if (!tnet_group_socket) {
        host_log_debug("Tolvnet rx sock bind error %i", errno);
        return false;
    }
    set_ttl(tnet_group_socket);
    host_log_debug("Set multicast for Tolvnet rx sock IP %02x.%02x.%02x.%02x", 239, 229, 223,
                   GROUP_FROM_DEVICES);
    return true;
}

bool open_listed_sockets()
{
    const std::vector<NetAddress> ifaces = net_iface_list(NET_TOLVNET);
    if (ifaces.empty())
        return false;
    for (const NetAddress &iface : ifaces) {
        if (option_net_host & NET_HOST_STRICT && iface.index != NET_IFACE_PRIMARY)
            continue;
        host_log_debug("Attempting to open TolvNet socket net port %i", iface.index + 1);
        int fd = sock_open(AF_INET, SOCK_DGRAM, 0);
        if (fd > 0)
            set_up_socket(&fd, iface);
        iface_failed[iface.index] = fd <= 0;
        if (fd <= 0)
            failed_tick = engine_tick;
        if (fd < 0)
            return false;
        tnet_sockets[iface.index] = fd;
    }
    return !any_socket_open() || open_group_socket();
}

bool retry_is_due()
{
    return failed_tick && double(engine_tick - failed_tick) > RETRY_TICKS &&
           std::ranges::any_of(iface_failed, std::identity());
}

int send_from(int iface, uint32_t ip, const uint8_t *frame, int length)
{
    const int fd = tnet_sockets[iface];
    return fd ? std::max(sock_sendto(fd, ip, TNET_PORT, frame, length), 0) : 0;
}

} // namespace

void tnet_make_session_id()
{
    const uint32_t r1 = QRandomGenerator::global()->generate(), r2 = QRandomGenerator::global()->generate();
    const uint32_t a = ntohl(option_ip), t = uint32_t(time(nullptr));
    const uint32_t bytes[TNET_SESSION_SIZE] = {a >> 24,  t >> 24, r1 >> 24, 1,       r1 >> 16, a >> 16,
                                               r2 >> 16, t >> 16, r1 >> 8,  r2 >> 8, a >> 8,   r1,
                                               t >> 8,   a,       r2,       t};
    std::ranges::copy(bytes, tnet_session_id);
}

bool tnet_open_sockets(bool force)
{
    const NetSettings now = {option_ip, option_subnet_mask, option_net_host};
    const bool changed = force || now != opened_with;
    opened_with = now;
    const bool urgent = changed || retry_is_due();
    if (!urgent && any_socket_open())
        return true;

    close_sockets();
    tnet_make_session_id();
    if (!urgent && double(engine_tick - attempt_tick) < REOPEN_TICKS)
        return false;
    attempt_tick = engine_tick;
    // An interface that has left the list mustn't keep the others reopening.
    std::ranges::fill(iface_failed, false);
    return open_listed_sockets();
}

int tnet_first_socket()
{
    return tnet_sockets[NET_IFACE_PRIMARY];
}

int tnet_send(const void *payload, int length, OPCODE opcode, int group, uint32_t destination)
{
    const std::vector<NetAddress> ifaces = net_iface_list(NET_TOLVNET);
    if (ifaces.empty() || length < 0 || length > TNET_DATAGRAM_MAX - TNET_HEADER_SIZE)
        return 0;
    uint8_t frame[TNET_DATAGRAM_MAX];
    std::copy_n(static_cast<const uint8_t *>(payload), length, frame + TNET_HEADER_SIZE);
    tnet_seal_frame(frame, opcode, length);
    length += TNET_HEADER_SIZE;

    if (destination) {
        const auto near = std::ranges::find_if(ifaces, [destination](const NetAddress &iface) {
            return !((iface.address ^ destination) & iface.mask);
        });
        return send_from(near == ifaces.end() ? NET_IFACE_PRIMARY : near->index, destination, frame, length);
    }
    if (opcode == OPCODE_DEVICE_DETECT || opcode == OPCODE_DEVICE_DETECT2 || opcode == OPCODE_SYNC)
        group = GROUP_TO_DEVICES;
    int sent = 0;
    for (const NetAddress &iface : ifaces)
        if (tnet_sockets[iface.index])
            sent = send_from(iface.index, group_address(group), frame, length);
    return sent;
}
