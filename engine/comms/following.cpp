#include "engine/comms/following.h"

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/comms/links.h"
#include "engine/show/settings/console_hardware.h"

uint32_t console_to_follow(const ConsolesNow &now)
{
    // While another console stands in for the home, the home is called until it answers.
    if (now.home_is_heard && (now.followed || !now.home_is_mute))
        return now.home;
    // A console that stands in is kept, whichever others turn up.
    return now.followed ? now.followed : now.found ? now.found : now.home;
}

uint32_t comms_console_to_follow()
{
    if (master_active)
        return 0;
    if (own_product != PRODUCT_SCENIVA && show_data_sync_ip)
        return show_data_sync_ip; // in other products the user sets show_data_sync_ip
    const uint32_t home = comms_home();
    const bool home_is_heard = home && (comms_console_info(home) || comms_link_to(home) >= 0);
    return console_to_follow(
        {home, home_is_heard, comms_is_mute(home), show_data_sync_ip, comms_find_console_ip()});
}
