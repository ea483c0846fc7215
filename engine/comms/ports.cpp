/*
 * Wraps the socket calls for listening, accepting and connecting, and turns failures to open or
 * accept into descriptor 0.
 */
#include "engine/comms/ports.h"

#include <algorithm>

#include <netinet/in.h>

#include "engine/dmxnet/sockets.h"

int comms_open_port(int type, int port)
{
    constexpr int waiting_callers = 10;
    int fd = sock_open_bound(type, htonl(INADDR_ANY), port);
    if (fd && type == SOCK_STREAM && listen(fd, waiting_callers))
        sock_close(&fd);
    return fd;
}

int comms_accept(int listener, uint32_t *caller_ip)
{
    sockaddr_in caller = {};
    socklen_t size = sizeof caller;
    const int fd = accept4(listener, reinterpret_cast<sockaddr *>(&caller), &size, SOCK_CLOEXEC);
    *caller_ip = caller.sin_addr.s_addr;
    // Without a waiting caller accept4 gives -1, which becomes 0 here.
    return std::max(fd, 0);
}

int comms_start_call(int fd, uint32_t ip, int port)
{
    const sockaddr_in peer = sock_address(ip, port);
    // The time-out of 0 leaves waiting for the connection to the caller.
    return sock_connect_timeout(fd, reinterpret_cast<const sockaddr *>(&peer), sizeof peer, 0);
}
