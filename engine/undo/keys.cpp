// The keys for undo, redo and the history, and whether the ring, the journal or the master takes them.

#include "engine/comms/sync/kinds.h"
#include "engine/foundation/host/host.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "engine/undo/actions.h"
#include "engine/undo/journal.h"
#include "engine/undo/ring.h"

namespace
{

constexpr const char *ALL_UNDONE = "Undone all";

int decline(const char *reason)
{
    host_info_message("%s", reason);
    return 0;
}

const char *end_message()
{
    return option_undo_mode & UNDO_MODE_ACTIONS ? ALL_UNDONE : "Undone all (Undo not set to undo actions)";
}

int undo_in_ring(const char *at_end)
{
    // undo_ring_write is the next slot to write, so the snapshot to go back to lies in the slot
    // before it.
    const int slot = undo_slot_before(undo_ring_write);
    return !undo_ring_at_oldest && undo_ring[slot] ? undoProgrammer(0, slot) : decline(at_end);
}

int redo_in_ring(const char *without_snapshot)
{
    const int slot = undo_ring_write;
    // When both slots are the same, either everything or nothing is undone, and
    // undo_ring_at_oldest tells which. Only the first case, with a snapshot in the slot, leaves
    // something to redo.
    if (slot == undo_ring_oldest && (!undo_ring_at_oldest || !undo_ring[slot]))
        return decline("Redone all");
    return undo_ring[slot] ? undoProgrammer(1, slot) : decline(without_snapshot);
}

int undo_here()
{
    // The programmer's snapshots are undone first, and steps of the show only when the ring has
    // reached its oldest.
    if (!undo_ring_at_oldest || !(option_undo_mode & UNDO_MODE_ACTIONS))
        return undo_in_ring(end_message());
    if (option_undo_mode & UNDO_MODE_ACTIONS_NEED_CTRL && !key_held[KEY_CTRL])
        return decline("Undone all programmer. Press CTRL UNDO to undo actions.");
    return undo_action() ? 1 : decline(ALL_UNDONE);
}

int redo_here()
{
    // The reverse order of undo_here: steps of the show are redone before the programmer's
    // snapshots.
    return undo_position && undo_redo_action() ? 1 : redo_in_ring(end_message());
}

int ask_master(int command)
{
    return comms_forward_command(SYNC_TO_MASTER, 0, command, 0, 0, 0, 0, 0, 0, nullptr, nullptr, 0);
}

int undo_on_slave(int request)
{
    constexpr int undo_command = 11, redo_command = 12;
    if (request == UNDO_REQUEST_HISTORY) {
        cmd_report("Undo history not available on Slave - refer to Master", 1);
        return 0;
    }
    if (request == UNDO_REQUEST_REDO)
        return undo_master_holds_undo || option_prog_sync_mode ? ask_master(redo_command) : redo_here();
    // While the ring has older snapshots, the slave undoes its own programmer, unless
    // option_prog_sync_mode is on.
    if (!undo_ring_at_oldest && !option_prog_sync_mode)
        return undo_in_ring(end_message());
    ask_master(undo_command);
    // Remembered so that the next redo goes to the master as well, where the undone step is.
    undo_master_holds_undo = 1;
    return 1;
}

} // namespace

int undo_all(int request)
{
    if (!option_undo_mode)
        return decline("Undo not enabled");
    // Without the right to record, or with file writes off, the show has to stay as it is. The
    // programmer's ring can still be used, and the history gives 0 without a message.
    if (!user_may_record() || file_writes_off) {
        if (request == UNDO_REQUEST_HISTORY)
            return 0;
        return request == UNDO_REQUEST_REDO ? redo_in_ring(ALL_UNDONE) : undo_in_ring(ALL_UNDONE);
    }
    if (is_slave)
        return undo_on_slave(request);
    if (request != UNDO_REQUEST_HISTORY)
        return request == UNDO_REQUEST_REDO ? redo_here() : undo_here();
    undo_show_history();
    return 1;
}
