#include "engine/comms/show_identity.h"

#include <QRandomGenerator>
#include <algorithm>

#include "engine/comms/links.h"

uint32_t show_identity = 1;

// Peers have to hear of a new show_identity at once: whatever is sent next is about the new show.
static void tell_linked_peers()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_open(link))
            comms_send_hello(link, 0);
}

void show_identity_renew()
{
    show_identity = std::max(QRandomGenerator::global()->generate(), 1u);
    for (CommsLink &link : comms_links)
        link.show_taken = false;
    tell_linked_peers();
}

void show_identity_take(uint32_t identity)
{
    show_identity = identity;
    tell_linked_peers();
}

bool comms_link_has_same_show(int link)
{
    const uint32_t theirs = comms_links[link].peer_show;
    return !theirs || theirs == show_identity;
}
