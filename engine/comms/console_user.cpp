/*
 * Gives the user of a console: 0 means this one, while n means the peer on link n - 1, matched by
 * address in console_info.
 */
#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/show/programmer/users.h"

int comms_console_user(int number)
{
    if (number == 0)
        return current_user;
    // Numbers start at 1, so COMMS_LINKS itself is still valid. The range has to be tested before
    // the link is looked up.
    if (number < 0 || number > COMMS_LINKS || !comms_link_is_open(number - 1))
        return 0;
    for (const ConsoleInfo &console : console_info)
        if (console.last_seen && console.ip == comms_links[number - 1].peer_ip)
            return console.user;
    return 0;
}
