// The harmless least of the link to an outside visualiser, which isn't built yet.

#include "engine/comms/citp_link.h"

uint32_t external_vis_mode;
void citp_send_patch(int) {}
void citp_send_unpatch(int) {}
int citp_is_open()
{
    return 0;
}
int citp_request_snapshot(uint32_t)
{
    return 0;
}
