#include "engine/dmxnet/sockets.h"

#include <cerrno>
#include <cstring>

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>

#include "engine/dmxnet/ipv4.h"
#include "engine/foundation/host/host.h"

namespace
{
void set_flag(int fd, int flag, bool on)
{
    int flags = fcntl(fd, F_GETFL, 0);
    fcntl(fd, F_SETFL, on ? flags | flag : flags & ~flag);
}

void set_option(int fd, int level, int option, int value)
{
    setsockopt(fd, level, option, &value, sizeof value);
}

// Waits for a connect that is under way.
int wait_connected(int fd, int milliseconds)
{
    pollfd waiting = {fd, POLLIN | POLLOUT, 0};
    int ready = poll(&waiting, 1, milliseconds);
    if (ready < 0) {
        host_log_debug("Select error");
        return -1;
    }
    if (!ready) {
        if (milliseconds)
            host_log_debug("Select timed out");
        return 1;
    }

    // A refused connect may raise POLLERR alone; the socket's own error says why it failed.
    if (!(waiting.revents & (POLLOUT | POLLERR | POLLHUP))) {
        host_log_debug("fdwrite not set - connect fail");
        return -1;
    }
    int error = 0;
    socklen_t length = sizeof error;
    if (getsockopt(fd, SOL_SOCKET, SO_ERROR, &error, &length) || error) {
        host_log_debug("SO_ERROR no connection");
        return -1;
    }
    return 0;
}
} // namespace

int sock_open(int family, int type, int protocol)
{
    int fd = socket(family, type | SOCK_CLOEXEC, protocol);
    if (fd < 0) {
        sock_log_error("Get socket failed");
        return fd;
    }
    // 0 means "not open" everywhere, so a descriptor of 0 is traded for another.
    if (fd == 0) {
        fd = fcntl(0, F_DUPFD_CLOEXEC, 3);
        close(0);
    }
    return fd;
}

void sock_close(int *fd)
{
    if (*fd > 0)
        close(*fd);
    *fd = 0;
}

void sock_set_nonblocking(int fd)
{
    set_flag(fd, O_NONBLOCK, true);
}

void sock_set_blocking(int fd)
{
    set_flag(fd, O_NONBLOCK, false);
}

void sock_set_broadcast(int fd)
{
    set_option(fd, SOL_SOCKET, SO_BROADCAST, 1);
}

void sock_set_reuseaddr(int fd)
{
    set_option(fd, SOL_SOCKET, SO_REUSEADDR, 1);
}

void sock_set_reuse(int fd)
{
    set_option(fd, SOL_SOCKET, SO_REUSEADDR, 1);
    set_option(fd, SOL_SOCKET, SO_REUSEPORT, 1);
}

void sock_set_multicast_ttl(int fd, int ttl)
{
    set_option(fd, IPPROTO_IP, IP_MULTICAST_TTL, ttl);
}

void sock_set_buffers(int fd)
{
    constexpr int ENOUGH = 800000;
    constexpr int WANTED = 400000; // the system doubles this size, and caps it at net.core.rmem_max
    for (int option : {SO_SNDBUF, SO_RCVBUF}) {
        int size = 0;
        socklen_t length = sizeof size;
        if (!getsockopt(fd, SOL_SOCKET, option, &size, &length) && size < ENOUGH)
            set_option(fd, SOL_SOCKET, option, WANTED);
    }
}

void sock_log_error(const char *text)
{
    int error = errno;
    host_log_debug("%s error : %i %s", text, error, strerror(error));
}

sockaddr_in sock_address(uint32_t ip, int port)
{
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = ip;
    return address;
}

bool sock_bind(int fd, uint32_t ip, int port)
{
    const sockaddr_in address = sock_address(ip, port);
    return !bind(fd, reinterpret_cast<const sockaddr *>(&address), sizeof address);
}

namespace
{
// Opens a socket whose address others may use, too. 0 when that fails.
int open_shared(int family, int type, SockSharing sharing)
{
    const int fd = sock_open(family, type | SOCK_NONBLOCK, 0);
    if (fd < 0)
        return 0;
    if (sharing == SockSharing::ADDRESS_AND_PORT)
        sock_set_reuse(fd);
    else
        sock_set_reuseaddr(fd);
    return fd;
}

} // namespace

int sock_open_bound(int type, uint32_t ip, int port, SockSharing sharing)
{
    int fd = open_shared(AF_INET, type, sharing);
    if (fd && !sock_bind(fd, ip, port))
        sock_close(&fd);
    return fd;
}

int sock_open_broadcasting(uint32_t ip, int port)
{
    const int fd = sock_open_bound(SOCK_DGRAM, ip, port);
    if (fd)
        sock_set_broadcast(fd);
    return fd;
}

int sock_recvfrom(int fd, void *data, int size, uint32_t *source)
{
    if (!fd)
        return -1;
    sockaddr_in address = {};
    socklen_t length = sizeof address;
    const ssize_t count =
        recvfrom(fd, data, size_t(size), MSG_DONTWAIT, reinterpret_cast<sockaddr *>(&address), &length);
    *source = address.sin_addr.s_addr;
    return int(count);
}

int sock_sendto(int fd, uint32_t ip, int port, const void *data, int length, int flags)
{
    const sockaddr_in address = sock_address(ip, port);
    return int(sendto(fd, data, size_t(length), flags, reinterpret_cast<const sockaddr *>(&address),
                      sizeof address));
}

int sock_connect_timeout(int fd, const sockaddr *address, socklen_t length, int milliseconds)
{
    if (fcntl(fd, F_SETFL, O_NONBLOCK) < 0) {
        host_log_debug("fnctl failed");
        return -1;
    }
    if (connect(fd, address, length) < 0 && errno != EINPROGRESS) {
        host_log_debug("Connect error %i", errno);
        return -1;
    }
    return wait_connected(fd, milliseconds);
}

int sock_connect_wait(int fd, int seconds)
{
    return fd > 0 ? wait_connected(fd, seconds * 1000) : -1;
}

uint32_t net_resolve(const char *host)
{
    uint32_t ip;
    if (ip_parse(host, &ip) && ip)
        return htonl(ip);

    addrinfo wanted = {};
    wanted.ai_family = AF_INET;
    addrinfo *found = nullptr;
    if (getaddrinfo(host, nullptr, &wanted, &found))
        return 0;
    ip = 0;
    if (found->ai_family == AF_INET && found->ai_addrlen >= sizeof(sockaddr_in))
        ip = reinterpret_cast<const sockaddr_in *>(found->ai_addr)->sin_addr.s_addr;
    freeaddrinfo(found);
    return ip;
}
