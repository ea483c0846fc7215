/*
 * Reserves an icon id and requests its picture, provided that the option allows snapshots and the
 * link is open.
 */
#include "engine/comms/snapshots.h"

#include "engine/comms/citp_link.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/settings/options.h"

bool snapshots_wanted()
{
    constexpr uint16_t auto_no_snapshot = 5, auto_no_group_or_snapshot = 6;
    return option_icon_size != auto_no_snapshot && option_icon_size != auto_no_group_or_snapshot;
}

uint32_t citp_new_snapshot()
{
    if (!snapshots_wanted() || !citp_is_open())
        return 0;
    const uint32_t icon = icon_alloc_user_id();
    // Without an id no picture is requested.
    if (icon)
        citp_request_snapshot(icon);
    return icon;
}
