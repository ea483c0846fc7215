// Other consoles get files while they share shows. Sceniva always serves them.
#include "engine/comms/file_transfer.h"

#include "engine/comms/comms.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/settings/options.h"

int kftp_start()
{
    if (option_show_sync_type || net_session_mode)
        kftp_keep_running();
    return 1;
}
