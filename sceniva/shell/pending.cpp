// The harmless least of the visualiser's own links, which aren't built yet.

#include "sceniva/scene/link/citp_peers.h"

int citp_poll_peers()
{
    return 0;
}

int citp_poll_peers_connect()
{
    return 0;
}
