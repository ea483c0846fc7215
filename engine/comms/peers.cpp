// Questions about the consoles at the other ends of the links.

#include <algorithm>
#include <cstdio>

#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/dmxnet/port_neighbours.h"

static bool is_visualiser_link(int link)
{
    return comms_links[link].peer_flags & COMMS_PEER_VISUALISER;
}

int comms_has_non_master_link()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_greeted(link) && !is_visualiser_link(link))
            return 1;
    return 0;
}

uint32_t comms_master_ip()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_open(link) && is_visualiser_link(link))
            return comms_links[link].peer_ip;
    return 0;
}

uint32_t comms_is_linked_non_master(uint32_t address)
{
    const int link = comms_link_to(address);
    return link >= 0 && !is_visualiser_link(link) ? address : 0;
}

// Reads the system's table of TCP connections, which has those of all users.
bool comms_is_taken_here(uint32_t address)
{
    constexpr unsigned established = 1;
    const auto is_own = [](uint64_t inode) {
        return std::ranges::any_of(comms_links, [inode](const CommsLink &link) {
            return link.socket && port_inode(link.socket) == inode;
        });
    };
    FILE *table = fopen("/proc/net/tcp", "re");
    bool found = false;
    char line[300];
    while (table && !found && fgets(line, sizeof line, table)) {
        unsigned peer, port, state;
        unsigned long long inode;
        // The fields of a line: number, own address, the peer's, state, two queues, timer, time-outs, user,
        // time-out, inode.
        found =
            sscanf(line, "%*d: %*s %x:%x %x %*s %*s %*s %*u %*u %llu", &peer, &port, &state, &inode) == 4 &&
            peer == address && port == COMMS_TCP_PORT && state == established && !is_own(inode);
    }
    if (table)
        fclose(table);
    return found;
}

uint32_t comms_own_address()
{
    const int link = comms_followed_link();
    sockaddr_in own = {};
    socklen_t length = sizeof own;
    if (link >= 0)
        getsockname(comms_links[link].socket, reinterpret_cast<sockaddr *>(&own), &length);
    return own.sin_addr.s_addr;
}

int comms_min_peer_version()
{
    int lowest = 0;
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_greeted(link) && (!lowest || comms_links[link].peer_version < lowest))
            lowest = comms_links[link].peer_version;
    return lowest;
}

int comms_peer_in_last_modified_mode()
{
    return 0; // no message carries a peer's control mode
}
