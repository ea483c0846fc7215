// The procedures that change the show: making a fixture type of a device, and checking the patch.

#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/patching/matching.h"
#include "engine/dmxnet/rdm/patching/readdress.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/command_line.h"

namespace
{
enum PersonalityStep { SLOTS_AWAIT = 1, SLOTS_ASK = 2 };

uint64_t slots_device; // a UID, since the table may be sorted while the slots come in
int rdm_patch_universe;

void fail_personality_info()
{
    rdm_proc_abort();
    cmd_report("Failed to get Personality info", 1);
}
} // namespace

int rdm_start_personality_info(int index)
{
    if (rdm_proc_state != RDM_PROC_IDLE)
        return 0;
    rdm_proc_start(RDM_PROC_PERSONALITY_INFO, SLOTS_ASK);
    slots_device = rdm_device_at(index) ? rdm_device_at(index)->uid : 0;
    return 1;
}

int rdm_start_personality_info_uid(uint64_t uid)
{
    const RdmDevice *device = rdm_find_device(uid);
    return device && rdm_start_personality_info(int(device - rdm_device_table));
}

void rdm_personality_info_step()
{
    const RdmDevice *device = rdm_find_device(slots_device);
    if (!device) {
        rdm_proc_step = 0;
    } else if (rdm_proc_step == SLOTS_ASK) {
        rdm_proc_go_to(SLOTS_AWAIT);
        if (!rdm_request_slots(device, 0))
            fail_personality_info();
    } else if (rdm_proc_replies_in()) { // the slots' names and default values come last
        rdm_proc_go_to(0);
        if (!rdm_create_personality(device))
            fail_personality_info();
    }
}

void rdm_begin_check_patch()
{
    rdm_proc_start(RDM_PROC_CHECK_PATCH, 1);
    rdm_patch_universe = rdm_check_patch_pending = 0;
}

int rdm_start_check_patch()
{
    if (rdm_proc_state != RDM_PROC_IDLE)
        return 0;
    rdm_begin_check_patch();
    return 1;
}

void rdm_check_patch_step()
{
    if (rdm_patch_universe < universe_count && sync_may_edit()) {
        rdm_fix_universe_checked(rdm_patch_universe++, 0, 0);
        return;
    }
    rdm_proc_step = 0;
    host_refresh_all();
}
