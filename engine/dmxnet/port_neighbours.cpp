/*
 * Reads the kernel's table of UDP sockets and keeps the inodes of this user's sockets on one
 * address and port, less the caller's own.
 */
#include "engine/dmxnet/port_neighbours.h"

#include <algorithm>
#include <cstdio>

#include <sys/stat.h>
#include <unistd.h>

uint64_t port_inode(int fd)
{
    struct stat status = {};
    return fstat(fd, &status) ? 0 : uint64_t(status.st_ino);
}

std::vector<uint64_t> port_neighbours(uint32_t ip, int port, std::span<const int> own)
{
    std::vector<uint64_t> found;
    FILE *table = fopen("/proc/net/udp", "re");
    if (!table)
        return found;
    char line[300];
    // The heading yields fewer than four values and drops out. The table shows an address as the
    // number it is in memory, so `ip` is in network order, but the port isn't.
    while (fgets(line, sizeof line, table)) {
        unsigned address, bound_port, user;
        unsigned long long inode;
        // Number, own address, the peer's, state, two queues, timer, time-outs, user, time-out, inode.
        if (sscanf(line, "%*d: %x:%x %*s %*s %*s %*s %*s %u %*u %llu", &address, &bound_port, &user,
                   &inode) == 4 &&
            address == ip && int(bound_port) == port && user == geteuid())
            found.push_back(inode);
    }
    fclose(table);
    for (const int fd : own)
        std::erase(found, port_inode(fd));
    std::ranges::sort(found);
    return found;
}
