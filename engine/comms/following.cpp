#include "engine/comms/following.h"

uint32_t console_to_follow(const ConsolesNow &now)
{
    // While another one stands in, the home is called until it answers.
    if (now.home_is_heard && (now.followed || !now.home_is_mute))
        return now.home;
    // Who stands in goes on, whoever comes meanwhile.
    return now.followed ? now.followed : now.found ? now.found : now.home;
}
