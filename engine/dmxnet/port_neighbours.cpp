#include "engine/dmxnet/port_neighbours.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
// As the kernel's table has it. 32 bits are written as one number in the machine's byte order.
void write_address(char (&text)[33], int family, uint32_t ip)
{
    constexpr uint32_t IPV4_MAPPED = 0xFFFF0000; // ::ffff:a.b.c.d, read little-endian
    if (family == AF_INET6)
        snprintf(text, sizeof text, "%08X%08X%08X%08X", 0, 0, IPV4_MAPPED, ip);
    else
        snprintf(text, sizeof text, "%08X", ip);
}

uint64_t inode_of(int fd)
{
    struct stat status = {};
    return fstat(fd, &status) ? 0 : uint64_t(status.st_ino);
}
} // namespace

std::vector<uint64_t> port_neighbours(int family, uint32_t ip, int port, std::span<const int> own)
{
    std::vector<uint64_t> found;
    FILE *table = fopen(family == AF_INET6 ? "/proc/net/udp6" : "/proc/net/udp", "re");
    if (!table)
        return found;
    char wanted[33], line[300], bound[33];
    write_address(wanted, family, ip);
    while (fgets(line, sizeof line, table)) {
        unsigned bound_port, user;
        unsigned long long inode;
        // Number, own address, the peer's, state, two queues, timer, time-outs, user, time-out, inode.
        if (sscanf(line, "%*d: %32[0-9A-F]:%x %*s %*s %*s %*s %*s %u %*u %llu", bound, &bound_port, &user,
                   &inode) == 4 &&
            !strcmp(bound, wanted) && int(bound_port) == port && user == geteuid())
            found.push_back(inode);
    }
    fclose(table);
    for (const int fd : own)
        std::erase(found, inode_of(fd));
    std::ranges::sort(found);
    return found;
}
