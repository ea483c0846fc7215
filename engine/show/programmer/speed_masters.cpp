/*
 * Works out the level of a speed master from its flags and period, and fills the table of names to
 * show, numbering unnamed masters from SP1.
 */
#include <cstdio>

#include "engine/foundation/host/host.h"
#include "engine/show/programmer/users.h"

SpeedMaster speed_masters[SPEED_MASTERS];
char speed_master_names_shown[SPEED_MASTERS][16];

int speed_master_level(int master)
{
    constexpr uint32_t in_use = 0x1;
    constexpr uint32_t half_level = 0x2;
    if (master < 0 || master >= SPEED_MASTERS)
        return 0;
    SpeedMaster &entry = speed_masters[master];
    // The level is stored in the entry as well as returned: 0 when unused or without a period,
    // otherwise 128 or 255.
    if (!(entry.flags & in_use) || entry.period == 0)
        entry.level = 0;
    else
        entry.level = entry.flags & half_level ? 128 : 255;
    return entry.level;
}

void speed_master_names()
{
    for (int i = 0; i < SPEED_MASTERS; ++i) {
        char *shown = speed_master_names_shown[i];
        // At most 15 characters are copied, which leaves room for the terminator.
        if (speed_masters[i].name[0])
            snprintf(shown, sizeof speed_master_names_shown[i], "%.15s", speed_masters[i].name);
        else
            snprintf(shown, sizeof speed_master_names_shown[i], "SP%i", i + 1);
    }
    host_speed_masters_changed();
}
