/*
 * Turns the requested power action into a shell command; POWER_STAYS runs none.
 */
#include "media/src/shell/power_request.h"

#include "engine/foundation/host/host.h"

int powerRequest = POWER_STAYS;

void carryOutPowerRequest()
{
    if (powerRequest == POWER_OFF)
        host_run_shell_command("init 0");
    else if (powerRequest == POWER_REBOOT)
        host_run_shell_command("init 6");
}
