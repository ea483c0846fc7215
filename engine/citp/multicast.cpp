/*
 * Keeps one UDP socket for CITP multicast, shared by all threads under one mutex.
 * citp_open_multicast_socket compares the engine's network settings with those the socket was
 * opened for, and closes and reopens it when they differ. Sending and receiving don't open
 * anything themselves, and a failed send closes the socket, so the open call has to be repeated
 * for traffic to go on.
 */
#include "engine/citp/multicast.h"

#include <cerrno>
#include <cstring>
#include <mutex>

#include <arpa/inet.h>
#include <netinet/in.h>

#include "engine/citp/engine_view.h"
#include "engine/dmxnet/ipv4.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/universes.h"

namespace
{
constexpr int PORT = 4809;
constexpr uint32_t GROUP = 0xE00000B4;     // 224.0.0.180
constexpr uint32_t OLD_GROUP = 0xEFE000B4; // 239.224.0.180, of some older programs
constexpr int FAILURES_IN_A_ROW = 6;
constexpr uint64_t PAUSE_TICKS = 167;

std::mutex mutex;
// 0 = closed.
int fd;
EngineView opened_for; // without its tick
int failures;
uint64_t retry_tick; // 0 = none

bool bind_to(uint32_t ip)
{
    return sock_bind(fd, ip, PORT);
}

bool bind_socket()
{
    // Loopback is only a second choice, tried when the first bind fails and the flag allows it.
    return bind_to(opened_for.host_flags & NET_HOST_STRICT ? opened_for.address : htonl(INADDR_ANY)) ||
           (opened_for.host_flags & NET_HOST_LOOPBACK && bind_to(htonl(INADDR_LOOPBACK)));
}

bool choose_interface()
{
    const uint32_t ip = opened_for.address;
    if (!setsockopt(fd, IPPROTO_IP, IP_MULTICAST_IF, &ip, sizeof ip))
        return true;
    static bool told = false;
    // Opening is tried again and again, so this is logged just once.
    if (!std::exchange(told, true)) {
        host_log_debug("CITP IP_MULTICAST_IF fail errno %i %s", errno, strerror(errno));
        host_log_debug("CITP could not set multicast i/f to %08x", ntohl(ip));
    }
    return false;
}

bool join(uint32_t group, const char *failure)
{
    const bool joined = port_socket_join(fd, htonl(group), opened_for.address);
    char text[16];
    host_log_debug(joined ? "CITP multicast joined %s" : failure, ip_to_text(group, text));
    return joined;
}

bool set_up()
{
    sock_set_reuseaddr(fd);
    if (!bind_socket() || !choose_interface())
        return false;
    const bool new_group = join(GROUP, "CITP could not join multicast %s");
    // One group is enough. The call stands left of the || so that it is made even when the new
    // group has been joined.
    return join(OLD_GROUP, "CITP could not join %s") || new_group;
}

bool open_socket()
{
    // An error of -1 becomes 0, the mark for closed.
    fd = std::max(sock_open(AF_INET, SOCK_DGRAM, 0), 0);
    if (!fd || !set_up()) {
        sock_close(&fd);
        ++failures;
        return false;
    }
    failures = 0;
    sock_set_broadcast(fd);
    // The usual default of 1 keeps multicast within the local network; 8 lets it pass some
    // routers.
    if (!opened_for.system_ttl)
        sock_set_multicast_ttl(fd, 8);
    sock_set_nonblocking(fd);
    sock_set_buffers(fd);
    host_log_debug("CITP socket opened ok");
    return true;
}

bool may_try(uint64_t tick)
{
    // After six failures in a row, a call at tick 1000 sets the retry to 1167. Calls before that
    // are turned away, and the one that reaches it clears the count, which allows six more
    // attempts.
    if (failures < FAILURES_IN_A_ROW)
        return true;
    if (!retry_tick)
        retry_tick = tick + PAUSE_TICKS;
    if (tick < retry_tick)
        return false;
    retry_tick = 0;
    failures = 0;
    return true;
}
} // namespace

bool citp_open_multicast_socket()
{
    EngineView now = engine_view();
    // The tick is taken out before the comparison, or each new tick would look like a changed
    // network and reopen the socket.
    const uint64_t tick = std::exchange(now.tick, 0);
    const std::lock_guard lock(mutex);
    if (!(now == opened_for)) {
        opened_for = now;
        retry_tick = 0;
        failures = 0;
        sock_close(&fd);
    }
    return fd || (may_try(tick) && open_socket());
}

bool citp_multicast(std::span<const uint8_t> message)
{
    const std::lock_guard lock(mutex);
    if (fd && sock_sendto(fd, htonl(GROUP), PORT, message.data(), int(message.size())) >= 0)
        return true;
    // Closing may overwrite errno, which the caller is to read.
    const int error = errno;
    sock_close(&fd);
    errno = error;
    return false;
}

int citp_multicast_receive(std::span<uint8_t> buffer, uint32_t *sender)
{
    const std::lock_guard lock(mutex);
    return sock_recvfrom(fd, buffer.data(), int(buffer.size()), sender);
}
