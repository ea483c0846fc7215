#include "engine/comms/following.h"

uint32_t console_to_follow(const ConsolesNow &now)
{
    if (now.chosen)
        return now.chosen;
    if (now.home_is_heard)
        return now.home;
    // Who stands in goes on, whoever comes meanwhile.
    return now.followed ? now.followed : now.found ? now.found : now.home;
}
