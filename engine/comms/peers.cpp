// Questions about the consoles at the other ends of the links.

#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"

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
