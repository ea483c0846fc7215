// Whether this console is the master of a show, the slave of another one, or neither. Sceniva follows a
// console without being its slave.

#include "engine/comms/comms.h"
#include "engine/comms/zrep.h"
#include "engine/foundation/host/host.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"

uint32_t ms_state;
uint16_t master_active;
uint16_t is_slave;
uint16_t multi_console_mode;
uint8_t multi_console_table[MULTI_CONSOLE_TABLE_SIZE];

void ms_apply_state()
{
    constexpr uint16_t slave_only_session = 3;
    is_slave = ms_state == MS_STATE_SLAVE;
    master_active = ms_state == MS_STATE_MASTER && net_session_mode != slave_only_session;
    if (option_remote_protocol)
        zrep_open_socket(0);
    host_network_mode_changed();
}

void ms_set_state(int state)
{
    host_log_debug("Set MS state %i", state);
    const bool was_slave = ms_state == MS_STATE_SLAVE;
    ms_state = uint32_t(state);
    ms_apply_state();
    status_write_file(show_file_name, nullptr);
    if (was_slave && ms_state != MS_STATE_SLAVE)
        undo_write_backups();
}

int sync_may_edit()
{
    return !(is_slave && show_data_sync_ip);
}
