// The harmless least of the visualiser's own links, which aren't built yet.

#include "sceniva/shell/console_levels.h"

int vislink_send_poll()
{
    return 0;
}

int vislink_receive(uint8_t *)
{
    return 0;
}

int citp_poll_peers()
{
    return 0;
}
