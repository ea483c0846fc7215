/*
 * Tells whether the console is locked: each state but 0 refuses, and 2 and 3 do so without
 * logging.
 */
#include "sceniva/plot/console_lock.h"

#include "engine/foundation/host/host.h"
#include "engine/show/programmer/users.h"

bool Plot::refusedByConsoleLock()
{
    constexpr uint16_t first_silent = 2, last_silent = 3;
    if (console_lock_state && (console_lock_state < first_silent || console_lock_state > last_silent))
        host_log_debug("Console is locked");
    return console_lock_state != 0;
}
