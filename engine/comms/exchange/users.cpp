// Users are the same on all consoles of a session.

#include "engine/show/programmer/users.h"

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/show/edits/sync.h"

int comms_on_user_settings_request(int, const CommsMessage &message)
{
    if (message.u32(12) == current_user)
        return sync_settings_changed();
    // A request about another user is passed on to the slaves, and only by the master.
    return master_active && CommsDraft(message).send_to_slaves();
}

int comms_on_type63(int, const CommsMessage &message)
{
    // A slave that has the named user selected falls back to user 0.
    if (is_slave && message.u32(12) == current_user)
        user_select(0);
    if (master_active)
        CommsDraft(message).send_to_slaves();
    return 1;
}
